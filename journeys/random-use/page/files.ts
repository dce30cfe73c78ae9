/** Returns the file that the page saves during a task, or undefined. */
export async function savedFile(
  task: (isSaved: () => boolean) => Promise<void> | void,
): Promise<Blob | undefined> {
  const { createObjectURL } = URL;
  const saved: Blob[] = [];
  URL.createObjectURL = (blob: Blob) => {
    saved.push(blob);
    return createObjectURL(blob);
  };
  try {
    await task(() => saved.length > 0);
  } finally {
    URL.createObjectURL = createObjectURL;
  }
  return saved.at(-1);
}

/** Chooses a file in a field, as the browser's own dialog does. */
export function chooseFile(field: HTMLInputElement, file: File): void {
  const files = new DataTransfer();
  files.items.add(file);
  field.files = files.files;
  field.dispatchEvent(new Event("change"));
}
