/**
 * Creates a separate document within the page, like the browser's own dialogs. Its events don't reach
 * Studio's listeners, and its elements aren't part of Studio's page.
 */
export function ownDocument(host: Element, title: string, css: string): Document {
  const frame = document.createElement("iframe");
  frame.title = title;
  host.append(frame);
  const view = frame.contentWindow as (Window & typeof globalThis) | null;
  if (!view) throw new Error("The page refused a frame for the simulated devices.");
  adoptStyles(view.document, css, view);
  return view.document;
}

/** Adds a style sheet by script, because the page's policy blocks style elements and attributes. */
export function adoptStyles(owner: Document, css: string, view: typeof globalThis = globalThis): void {
  const sheet = new view.CSSStyleSheet();
  sheet.replaceSync(css);
  owner.adoptedStyleSheets.push(sheet);
}

/**
 * Returns a function that creates elements in a document: `make("button", { type: "submit" }, "Connect")`.
 */
export function maker(owner: Document) {
  return <Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    properties: Partial<HTMLElementTagNameMap[Tag]> = {},
    ...children: (Node | string)[]
  ): HTMLElementTagNameMap[Tag] => {
    const element = Object.assign(owner.createElement(tag), properties);
    element.append(...children);
    return element;
  };
}
