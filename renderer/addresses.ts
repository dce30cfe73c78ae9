/** Addresses outside the studio. The page's markup, its security policy and the desktop shell read them here. */
export const HOSTS = Object.freeze({
  maker: "orvanta.example",
  shop: "shop.orvanta.example",
  pictures: "images.orvanta.example",
  backend: "backend.orvanta.example",
  downloads: "downloads.orvanta.example",
});

export const ADDRESSES = Object.freeze({
  privacy: `https://${HOSTS.maker}/privacy`,
  terms: `https://${HOSTS.maker}/terms`,
  support: `mailto:support@${HOSTS.maker}`,
  discord: `https://${HOSTS.maker}/discord`,
  publicConfig: `https://${HOSTS.maker}/api/public-config`,
  proManual: `https://${HOSTS.maker}/manuals/vo61-pro`,
  rSeriesManual: `https://${HOSTS.maker}/manuals/ovr100`,
  /** Folder with the installers of the desktop app and the lists of the newest ones. */
  appUpdates: `https://${HOSTS.downloads}/studio`,
  driverManifest: `https://${HOSTS.downloads}/drivers/ov-corda/latest.json`,
  storePage: "ms-windows-store://pdp/?productid=9EXAMPLE0000",
});

/** The maker's shops, each with its own language. */
export const SHOPS = Object.freeze([
  { language: "ro", label: "Cumpără Acum" },
  { language: "en", label: "Buy Now" },
  { language: "pl", label: "Kup Teraz" },
]);

export function shopAddress(language: string, product: string): string {
  return `https://${HOSTS.shop}/${language}/products/${product}`;
}

/** The app's identity in the Microsoft Store, as its Partner Center shows it. */
export const STORE_IDENTITY = Object.freeze({
  applicationId: "OrvantaStudio",
  identityName: "Orvanta.OrvantaStudio",
  publisher: "CN=00000000-0000-0000-0000-000000000000",
  publisherDisplayName: "Orvanta",
});

/** Names the desktop app to the systems that install it. */
export const APP_ID = "example.orvanta.studio";
