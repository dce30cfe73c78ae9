/*
 * Puts settings or a device report into the page's state, lets the page draw the panel, and reads
 * the result back from the DOM as plain values. State has to be set before the render call, and
 * the DOM read after it. The two hooks that take a device report then restore the state and draw
 * again, so the panel matches the real device once more. The SOCD hook leaves its rules in place
 * for the steps that follow.
 */
import type { SocdRule } from "../core/state/he-settings";
import type { HostPlatform } from "../devices/he-keyboard/game-lock";
import type { DeviceInfo } from "../devices/he-keyboard/sdk-types";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";

/**
 * Joins runs of white space, so line breaks in the markup don't matter: "Fn \n  layer" becomes "Fn
 * layer". A missing element gives "".
 */
const textOf = (element: Element | null) => element?.textContent?.replace(/\s+/g, " ").trim() ?? "";

/** Test hooks for the panels that show a keyboard's settings and capabilities. */
export function panelHooks(context: TestHooksContext) {
  const { state, dom } = context;

  /** Returns true if a click opens the drawer, and closes it again. */
  function opensAfterClick(drawer: HTMLDetailsElement | null): boolean {
    if (!drawer) return false;
    // Closed first, because a click on the summary toggles the drawer. Starting from open, a
    // working click would close it and look like a failure.
    drawer.open = false;
    drawer.querySelector("summary")?.click();
    // Has to be read before the drawer is closed again on the next line. It stays false if there
    // is no summary or a click handler cancels the toggle.
    const { open } = drawer;
    drawer.open = false;
    return open;
  }

  function advancedRemapDrawer({ id }: { id: string }) {
    const drawer = dom.advancedRemaps.querySelector<HTMLDetailsElement>(`[data-advanced-remap="${id}"]`);
    // Gives an empty list when the drawer is missing, so the report below has counts of 0 and
    // noteHidden true instead of throwing.
    const all = (selector: string) => [...(drawer?.querySelectorAll<HTMLElement>(selector) ?? [])];
    const [note] = all("[data-advanced-remap-note]");
    const blocks = all(".drawer-body > :not([data-advanced-remap-note])");
    // Leaves out controls inside an enhanced-select, so that the parts of such a widget don't add
    // to the counts.
    const controls = all(".drawer-body :is(select, input, button):not(.enhanced-select *)");
    // The fields are evaluated from top to bottom. The click comes last, so the counts describe
    // the drawer as it was drawn and not as a click may have left it.
    return {
      id,
      present: drawer !== null,
      unsupported: drawer?.classList.contains("is-unsupported") ?? false,
      note: textOf(note ?? null),
      noteHidden: note?.hidden ?? true,
      blockCount: blocks.length,
      hiddenBlocks: blocks.filter((block) => getComputedStyle(block).display === "none").length,
      controlCount: controls.length,
      disabledControls: controls.filter((control) => control.matches(":disabled")).length,
      opensAfterClick: opensAfterClick(drawer),
    };
  }

  return {
    seedSocdUi(rules: readonly SocdRule[] = [], power = false) {
      // Each rule is copied, so edits on the page don't reach the caller's objects. Anything that
      // isn't a list counts as no rules.
      state.socdList = Array.isArray(rules) ? rules.map((rule) => ({ ...rule })) : [];
      state.socdPower = Boolean(power);
      context.renderSocdSummary();
      const rows = [...dom.socdList.querySelectorAll<HTMLElement>(".socd-slot-item")];
      return {
        count: dom.socdSlotCount.textContent ?? "",
        rows: rows.map((row) => ({
          slot: Number(row.dataset.socdSlot),
          text: textOf(row),
          hasRead: row.querySelector("[data-socd-read]") !== null,
          hasDelete: row.querySelector("[data-socd-delete]") !== null,
        })),
        power: dom.socdPowerToggle.checked,
        newDisabled: dom.newSocdButton.disabled,
      };
    },

    /**
     * Shows the advanced keys panel. `fromLayout` is the model that was on screen when the report was read.
     */
    advancedRemapUi(info: DeviceInfo | null, { fromLayout = state.layoutName } = {}) {
      const restore = keepFields(state, "deviceInfo", "deviceInfoLayout");
      try {
        state.deviceInfo = info;
        state.deviceInfoLayout = info ? fromLayout : "";
        context.renderAdvancedRemapAvailability();
        return {
          device: context.deviceDisplayName(),
          drawers: context.ADVANCED_REMAPS.map(advancedRemapDrawer),
        };
      } finally {
        // Restoring comes first, since the render call after it draws from state. The returned
        // report was already built by then.
        restore();
        context.renderAdvancedRemapAvailability();
      }
    },

    /** Shows the Game Lock panel. `platform` replaces this computer's operating system. */
    gameLockUi(info: DeviceInfo | null, platform: HostPlatform | null = null) {
      const restore = keepFields(state, "deviceInfo", "gameLockPlatformOverride");
      const { gameLockShortcutGroup: shortcuts, gameLockDrawer: drawer } = dom;
      // The shortcut switches are judged together: shortcutDisabled is true when all four are
      // disabled, and one enabled switch makes it false.
      const rules = [dom.lockWinToggle, dom.lockAltTabToggle, dom.lockAltF4Toggle, dom.lockShiftTabToggle];
      try {
        state.deviceInfo = info;
        // Set before rendering, together with the device report, because the panel's texts and
        // locks are read right after the render call.
        state.gameLockPlatformOverride = platform;
        context.renderWinLockControls();
        return {
          activationCopy: textOf(dom.lockWinHint),
          summary: textOf(dom.gameLockSummary),
          platform: textOf(dom.gameLockPlatformBadge),
          systemKey: textOf(dom.lockWinLabel),
          systemHint: textOf(dom.lockWinHint),
          shortcutsHidden: shortcuts.hidden,
          rolloverHidden: dom.gameLockRolloverGroup.hidden,
          unsupportedHidden: dom.gameLockUnsupported.hidden,
          shortcutDisabled: rules.every(({ disabled }) => disabled),
          shortcutSupport: textOf(dom.gameLockShortcutSupport),
          comingSoonRows: shortcuts.querySelectorAll(".game-lock-shortcut-row.is-coming-soon").length,
          rolloverDisabled: dom.sixKeyToggle.disabled,
          platformLocked: drawer.classList.contains("is-platform-locked"),
          windowsOnlyHidden: dom.gameLockWindowsOnly.hidden,
          drawerOpensAfterClick: opensAfterClick(drawer),
        };
      } finally {
        restore();
        context.renderWinLockControls();
      }
    },
  };
}
