export interface ProductInfo {
  readonly bModel: string;
  readonly fields: readonly string[];
  readonly text: string;
}

export function isFirmwareBootloaderDevice(_device: HIDDevice): boolean {
  throw new Error("Not written yet.");
}

export function isFirmwareAppDevice(_device: HIDDevice): boolean {
  throw new Error("Not written yet.");
}
