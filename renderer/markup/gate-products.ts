/*
 * Renders a shop card for each finish of the Hall-effect keyboards. The cards and their order come
 * from heCards, the names from the board's record, and every card gets one link per entry in
 * SHOPS.
 */
import { SHOPS, shopAddress } from "../addresses";
import { heBoard } from "../devices/he-keyboard/boards";
import { shopPicture } from "../registry/product-picture";
import { heCards } from "./hub-cards";

/** Returns the products on the landing page, in the order of its carousel. */
export function shopCards(): string {
  return heCards()
    .map(({ model: { modelKey }, finish, finishName }) => {
      const names = heBoard(modelKey)?.names;
      const product = `${names?.shop} ${finishName}`;
      const links = SHOPS.map(({ language, label }) => {
        // The address part is the product name in lower case with hyphens for spaces: "Board 61
        // White" becomes "board-61-white".
        const address = shopAddress(language, product.toLowerCase().replaceAll(" ", "-"));
        return `<a class="button" href="${address}" lang="${language}" target="_blank" rel="noopener noreferrer">${label}</a>`;
      });
      return `<article class="compatible-product-card">
  <div class="compatible-product-picture"><img src="${shopPicture(modelKey, finish)}" alt="" loading="lazy" decoding="async" /></div>
  <p>${names?.shopSeries}</p>
  <h3>${names?.shop}<br />${finishName}</h3>
  <div class="button-row" role="group" aria-label="Buy ${product}">${links.join("")}</div>
</article>`;
    })
    .join("\n");
}
