import { frozen } from "../frozen";

/**
 * All features that the dongle can be asked for, by name. Only those with a `parameterCount` are fully known, so only
 * they are ever written. `implementation` says where the effect runs.
 */
export const OV_CORDA_FEATURES = frozen({
  equalizer: { id: 0x01, label: "Equalizer", parameterCount: 11, implementation: "windows-apo" },
  surround: {
    id: 0x02,
    label: "Xear Surround Headphone",
    parameterCount: 3,
    implementation: "windows-apo-or-device",
  },
  audioBrilliant: { id: 0x03, label: "Xear Audio Brilliant", implementation: "windows-apo" },
  dynamicBass: { id: 0x04, label: "Xear Dynamic Bass", implementation: "windows-apo" },
  smartVolume: { id: 0x05, label: "Xear Smart Volume", implementation: "windows-apo" },
  voiceClarity: { id: 0x06, label: "Xear Voice Clarity", implementation: "windows-apo" },
  surroundMax: { id: 0x07, label: "Xear Surround Max", implementation: "windows-apo" },
  enc: { id: 0x08, label: "ENC", implementation: "windows-apo-or-device" },
  magicVoice: { id: 0x09, label: "Magic Voice", implementation: "windows-apo" },
  profileControl: { id: 0x0a, label: "Profile Control", implementation: "windows-app" },
  ledControl: { id: 0x0b, label: "LED Control", implementation: "device" },
  ledMode: { id: 0x0c, label: "LED Mode", implementation: "device" },
  noiseReduction: { id: 0x0d, label: "Noise Reduction", implementation: "windows-apo" },
  aiNoiseReduction: {
    id: 0x0e,
    label: "AI Noise Reduction",
    parameterCount: 2,
    implementation: "windows-apo-or-device",
  },
});

export interface HeadsetFeature {
  readonly id: number;
  readonly label: string;
  readonly parameterCount?: number;
  readonly implementation: string;
}

/**
 * The reports that the dongle declares, with lengths in bytes without the report id. Studio only uses `control`. The
 * meaning of the host command is unknown, and the last two transfer firmware: never send anything on them.
 */
export const OV_CORDA_REPORTS = frozen({
  control: {
    id: 0xed,
    inputBytes: 1,
    outputBytes: 1,
    featureBytes: 15,
    direction: "input-output-feature",
    status: "official-query-protocol-confirmed",
  },
  hostCommand: { id: 0xff, outputBytes: 15, direction: "output", status: "write-locked-unknown" },
  descriptorFeature: {
    id: 0xaa,
    payloadBytes: 63,
    direction: "feature",
    status: "descriptor-only-read-failed",
  },
  consumerControl: { id: 0x06, inputBytes: 2, direction: "input", status: "standard-hid" },
  telephony: {
    id: 0x07,
    inputBytes: 2,
    outputBytes: 2,
    direction: "input-output",
    status: "standard-hid-output-locked",
  },
  otaControl: { id: 0x55, payloadBytes: 63, direction: "input-output", status: "reserved-ota" },
  otaData: { id: 0x41, payloadBytes: 63, direction: "input-output", status: "reserved-ota" },
});

const FEATURES_BY_ID = new Map<number, HeadsetFeature>(
  Object.values(OV_CORDA_FEATURES).map((feature) => [feature.id, feature]),
);

export function ovCordaFeatureById(featureId: unknown): HeadsetFeature | null {
  return FEATURES_BY_ID.get(Number(featureId)) ?? null;
}
