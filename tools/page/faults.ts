/** One opening tag with its quoted and bare attributes; a ">" inside a quoted value does not end it. */
const OPENING_TAG = /<([a-z][\w-]*)((?:\s+[^\s"'>/=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))?)*)\s*\/?>/gi;
const ATTRIBUTE = /([^\s"'>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g;

/** What the page's own policy would drop without a word, and ids that a look-up would miss. */
export function markupFaults(html: string): string[] {
  const faults: string[] = [];
  const ids = new Set<string>();
  for (const [, tag = "", attributes = ""] of html.matchAll(OPENING_TAG)) {
    const names = new Set<string>();
    for (const [, name = "", double, single, bare] of attributes.matchAll(ATTRIBUTE)) {
      const attribute = name.toLowerCase();
      const value = double ?? single ?? bare ?? "";
      names.add(attribute);
      if (attribute === "style") faults.push(`<${tag}> has an inline style: ${value}`);
      if (attribute.startsWith("on")) faults.push(`<${tag}> has an inline event handler: ${attribute}`);
      if (attribute === "id" && ids.has(value)) faults.push(`The id "${value}" is used twice.`);
      if (attribute === "id") ids.add(value);
    }
    if (tag.toLowerCase() === "style") faults.push("A <style> element stands in the page.");
    if (tag.toLowerCase() === "script" && !names.has("src"))
      faults.push("A script stands in the page itself.");
  }
  return faults;
}
