/**
 * A document of its own within the page, as the browser's own surfaces are: what happens in it reaches none of the
 * studio's listeners, and its elements are not the studio's.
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

/** The page's policy refuses style elements and attributes; sheets made by a script pass. */
export function adoptStyles(owner: Document, css: string, view: typeof globalThis = globalThis): void {
  const sheet = new view.CSSStyleSheet();
  sheet.replaceSync(css);
  owner.adoptedStyleSheets.push(sheet);
}

/** Makes elements of one document: `make("button", { type: "submit" }, "Connect")`. */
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
