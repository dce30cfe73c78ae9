declare module "virtual:studio-page" {
  /** The assembled page before bundling. */
  const html: string;
  export default html;
}
