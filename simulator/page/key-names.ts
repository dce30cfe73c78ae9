const SHORTER: Readonly<Record<string, string>> = { Control: "Ctrl", Meta: "Win", dpi: "DPI" };

/** Returns the name of a key or button for the user, so that typing "W" in a list finds W: "Left Win" for "MetaLeft". */
export function keyName(code: string): string {
  const words = code
    .replace(/^(Key|Digit)(?=.$)/, "")
    .split(/(?<=[a-z])(?=[A-Z0-9])|-/)
    .map((word) => SHORTER[word] ?? word);
  const [first = "", second = ""] = words;
  const isSided = /^(Shift|Ctrl|Alt|Win)$/.test(first) && /^(Left|Right)$/.test(second);
  const name = isSided ? `${second} ${first}` : words.join(" ");
  return name.charAt(0).toUpperCase() + name.slice(1);
}
