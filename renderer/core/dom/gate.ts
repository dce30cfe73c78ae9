export const GATE_ELEMENTS = {
  // Landing gate and Linux set-up
  connectGate: "any",
  gateConnectButton: "button",
  gateAutoButton: "button?",
  gateStatus: "any",
  gateFirmwareRecoveryButton: "button",
  linuxSetupButton: "button",
  linuxSetupOverlay: "any",
  closeLinuxSetupButton: "button",
  linuxSetupCommand: "any",
  copyLinuxSetupButton: "button",
  retryLinuxConnectionButton: "button",
} as const;
