const MOST_ROWS = 10;

/** Lists the slots in use, one in each row, or shows a sentence if there are none. */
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
