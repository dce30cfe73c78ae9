/** Command numbers. PROTOCOL.md in this folder describes every command with its bytes. */
export const COMMAND = {
  info: 0x01,
  usbMode: 0x02,
  gameLock: 0x03,
  pollRate: 0x04,
  factoryReset: 0x05,
  lighting: 0x06,
  effects: 0x07,
  keyColors: 0x09,
  product: 0x0d,
  travel: 0x10,
  triggers: 0x11,
  deadband: 0x12,
  switches: 0x13,
  switchNames: 0x14,
  calibration: 0x15,
  keyMap: 0x18,
  macros: 0x19,
  advancedKeys: 0x1a,
  depth: 0x21,
  socd: 0x24,
} as const;

/** Sub-commands that most commands share. Bit 7 means "read". */
export const WRITE = 0x00;
export const READ = 0x80;

/** The manager's answer to calls that return only success. */
export const DONE = { success: true } as const;

/** Beginning of page 1 of the product information, on keyboards with open commands. */
export const OPEN_COMMANDS_MARKER = "ORVANTA-HE/1";
