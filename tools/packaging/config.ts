import { ADDRESSES, APP_ID, HOSTS, STORE_IDENTITY } from "../../renderer/addresses";

/** Returns the packager's configuration. In the installed app, the folders are the same as in the source tree. */
export function packagingConfig(electronVersion: string) {
  return {
    appId: APP_ID,
    productName: "Orvanta Studio",
    // biome-ignore lint/suspicious/noTemplateCurlyInString: the packager fills these in
    artifactName: "orvanta-studio-${version}-${os}-${arch}.${ext}",
    electronVersion,
    directories: { output: "dist/installers", buildResources: "build" },
    // Everything is bundled, so an installed app needs no packages.
    files: ["package.json", "dist/page/**", "dist/desktop/**", "desktop/windows/**", "!**/node_modules/**"],
    npmRebuild: false,
    extraMetadata: { homepage: `https://${HOSTS.maker}` },
    asarUnpack: ["desktop/windows/**"],
    extraResources: [
      { from: "build", to: "tray", filter: ["icon.*"] },
      { from: "driver-release", to: "drivers/ov-corda", filter: ["latest.json", "*.zip"] },
    ],
    protocols: [{ name: "Orvanta Studio sign-in", schemes: ["ov-he-studio"] }],
    publish: [{ provider: "generic", url: ADDRESSES.appUpdates }],
    win: { icon: "build/app.png", target: ["nsis"] },
    nsis: { oneClick: false, allowToChangeInstallationDirectory: true },
    mac: {
      icon: "build/app.png",
      category: "public.app-category.utilities",
      target: ["dmg", "zip"],
      entitlements: "build/entitlements.mac.plist",
      entitlementsInherit: "build/entitlements.mac.plist",
      extendInfo: {
        NSMicrophoneUsageDescription: "Orvanta Studio shows the level of your headset's microphone.",
      },
    },
    // Only made on request: npm run package -- --win appx
    appx: STORE_IDENTITY,
    linux: {
      icon: "build/app.png",
      category: "Settings",
      // The deb package is needed too: only an installed package can return from a sign-in in the browser and gets the
      // rights that Ubuntu requires.
      target: ["AppImage", "deb"],
      maintainer: `support@${HOSTS.maker}`,
    },
  };
}
