import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { GENERATED_MARKUP } from "../../renderer/markup/generated";

const INCLUDE = /^([ \t]*)<!-- include ([\w./-]+) -->[ \t]*$/gm;
const GENERATE = /^([ \t]*)<!-- generate ([\w-]+) -->[ \t]*$/gm;
const ICON = /<!-- icon ([\w-]+) -->/g;

const require = createRequire(import.meta.url);

/** A Lucide line drawing as inline markup, silent to screen readers. Fragments write `<!-- icon name -->`. */
export function iconMarkup(name: string): string {
  const file = readFileSync(require.resolve(`lucide-static/icons/${name}.svg`), "utf8");
  const shapes = file.slice(file.indexOf(">", file.indexOf("<svg")) + 1, file.indexOf("</svg>"));
  return `<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${shapes.replace(/\s*\n\s*/g, "")}</svg>`;
}

/** Expands the include, generate and icon marks of one fragment, fragments within fragments too. */
export function assembleFragment(text: string, markupFolder: string): string {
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
