import { copyBytes } from "../hid/bytes";
import { sha256Hex } from "../hid/sha256";
import { HE_BOARDS, type HeBoard } from "./boards";

/** Describes a firmware image before it is loaded, and contains the checksum to verify it. */
export interface FirmwareTarget {
  readonly id: string;
  readonly displayName: string;
  /** Model key of the board that the image is for. */
  readonly layout: string;
  /** The program's name for itself. */
  readonly bModel: string;
  readonly version: string;
  readonly file: string;
  readonly size: number;
  /** 64 lower-case digits. If "", Studio doesn't include this image. */
  readonly sha256: string;
  /** Programs of other boards that this image may replace. If no version is given, any version. */
  readonly migrationFrom?: readonly { readonly bModel: string; readonly version?: string }[];
  /** The only versions that are offered the image. If missing, all are. */
  readonly upgradeFromVersions?: readonly string[];
  readonly withheldReason?: string;
  readonly preUpdateBackup: HeBoard["firmware"]["preUpdateBackup"];
  /** True if the image is right for this board whatever version it runs, even a newer one. */
  readonly isAssigned: boolean;
}

export type IdentityStatus =
  | "unsupported-layout"
  | "missing-app-model"
  | "unsupported-app-model"
  | "model-migration"
  | "model-conflict"
  | "exact";

/** The firmware that a keyboard runs, and the image that it can get. */
export interface FirmwareIdentity {
  readonly target: FirmwareTarget | null;
  /** The board that the running program was made for. */
  readonly reportedTarget: FirmwareTarget | null;
  readonly appModel: string;
  readonly currentVersion: string;
  readonly status: IdentityStatus;
  /** True if no update of any kind may start. */
  readonly blocked: boolean;
  readonly versionStatus: "unknown" | "update" | "newer" | "current" | "withheld";
}

export interface VerifiedImage {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly size: number;
  readonly sha256: string;
}

/** Checksums of the images next to `images.json`, by target id. */
export type ShippedImages = Readonly<Record<string, { readonly sha256: string }>>;

export interface FirmwareManifest {
  /** Targets for all boards. Their checksums change when the list of images is loaded. */
  readonly targets: readonly FirmwareTarget[];
  /** Takes over the list of images. If it is null, the list couldn't be loaded and nothing can be installed. */
  includeImages(images: ShippedImages | null): void;
  firmwareTargetById(id: string): FirmwareTarget | null;
  /**
   * Returns the target of a saved update. As long as the list of images isn't loaded, the checksum comes from the update
   * itself.
   */
  firmwareTargetOfSaved(update: { targetId: string; targetSha256: string }): FirmwareTarget | null;
  firmwareTargetForLayout(modelKey: string): FirmwareTarget | null;
  firmwareDisplayNameForBModel(model: unknown): string;
  resolveFirmwareIdentity(facts: {
    layout: string;
    appModel: unknown;
    currentVersion: unknown;
  }): FirmwareIdentity;
}

const TARGETS: readonly Omit<FirmwareTarget, "sha256">[] = HE_BOARDS.map(
  ({ modelKey, names, program, firmware }) => {
    const { id, version, bytes, replaces = [], preUpdateBackup, isAssigned } = firmware;
    return {
      id,
      displayName: names.firmware,
      layout: modelKey,
      bModel: program.name,
      version,
      file: `./firmware/${id}-${version}.bin`,
      size: bytes,
      migrationFrom: replaces.map((bModel) => ({ bModel })),
      preUpdateBackup,
      isAssigned,
    };
  },
);

const WITHOUT_IMAGE = "This version of Studio doesn't include the firmware for this keyboard.";
export const WITHOUT_LIST = "Studio couldn't load its list of firmware. It tries again every few seconds.";

export function createFirmwareManifest(images: ShippedImages | null, known = TARGETS): FirmwareManifest {
  const targets: FirmwareTarget[] = [];
  let hasList = false;
  const targetById = (id: string) => targets.find((target) => target.id === id) ?? null;
  const targetForLayout = (modelKey: string) => targets.find(({ layout }) => layout === modelKey) ?? null;
  const targetForProgram = (model: unknown) =>
    targets.find(({ bModel }) => bModel === normalizeFirmwareModel(model)) ?? null;

  function includeImages(list: ShippedImages | null): void {
    hasList = list !== null;
    const withheldReason = hasList ? WITHOUT_IMAGE : WITHOUT_LIST;
    const included = known.map((target): FirmwareTarget => {
      const sha256 = String(list?.[target.id]?.sha256 ?? "").toLowerCase();
      const isThere = /^[0-9a-f]{64}$/.test(sha256);
      return Object.freeze({ ...target, ...(isThere ? { sha256 } : { sha256: "", withheldReason }) });
    });
    targets.splice(0, targets.length, ...included);
  }
  includeImages(images);

  return {
    targets,
    includeImages,
    firmwareTargetById: targetById,
    firmwareTargetOfSaved({ targetId, targetSha256 }) {
      const target = targetById(targetId);
      return target && !hasList ? { ...target, sha256: targetSha256 } : target;
    },
    firmwareTargetForLayout: targetForLayout,
    firmwareDisplayNameForBModel: (model) => targetForProgram(model)?.displayName ?? "Unknown model",

    resolveFirmwareIdentity({ layout, appModel, currentVersion }) {
      const target = targetForLayout(layout);
      const running = { appModel: normalizeFirmwareModel(appModel), currentVersion: text(currentVersion) };
      const reportedTarget = targetForProgram(running.appModel);
      const status = identityStatus(target, reportedTarget, running);
      return {
        ...running,
        target,
        reportedTarget,
        status,
        blocked: status !== "exact" && status !== "model-migration",
        versionStatus: target ? versionStatus(target, running.currentVersion) : "unknown",
      };
    },
  };
}

function identityStatus(
  target: FirmwareTarget | null,
  reportedTarget: FirmwareTarget | null,
  { appModel, currentVersion }: Pick<FirmwareIdentity, "appModel" | "currentVersion">,
): IdentityStatus {
  if (!target) return "unsupported-layout";
  if (!appModel) return "missing-app-model";
  if (!reportedTarget) return "unsupported-app-model";
  if (target.bModel === appModel) return "exact";
  const mayMigrate = target.migrationFrom?.some(
    ({ bModel, version }) =>
      bModel === appModel && (!version || compareFirmwareVersions(version, currentVersion) === 0),
  );
  return mayMigrate ? "model-migration" : "model-conflict";
}

function versionStatus(target: FirmwareTarget, installed: string): FirmwareIdentity["versionStatus"] {
  const order = compareFirmwareVersions(installed, target.version);
  if (order === null) return "unknown";
  if (order > 0) return "newer";
  if (order === 0) return "current";
  const { sha256, upgradeFromVersions } = target;
  const isOffered =
    upgradeFromVersions?.some((version) => compareFirmwareVersions(installed, version) === 0) ?? true;
  return sha256 && isOffered ? "update" : "withheld";
}

/** Returns true if the normal update is offered. */
export function firmwareUpdateIsActionable({
  target,
  blocked,
  status,
  versionStatus,
}: FirmwareIdentity): boolean {
  if (!target?.sha256 || blocked) return false;
  if (!target.isAssigned) return status === "exact" && versionStatus === "update";
  return status === "model-migration" || versionStatus !== "current";
}

/** Returns true if a test update may be offered to users whose page address requests it. */
export function firmwareLocalValidationIsActionable(identity: FirmwareIdentity): boolean {
  const { target, blocked, status, versionStatus } = identity;
  if (!target?.sha256 || blocked) return false;
  return status === "model-migration" || ["update", "current", "withheld"].includes(versionStatus);
}

/**
 * Checks that the bootloader reports the program that ran before, and otherwise refuses it. After the start
 * of a recovery, that program is unknown.
 */
export function resolveFirmwareBootloaderIdentity(
  appModelBefore: string,
  bootloaderModel: string,
): { accepted: boolean; expected: string; actual: string } {
  const expected = normalizeFirmwareModel(appModelBefore);
  const actual = normalizeFirmwareModel(bootloaderModel);
  return { accepted: !expected || expected === actual, expected, actual };
}

/** Throws if the image isn't the target's. */
export async function verifyFirmwareImage(
  image: ArrayBuffer | Uint8Array<ArrayBuffer>,
  target: FirmwareTarget | null,
): Promise<VerifiedImage> {
  if (!target) throw new Error("Firmware target is missing.");
  const { displayName, size } = target;
  const bytes = copyBytes(image);
  if (bytes.length !== size) {
    throw new Error(`Firmware size mismatch for ${displayName}: expected ${size}, received ${bytes.length}.`);
  }
  const sha256 = await sha256Hex(bytes);
  if (sha256 !== target.sha256) throw new Error(`Firmware SHA-256 mismatch for ${displayName}.`);
  return { bytes, size, sha256 };
}

export function normalizeFirmwareModel(model: unknown): string {
  return text(model).trim().toUpperCase();
}

/** Returns the version in the form that Studio shows and stores, such as 3.22.03, or "" if there is none. */
export function formatFirmwareVersion(version: unknown): string {
  const [major, ...rest] = versionNumbers(version) ?? [];
  if (major === undefined) return "";
  return [major, ...rest.map((number) => String(number).padStart(2, "0"))].join(".");
}

/** Returns a number above 0 if the left version is newer, or null if either isn't a version. */
export function compareFirmwareVersions(left: unknown, right: unknown): number | null {
  const [ours, theirs] = [versionNumbers(left), versionNumbers(right)];
  if (!ours || !theirs) return null;
  return ours.map((number, part) => Math.sign(number - (theirs[part] ?? 0))).find(Boolean) ?? 0;
}

function versionNumbers(version: unknown): number[] | null {
  const found = /(\d+)\.(\d+)\.(\d+)/.exec(text(version));
  return found?.slice(1).map(Number) ?? null;
}

function text(value: unknown): string {
  return value === null || value === undefined ? "" : String(value);
}
