import { HE_BOARDS, USB_NAME_ENDING } from "../devices/he-keyboard/boards";
import { peripheralModel } from "../registry/lookups";
import { inUserWords } from "./error-words";

const nameOf = (modelKey: string) => peripheralModel(modelKey)?.displayName ?? "";

/**
 * Rewriting rules, applied in this order. They turn firmware ids and USB names into model names, and
 * translate the SDK's Chinese texts.
 */
const UI_TEXT_RULES: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // The prefix that Electron adds to the desktop app's messages
  [/Error invoking remote method '[^']*': (?:Error: )?/g, ""],
  [/事件\s+"([^"]+)"\s+等待超时\s+\((\d+ms)\)/g, "$1 timed out ($2)"],
  // Program names come before model keys, because the plastic board's program is named like the aluminum
  // board's key.
  ...HE_BOARDS.map(({ program, modelKey }) => [new RegExp(program.name, "g"), nameOf(modelKey)] as const),
  ...HE_BOARDS.map(({ modelKey }) => [new RegExp(modelKey, "g"), nameOf(modelKey)] as const),
  ...HE_BOARDS.map(({ writtenName, modelKey }) => [writtenName, nameOf(modelKey)] as const),
  [new RegExp(String.raw`(?:VO61|DT61)\s*HE${USB_NAME_ENDING}`, "gi"), "VO61HE"],
  [/等待超时/g, "timed out"],
  [/[\u3400-\u9fff]+/g, ""],
  [/\s{2,}/g, " "],
];

/** Matches any of the rules, so that most texts are checked in one go. */
const ANY_RULE = new RegExp(UI_TEXT_RULES.map(([{ source }]) => source).join("|"), "i");

/** Returns a text from a device or its SDK the way Studio shows it. */
export function sanitizeUiText(value: unknown): string {
  let text = String(value ?? "");
  if (!ANY_RULE.test(text)) return text.trim();
  for (const [pattern, replacement] of UI_TEXT_RULES) text = text.replace(pattern, replacement);
  return text.trim();
}

/** Returns what any thrown value means for the user, in one line. Never throws. */
export function errorMessage(error: unknown): string {
  return inUserWords(technicalMessage(error));
}

/** Returns the text of any thrown value, for support and for code that compares it. Never throws. */
export function technicalMessage(error: unknown): string {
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

/** Escapes text for element content and double-quoted attributes. */
export function escapeHtml(value: unknown): string {
  return String(value).replace(
    /[&<>"]/g,
    (character) => ({ "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" })[character] ?? character,
  );
}

/** Returns the value within the limits. If `min` is above `max`, returns `min`. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}

export function setText(node: Node | null | undefined, value: unknown): void {
  const text = String(value ?? "");
  if (node && node.textContent !== text) node.textContent = text;
}
