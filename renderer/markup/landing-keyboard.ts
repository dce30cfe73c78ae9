import { landingPicture } from "./product-picture";

/** The widths follow the headline, as the style sheet scales both. */
export function landingKeyboard(): string {
  return `<picture>
  <source media="(max-width: 440px)" srcset="${landingPicture("narrow")}" width="1680" height="1300" />
  <img src="${landingPicture("small")}" srcset="${landingPicture("small")} 1400w, ${landingPicture("large")} 2800w" sizes="min(98vw, 155vh)" alt="" width="1400" height="650" fetchpriority="high" />
</picture>`;
}
