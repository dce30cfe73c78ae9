import { openingTags } from "./tags";

/** Returns markup that the page's own policy would silently block, and ids that can't be looked up. */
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
    if (tag === "style") faults.push("The page contains a <style> element.");
    if (tag === "script" && !attributes.has("src")) faults.push("The page contains an inline script.");
  }
  return faults;
}
