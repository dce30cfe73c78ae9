import { landingPicture } from "../registry/product-picture";

/** Returns the picture under the headline. Its widths match the style sheet, which scales both together. */
export function landingKeyboard(): string {
  return `<picture>
  <source media="(max-width: 440px)" srcset="${landingPicture("narrow")}" width="1680" height="1300" />
  <img src="${landingPicture("small")}" srcset="${landingPicture("small")} 1400w, ${landingPicture("large")} 2800w" sizes="min(98vw, 155vh)" alt="" width="1400" height="650" decoding="async" fetchpriority="high" />
</picture>`;
}
