import { readFileSync } from "node:fs";
import { join } from "node:path";
import { GENERATED_MARKUP } from "../../renderer/markup/generated";

const INCLUDE = /^([ \t]*)<!-- include ([\w./-]+) -->[ \t]*$/gm;
const GENERATE = /^([ \t]*)<!-- generate ([\w-]+) -->[ \t]*$/gm;

/** Expands the include and generate marks of one fragment, fragments within fragments too. */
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
    });
}

function indentLines(text: string, indent: string): string {
  return text.replace(/^(?=.)/gm, indent);
}
