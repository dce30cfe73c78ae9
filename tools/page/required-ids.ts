/*
 * Reads the page's opening tags once and compares them with three tables: elements by id, by class
 * and by a shared attribute. Faults are collected rather than thrown, so one run reports them all.
 */
import { ELEMENT_LISTS, ELEMENTS_BY_CLASS, ELEMENTS_BY_ID } from "../../renderer/core/dom";
import { type OpeningTag, openingTags } from "./tags";

/** Returns differences between the page and the table of elements that the studio expects. */
export function elementFaults(html: string): string[] {
  const elements = [...openingTags(html)];
  // If an id occurs twice, the last element wins here.
  const byId = new Map(elements.map((element) => [element.attributes.get("id"), element]));
  const classes = new Set(elements.flatMap(({ attributes }) => (attributes.get("class") ?? "").split(/\s+/)));
  const faults: string[] = [];

  for (const [id, expected] of Object.entries(ELEMENTS_BY_ID)) {
    const element = byId.get(id);
    // A trailing "?" marks an id that must be absent, so its tag is not compared.
    if (expected.endsWith("?")) {
      if (element) faults.push(`#${id} is in the page, but must not be.`);
    } else if (!element) faults.push(`#${id} is missing.`);
    else faults.push(...tagFaults(`#${id}`, element, expected));
  }
  for (const name of Object.values(ELEMENTS_BY_CLASS)) {
    if (!classes.has(name)) faults.push(`.${name} is missing.`);
  }
  for (const { attribute, tag } of Object.values(ELEMENT_LISTS)) {
    const carriers = elements.filter(({ attributes }) => attributes.has(attribute));
    // With no carriers the next line adds nothing, so a missing attribute gives one fault.
    if (carriers.length === 0) faults.push(`[${attribute}] is missing.`);
    faults.push(...carriers.flatMap((carrier) => tagFaults(`[${attribute}]`, carrier, tag)));
  }
  return faults;
}

/**
 * Returns a list of none or one, ready to spread into the faults; "any" accepts every tag.
 */
function tagFaults(name: string, { tag }: OpeningTag, expected: string): string[] {
  return expected === "any" || expected === tag
    ? []
    : [`${name} is a <${tag}>, but must be a <${expected}>.`];
}
