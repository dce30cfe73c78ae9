declare module "virtual:studio-page" {
  /** The assembled page as the build writes it, before bundling. */
  const html: string;
  export default html;
}
