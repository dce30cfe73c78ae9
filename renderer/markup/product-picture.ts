/** Where the picture of a product's finish lies, seen from the page. */
export function productPicture(model: string, finish: string): string {
  return `./assets/products/${model}-${finish}.svg`;
}
