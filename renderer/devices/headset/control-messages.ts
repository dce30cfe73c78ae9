import { type HeadsetFeature, OV_CORDA_REPORTS, ovCordaFeatureById } from "./features";

/*
 * The control report, in both directions: the number of bytes that follow, the feature, its parameters, then zeros.
 * Feature 0 is the list of the features that the dongle has.
 */

export const CONTROL_REPORT = OV_CORDA_REPORTS.control.id;
export const CONTROL_BYTES = OV_CORDA_REPORTS.control.featureBytes;

export interface CapabilityManifest {
  readonly kind: "capabilities";
  readonly declaredLength: number;
  readonly featureId: 0;
  /** The features that Studio knows, in the dongle's order. */
  readonly featureIds: readonly number[];
  readonly features: readonly HeadsetFeature[];
}

export interface FeatureReading {
  readonly kind: "feature";
  readonly declaredLength: number;
  readonly featureId: number;
  readonly feature: HeadsetFeature | null;
  readonly params: readonly number[];
}

export type ControlResponse = CapabilityManifest | FeatureReading;

/** Decodes a response from its bytes, or from an entry of the session's log. */
export function decodeOvCordaControlResponse(
  report: ArrayLike<number> | { readonly bytes: ArrayLike<number> },
): ControlResponse {
  const bytes = Array.from("bytes" in report ? report.bytes : report);
  const [declaredLength = 0, featureId = 0] = bytes;
  if (declaredLength < 1 || declaredLength >= CONTROL_BYTES) {
    throw new Error(`Invalid OV Corda 0xED response length ${declaredLength}.`);
  }
  const params = bytes.slice(2, declaredLength + 1);
  if (featureId !== 0) {
    const feature = ovCordaFeatureById(featureId);
    return Object.freeze({ kind: "feature", declaredLength, featureId, feature, params });
  }
  const features = params.map(ovCordaFeatureById).filter((feature) => feature !== null);
  const featureIds = features.map(({ id }) => id);
  return Object.freeze({ kind: "capabilities", declaredLength, featureId, featureIds, features });
}

export function featureWrite(featureId: number, params: readonly number[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(CONTROL_BYTES);
  bytes.set([params.length + 1, featureId, ...params]);
  return bytes;
}
