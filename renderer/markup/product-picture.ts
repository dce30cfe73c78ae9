/** Where the picture of a product's finish lies, seen from the page. */
export function productPicture(model: string, finish: string): string {
  return `/assets/products/${model}-${finish}.webp`;
}

/** The same product as the landing page offers it. */
export function shopPicture(model: string, finish: string): string {
  return `/assets/compatible-keyboards/${model}-${finish}.webp`;
}

/** The keyboard under the landing page's headline; `narrow` is its left part, for windows that show no more. */
export function landingPicture(size: "large" | "small" | "narrow"): string {
  return `/assets/landing-keyboard-${size}.webp`;
}
