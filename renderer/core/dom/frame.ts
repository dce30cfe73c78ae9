export const FRAME_ELEMENTS = {
  // Studio frame
  statusDot: "any",

  // Rail, device hub and title bar
  deviceHubButton: "button",
  deviceRailNav: "any",
  railUtility: "any",
  deviceHub: "any",
  deviceHubLibrary: "any",
  deviceConnectedSection: "any",
  deviceConnectedGrid: "any",
  deviceConnectedCount: "any",
  desktopTitlebarVersion: "any",
  desktopUpdateBadge: "button",
  peripheralPreview: "any?",
  peripheralPreviewEyebrow: "any?",
  peripheralPreviewTitle: "any?",
  peripheralPreviewDescription: "any?",
  peripheralPreviewFeature: "any?",
  peripheralPreviewMessage: "any?",

  // Layout, finish and profile menus
  layoutSelect: "any",
  layoutSelectButton: "button",
  layoutSelectLabel: "any",
  layoutSelectMenu: "any",
  skinSelect: "any",
  skinSelectButton: "button",
  skinSelectLabel: "any",
  skinSelectMenu: "any",
  profileSelect: "any",
  profileSelectButton: "button",
  profileSelectLabel: "any",
  profileSelectAvatar: "any",
  profileSelectMenu: "any",

  // Connect buttons
  connectButton: "button?",
  autoConnectButton: "button?",

  // Activity log and analog strip
  activityLog: "any",
  axisBars: "any",
  axisTitle: "any",
  axisLabel: "any",
} as const;
