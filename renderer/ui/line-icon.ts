const SVG = "http://www.w3.org/2000/svg";

/** Returns a line icon on a 24 × 24 grid in the color of the text. Screen readers skip it. */
export function lineIcon(outline: string): SVGSVGElement {
  const svg = document.createElementNS(SVG, "svg");
  svg.setAttribute("class", "icon");
  svg.setAttribute("viewBox", "0 0 24 24");
  svg.setAttribute("aria-hidden", "true");
  svg.appendChild(document.createElementNS(SVG, "path")).setAttribute("d", outline);
  return svg;
}
