import { HE_BOARDS, USB_NAME_ENDING } from "../../devices/he-keyboard/boards";
import { peripheralModel } from "../../registry/lookups";

const nameOf = (modelKey: string) => peripheralModel(modelKey)?.displayName ?? "";

/** Rewritten in this order: firmware ids and USB names become model names, the SDK's Chinese goes. */
const UI_TEXT_RULES: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // What Electron puts before the desktop app's own words
  [/Error invoking remote method '[^']*': (?:Error: )?/g, ""],
  [/事件\s+"([^"]+)"\s+等待超时\s+\((\d+ms)\)/g, "$1 timed out ($2)"],
  // Programs before model keys: the plastic board's program has the name that is the aluminium board's key.
  ...HE_BOARDS.map(({ program, modelKey }) => [new RegExp(program.name, "g"), nameOf(modelKey)] as const),
  ...HE_BOARDS.map(({ modelKey }) => [new RegExp(modelKey, "g"), nameOf(modelKey)] as const),
  ...HE_BOARDS.map(({ writtenName, modelKey }) => [writtenName, nameOf(modelKey)] as const),
  [new RegExp(String.raw`(?:VO61|DT61)\s*HE${USB_NAME_ENDING}`, "gi"), "VO61HE"],
  [/等待超时/g, "timed out"],
  [/[\u3400-\u9fff]+/g, ""],
  [/\s{2,}/g, " "],
];

/** Finds out in one go that nothing is to be rewritten, as in most texts. */
const ANY_RULE = new RegExp(UI_TEXT_RULES.map(([{ source }]) => source).join("|"), "i");

/** Texts of devices and of their SDK, as the studio shows them. */
export function sanitizeUiText(value: unknown): string {
  let text = String(value ?? "");
  if (!ANY_RULE.test(text)) return text.trim();
  for (const [pattern, replacement] of UI_TEXT_RULES) text = text.replace(pattern, replacement);
  return text.trim();
}

/** One line for any failure, whatever was thrown. Never throws itself. */
export function errorMessage(error: unknown): string {
  if (typeof error === "string") return sanitizeUiText(error);
  if (!error) return "Unknown hardware error";
  try {
    const { message, detail, error: inner } = error as Record<string, unknown>;
    const text = message || detail || (inner as { message?: unknown } | undefined)?.message;
    if (text) return sanitizeUiText(text);
    const json = typeof error === "object" ? JSON.stringify(error) : undefined;
    return sanitizeUiText(json && json !== "{}" ? json : error);
  } catch {
    return sanitizeUiText(Object.prototype.toString.call(error));
  }
}

/** For element content and double-quoted attributes. */
export function escapeHtml(value: unknown): string {
  return String(value).replace(
    /[&<>"]/g,
    (character) => ({ "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" })[character] ?? character,
  );
}

/** `min` wins when the limits are crossed. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}

export function setText(node: Node | null | undefined, value: unknown): void {
  const text = String(value ?? "");
  if (node && node.textContent !== text) node.textContent = text;
}
