/** What is known of a firmware image before it is there, and what proves that it is the right one. */
export interface FirmwareTarget {
  readonly id: string;
  readonly family: "he-keyboard";
  readonly displayName: string;
  /** Model key of the board that the image is for. */
  readonly layout: string;
  /** How the image's program names itself. */
  readonly bModel: string;
  readonly version: string;
  readonly file: string;
  readonly size: number;
  /** Empty: the studio comes without this image. */
  readonly sha256: string;
  readonly migrationFrom?: readonly { readonly bModel: string; readonly version?: string }[];
  readonly upgradeFromVersions?: readonly string[];
  readonly withheldReason?: string;
  readonly preUpdateBackup: "hardware-required" | "portable-profile";
  readonly localValidationEligible: boolean;
}

export type IdentityStatus =
  | "unsupported-layout"
  | "missing-app-model"
  | "unsupported-app-model"
  | "model-migration"
  | "model-conflict"
  | "exact";

/** What a keyboard runs, beside the image that it may take. */
export interface FirmwareIdentity {
  readonly target: FirmwareTarget | null;
  readonly reportedTarget: FirmwareTarget | null;
  readonly reportedTargets: readonly FirmwareTarget[];
  readonly appModel?: string;
  readonly currentVersion?: string;
  readonly status: IdentityStatus;
  /** No update of any kind may start. */
  readonly blocked: boolean;
  readonly versionStatus: "unknown" | "update" | "newer" | "current" | "withheld";
}

export interface VerifiedImage {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly size: number;
  readonly sha256: string;
}

/** Digests of the images that lie beside `images.json`, by target id. */
export type ShippedImages = Readonly<Record<string, { readonly sha256: string }>>;

export interface FirmwareManifest {
  readonly targets: readonly FirmwareTarget[];
  firmwareTargetById(id: string): FirmwareTarget | null;
  firmwareTargetForLayout(modelKey: string): FirmwareTarget | null;
  firmwareDisplayNameForBModel(model: unknown, fallback?: string): string;
  resolveFirmwareIdentity(facts: {
    layout: string;
    appModel: unknown;
    currentVersion: unknown;
  }): FirmwareIdentity;
  resolveFirmwareBootloaderIdentity(facts: {
    targetId: string;
    targetBModel: string;
    selectedLayout: string;
    appModelBefore: string;
    bootloaderModel: string;
  }): { accepted: boolean; knownAlias: boolean; expected: string; actual: string };
}

export function createFirmwareManifest(_images: ShippedImages): FirmwareManifest {
  throw new Error("Not written yet.");
}

/** Whether the ordinary update is offered. */
export function firmwareUpdateIsActionable(_identity: FirmwareIdentity): boolean {
  throw new Error("Not written yet.");
}

/** Whether a test update may be offered to someone whose page address asks for it. */
export function firmwareLocalValidationIsActionable(_identity: FirmwareIdentity): boolean {
  throw new Error("Not written yet.");
}

/** Fails when the image isn't the target's. */
export async function verifyFirmwareImage(
  _bytes: ArrayBuffer | Uint8Array<ArrayBuffer>,
  _target: FirmwareTarget | null,
): Promise<VerifiedImage> {
  throw new Error("Not written yet.");
}
