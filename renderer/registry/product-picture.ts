/** Returns the path of a picture of a product in one finish. */
export function productPicture(model: string, finish: string): string {
  return `./assets/products/${model}-${finish}.webp`;
}

/** Returns the path of the landing page's picture of a product. */
export function shopPicture(model: string, finish: string): string {
  return `./assets/compatible-keyboards/${model}-${finish}.webp`;
}

/** Returns the path of the keyboard under the landing page's headline. "narrow" is its left part, for small windows. */
export function landingPicture(size: "large" | "small" | "narrow"): string {
  return `./assets/landing-keyboard-${size}.webp`;
}
