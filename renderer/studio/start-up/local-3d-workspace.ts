/*
 * Checks the local test modes in a fixed order and opens the first workspace that applies, with
 * the model and skin from the page's address. A true result tells the caller that nothing is left
 * to start. The 3D test mode is the exception: it only prepares the page, then the remaining
 * checks still run.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { isKnownPeripheralModel, OV_CORDA_MODEL_KEY, PB318_MODEL_KEY, peripheralModel } from "../../registry";

/** Opens the workspace of a local test page. Returns true if that completes the start. */
export async function openLocal3dWorkspace(studio: Studio): Promise<boolean> {
  const { page } = studio;
  const query = new URL(location.href).searchParams;
  const model = query.get("model") ?? "";
  const skin = query.get("skin") ?? "";

  if (page.modes.hasLocalRilo3dTestUnlock()) {
    // The hooks are awaited before the page shows the studio, so a program that waits for
    // `is-studio-open` finds them in place, unless they failed to load.
    await offerTestHooks(studio);
    document.body.classList.add("is-studio-open");
    document.body.classList.remove("is-gate-visible");
    page.profiles?.syncProfileAuthPlacement();
    page.navigation.syncLayoutSelect();
    page.view.syncKeyboardView();
    page.core.log("3D test mode", "Local test mode.");
  }
  if (page.modes.hasLocalOvCordaTestUnlock()) {
    await page.workspaces.ensureControllerForModel(OV_CORDA_MODEL_KEY);
    // Publishes the value that `page.headset` has at this moment, after the controller was
    // requested. A later replacement wouldn't show up here.
    Object.assign(globalThis, { __ovCordaTest: page.headset });
    await page.workspaces.openOvCordaWorkspace(OV_CORDA_MODEL_KEY, skin || "black");
    page.core.log("OV Corda test mode", "Local read-only device workspace.");
    return true;
  }
  if (page.modes.hasLocalTormakMouseTestUnlock()) {
    // Accepts the model in address style: "ab-12" becomes "AB_12". A name that isn't a known
    // mouse, or none at all, falls back to `PB318_MODEL_KEY`.
    const wanted = model.toUpperCase().replaceAll("-", "_");
    const modelKey = isKnownPeripheralModel("mouse", wanted) ? wanted : PB318_MODEL_KEY;
    await page.workspaces.ensureControllerForModel(modelKey);
    Object.assign(globalThis, { __tormakMouseTest: page.mouse });
    await page.workspaces.openTormakMouseWorkspace(modelKey, skin);
    const name = peripheralModel(modelKey)?.displayName ?? "Mouse";
    page.core.log(`${name} test mode`, "Local read-only mouse workspace.");
    return true;
  }
  if (page.modes.rProPreviewEnabled()) {
    // An absent parameter was read as "", which is passed on as undefined here.
    await page.modes.openRProPreview(model || undefined, skin || undefined);
    return true;
  }
  return false;
}

/** Loads the test hooks, for programs that control the page. No other page loads them. Never throws. */
async function offerTestHooks(studio: Studio): Promise<void> {
  try {
    const [{ createTestHooks }, { wireTestHooks }] = await Promise.all([
      import("../../test-hooks"),
      import("../wiring/test-hooks"),
    ]);
    Object.assign(globalThis, { __ovheGamepadTest: createTestHooks(wireTestHooks(studio)) });
  } catch (error) {
    studio.page.core.log("Test hooks unavailable", errorMessage(error));
  }
}
