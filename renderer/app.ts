// The one place where the page is put together.
export {};
