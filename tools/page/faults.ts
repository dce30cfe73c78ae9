import { openingTags } from "./tags";

/** What the page's own policy would drop without a word, and ids that a look-up would miss. */
export function markupFaults(html: string): string[] {
  const faults: string[] = [];
  const ids = new Set<string>();
  for (const { tag, attributes } of openingTags(html)) {
    for (const [attribute, value] of attributes) {
      if (attribute === "style") faults.push(`<${tag}> has an inline style: ${value}`);
      if (attribute.startsWith("on")) faults.push(`<${tag}> has an inline event handler: ${attribute}`);
      if (attribute === "id" && ids.has(value)) faults.push(`The id "${value}" is used twice.`);
      if (attribute === "id") ids.add(value);
    }
    if (tag === "style") faults.push("A <style> element stands in the page.");
    if (tag === "script" && !attributes.has("src")) faults.push("A script stands in the page itself.");
  }
  return faults;
}
