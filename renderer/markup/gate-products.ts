import { SHOPS, shopAddress } from "../addresses";
import { shopPicture } from "./product-picture";

/** What the landing page sells, in the order of its carousel. */
const PRODUCTS = [
  ["61% Hall Effect · HE-AL", "Orvanta61 HE-AL", "Dusmere", "DT61USQMHMHEARGB", "dusmere"],
  ["61% Hall Effect · HE-AL", "Orvanta61 HE-AL", "Pellam", "DT61USQMHMHEARGB", "pellam"],
  ["61% Hall Effect · HE-PL", "Orvanta61 HE-PL", "Ostrel White", "DT61USQMHMHEPLRGB", "white"],
  ["61% Hall Effect · HE-PL", "Orvanta61 HE-PL", "Ostrel Black", "DT61USQMHMHEPLRGB", "black"],
  ["75% Hall Effect", "Orvanta75 HE", "Calvane", "VE75VIRADU", "calvane"],
  ["75% Hall Effect", "Orvanta75 HE", "Rilo", "VE75VIRADU", "rilo"],
] as const;

export function shopCards(): string {
  return PRODUCTS.map(([type, name, finish, modelKey, skin]) => {
    const product = `${name} ${finish}`;
    const links = SHOPS.map(({ language, label }) => {
      const address = shopAddress(language, product.toLowerCase().replaceAll(" ", "-"));
      return `<a class="button" href="${address}" lang="${language}" target="_blank" rel="noopener noreferrer">${label}</a>`;
    });
    return `<article class="compatible-product-card">
  <div class="compatible-product-picture"><img src="${shopPicture(modelKey, skin)}" alt="" loading="lazy" decoding="async" /></div>
  <p>${type}</p>
  <h3>${name}<br />${finish}</h3>
  <div class="button-row" role="group" aria-label="Buy ${product}">${links.join("")}</div>
</article>`;
  }).join("\n");
}
