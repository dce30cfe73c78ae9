import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { ADDRESSES } from "../../renderer/addresses";
import { GENERATED_MARKUP } from "../../renderer/markup/generated";
import { markupFaults } from "./faults";
import { contentPolicy } from "./policy";
import { elementFaults } from "./required-ids";

const INCLUDE = /^([ \t]*)<!-- include ([\w./-]+) -->[ \t]*$/gm;
const GENERATE = /^([ \t]*)<!-- generate ([\w-]+) -->[ \t]*$/gm;
const ICON = /<!-- icon ([\w-]+) -->/g;
const COMMENT = /^[ \t]*<!--[\s\S]*?-->\n|<!--[\s\S]*?-->/gm;
/** The bundler finds the page's pictures by addresses from the root, and makes them relative again. */
const PICTURE = /(?<=[" ])\.\/assets\//g;
const VALUE = /\{\{([\w-]+)\}\}/g;

/** Files of the icons that the page uses. For another one, add its file from Lucide's collection. */
const ICONS = resolve(import.meta.dirname, "../../renderer/icons");

/** Returns an icon as inline markup, hidden from screen readers. Fragments contain `<!-- icon name -->`. */
function iconMarkup(name: string): string {
  const file = readFileSync(join(ICONS, `${name}.svg`), "utf8");
  const shapes = file.slice(file.indexOf(">", file.indexOf("<svg")) + 1, file.indexOf("</svg>"));
  return `<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${shapes.replace(/\s*\n\s*/g, "")}</svg>`;
}

/** Returns the whole page, assembled from its skeleton. Throws if it contains something that can't work. */
export function assemblePage(skeleton: string, markupFolder: string): string {
  const values: Readonly<Record<string, string>> = { ...ADDRESSES, policy: contentPolicy() };
  const page = assembleFragment(skeleton, markupFolder)
    .replace(VALUE, (_mark, name: string) => {
      const value = values[name];
      if (value === undefined) throw new Error(`The page asks for an unknown value: "${name}".`);
      return value;
    })
    .replace(COMMENT, "")
    .replace(PICTURE, "/assets/");
  const faults = [...markupFaults(page), ...elementFaults(page)];
  if (faults.length > 0) throw new Error(`The page has faults.\n${faults.join("\n")}`);
  return page;
}

/** Replaces the include, generate and icon marks of a fragment, including those in nested fragments. */
function assembleFragment(text: string, markupFolder: string): string {
  return text
    .replace(INCLUDE, (_mark, indent: string, name: string) => {
      const fragment = readFileSync(join(markupFolder, `${name}.html`), "utf8").trimEnd();
      return indentLines(assembleFragment(fragment, markupFolder), indent);
    })
    .replace(GENERATE, (_mark, indent: string, name: string) => {
      const generate = GENERATED_MARKUP[name];
      if (!generate) throw new Error(`No markup generator is called "${name}".`);
      return indentLines(generate(), indent);
    })
    .replace(ICON, (_mark, name: string) => iconMarkup(name));
}

function indentLines(text: string, indent: string): string {
  return text.replace(/^(?=.)/gm, indent);
}
