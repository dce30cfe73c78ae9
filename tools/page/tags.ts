/** Matches an opening tag with its quoted and unquoted attributes. A ">" inside a quoted value doesn't end it. */
const OPENING_TAG = /<([a-z][\w-]*)((?:\s+[^\s"'>/=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))?)*)\s*\/?>/gi;
const ATTRIBUTE = /([^\s"'>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g;

export interface OpeningTag {
  /** Name in lower case, like those of the attributes. */
  readonly tag: string;
  readonly attributes: ReadonlyMap<string, string>;
}

/** Returns every element in some markup, in document order. */
export function* openingTags(html: string): Generator<OpeningTag> {
  for (const [, tag = "", text = ""] of html.matchAll(OPENING_TAG)) {
    const attributes = new Map<string, string>();
    for (const [, name = "", double, single, bare] of text.matchAll(ATTRIBUTE)) {
      attributes.set(name.toLowerCase(), double ?? single ?? bare ?? "");
    }
    yield { tag: tag.toLowerCase(), attributes };
  }
}
