import type { Host } from "./host";

const PREVIEW_MODELS = new Set(["VO61RPRO", "OV87RPRO", "OV100RPRO"]);

export interface LaunchOptions {
  /** For development: shows a workspace without a keyboard, with separate user data. */
  readonly rProPreview: boolean;
  /** For automated runs: hides the window until it is requested. */
  readonly hidden: boolean;
  /** Options that the page reads from its address. */
  readonly pageQuery: Readonly<Record<string, string>>;
}

export function launchOptions({ argv, packaged }: Pick<Host, "argv" | "packaged">): LaunchOptions {
  const has = (flag: string) => argv.includes(flag);
  const rProPreview = !packaged && has("--ov-r-pro-preview");
  const model = argv.find((argument) => argument.startsWith("--preview-model="))?.split("=")[1] ?? "";
  return {
    rProPreview,
    hidden: has("--ov-automation-hidden"),
    pageQuery: {
      ...(rProPreview && { ov_r_pro_preview: "1" }),
      ...(rProPreview && PREVIEW_MODELS.has(model) && { model }),
      ...(rProPreview && has("--preview-white") && { skin: "white" }),
      ...(has("--ov-corda-test") && { ov_corda_test: "1" }),
      ...(has("--ov-automation-no-autoconnect") && { ov_automation_no_autoconnect: "1" }),
    },
  };
}
