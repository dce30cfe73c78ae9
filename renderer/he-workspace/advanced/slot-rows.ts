const MOST_ROWS = 10;

/** What the keyboard holds: a row for each slot, or one sentence. */
export function showSlots(
  list: HTMLElement,
  slots: readonly { index: number | undefined; text: string }[],
  nothing: string,
): void {
  if (slots.length === 0) {
    list.textContent = nothing;
    return;
  }
  const rows = slots.slice(0, MOST_ROWS).map(({ index, text }) => {
    const row = document.createElement("div");
    const slot = document.createElement("b");
    slot.textContent = `#${index ?? "-"}`;
    row.append(slot, ` ${text}`);
    return row;
  });
  list.replaceChildren(...rows);
}
