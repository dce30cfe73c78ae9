/**
 * Renders one disabled range slider per table entry. An entry's position, 0 to 9, becomes its band
 * index in the markup, so reordering the table renumbers the bands.
 */
const FREQUENCIES = ["32", "64", "125", "250", "500", "1K", "2K", "4K", "8K", "16K"];

/** The upright sliders of the headset's equalizer, lowest frequency first. */
export function equalizerBands(): string {
  // The spoken label spells out the unit: "32" is read as "32 Hz" and "1K" as "1 kHz".
  return FREQUENCIES.map(
    (frequency, band) => `<label class="eq-band">
  <span class="eq-band-value">0</span>
  <input
    type="range"
    min="-20"
    max="20"
    step="1"
    value="0"
    data-corda-eq-band="${band}"
    aria-label="${frequency.replace("K", " k")}${frequency.endsWith("K") ? "Hz" : " Hz"}"
    disabled
  />
  <span>${frequency}</span>
</label>`,
  ).join("\n");
}
