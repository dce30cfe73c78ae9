import type { FirmwareSession } from "../../core/state/firmware";
import { setText } from "../../core/texts";
import {
  type FirmwareIdentity,
  type FirmwareTarget,
  firmwareUpdateIsActionable,
} from "../../devices/he-keyboard/firmware-manifest";
import { type CardView, firmwareCardView, savedUpdateCardView } from "./card-view";
import type { FirmwareContext } from "./context";

export interface FirmwarePanel {
  renderFirmwarePanel(): void;
  hideFirmwareAvailableNotice(options?: { immediate?: boolean }): void;
  /** Hides the notice until a newer version is available. */
  dismissFirmwareAvailableNotice(): void;
  openFirmwarePanelFromNotice(): void;
}

/** Duration of the notice's exit, in milliseconds. */
const NOTICE_LEAVES_MS = 240;

/** Creates the update's card, the mark on its section's button, and the notice. */
export function createFirmwarePanel({ state, dom, page, manifest, parts }: FirmwareContext): FirmwarePanel {
  const { firmwareAvailableNotice: notice, firmwareUpdateButton: updateButton } = dom;
  const hasRead = () => page.core.hasDevice() && Boolean(state.deviceData);

  function showCard({ status, description = "", button, enabled }: CardView, from: string, to: string): void {
    setText(dom.firmwareUpdateStatus, status);
    setText(dom.firmwareUpdateDescription, description);
    dom.firmwareUpdateDescription.hidden = !description;
    setText(dom.firmwareUpdateCurrent, from);
    setText(dom.firmwareUpdateTarget, to);
    setText(updateButton, button);
    updateButton.disabled = !enabled;
  }

  /** Offers the other model. The keyboard looks like this one, but its label may name the other. */
  function offerOtherBoard(): void {
    const canChange = hasRead() && !parts.firmwareSessionIsActive() && !parts.firmwareUpdateBusy();
    dom.firmwareBoardButton.hidden = !canChange || !parts.otherFirmwareBoard();
    setText(dom.firmwareBoardButton, `Not a ${page.identity.layoutDisplayName()}?`);
  }

  /** Shows the offered update. Without an identity, there is none. */
  function showOffer(identity: FirmwareIdentity | null): void {
    const isOffered =
      hasRead() &&
      identity !== null &&
      (firmwareUpdateIsActionable(identity) || page.modes.localFirmwareValidationIsEnabled(identity));
    const rail = page.rail.button("performance");
    rail?.classList.toggle("has-firmware-update", isOffered);
    if (rail) rail.ariaLabel = isOffered ? "Performance · firmware update available" : "Performance";

    const target = isOffered ? identity.target : null;
    showNotice(
      target && {
        key: `${target.id}@${target.version}`,
        title: `${target.displayName} firmware ${target.version} is available`,
        detail: "Update your keyboard for better performance and new features.",
        button: "Update now",
      },
    );
  }

  /** Shows an update whose dialog was closed, so that the user finds it on every page. */
  function showUnfinished({ createdAt, stage }: FirmwareSession, target: FirmwareTarget | null): void {
    // The controller mode has its own dialog.
    const isOpen = state.firmwareUpdate.phase !== "" || parts.firmwareUpdateBusy() || stage === "controller";
    showNotice(
      isOpen
        ? null
        : {
            key: `unfinished@${createdAt}`,
            title: `The firmware update for ${target?.displayName ?? "a keyboard"} isn't finished`,
            detail: "The keyboard's settings are saved. Finish the update to restore them.",
            button: "Resume firmware update",
          },
    );
  }

  /** Shows the notice for `key`. Hides it if the key is null or the user has dismissed it. */
  function showNotice(
    texts: { readonly key: string; title: string; detail: string; button: string } | null,
  ): void {
    const update = state.firmwareUpdate;
    update.noticeKey = texts?.key ?? "";
    if (!texts || texts.key === update.noticeDismissedKey) {
      hideFirmwareAvailableNotice();
      return;
    }
    clearTimeout(update.noticeHideTimer ?? undefined);
    setText(dom.firmwareAvailableNoticeTitle, texts.title);
    setText(dom.firmwareAvailableNoticeDetail, texts.detail);
    setText(dom.firmwareAvailableNoticeUpdateButton, texts.button);
    if (notice.classList.contains("is-visible")) return;
    notice.hidden = false;
    // Forces a layout, so that the notice slides in from its resting place.
    notice.getBoundingClientRect();
    notice.classList.add("is-visible");
  }

  function hideFirmwareAvailableNotice({ immediate = false } = {}): void {
    // The notice may already be on its way out.
    if (!immediate && !notice.classList.contains("is-visible")) return;
    notice.classList.remove("is-visible");
    const update = state.firmwareUpdate;
    clearTimeout(update.noticeHideTimer ?? undefined);
    const hide = () => {
      notice.hidden = true;
    };
    if (immediate) hide();
    else update.noticeHideTimer = setTimeout(hide, NOTICE_LEAVES_MS);
  }

  function dismissFirmwareAvailableNotice(): void {
    state.firmwareUpdate.noticeDismissedKey = state.firmwareUpdate.noticeKey;
    hideFirmwareAvailableNotice();
  }

  return {
    hideFirmwareAvailableNotice,
    dismissFirmwareAvailableNotice,

    renderFirmwarePanel() {
      offerOtherBoard();
      const installed = parts.installedFirmwareVersion();
      const { session } = state.firmwareUpdate;
      if (session) {
        showOffer(null);
        const target = manifest.firmwareTargetById(session.targetId);
        showUnfinished(session, target);
        const isOther = page.core.hasDevice() && !parts.firmwareSessionIsFor(state.manager?.hidDevice);
        const from = (!isOther && installed) || session.versionBefore || "Recovery";
        return showCard(savedUpdateCardView(session, target, isOther), from, target?.version ?? "Unknown");
      }
      const identity = parts.firmwareIdentityForConnectedDevice();
      showOffer(identity);
      const view = firmwareCardView(identity, {
        hasRead: hasRead(),
        verified: parts.firmwareIdentityMatchesConnectedTarget(identity),
        validation: page.modes.localFirmwareValidationIsEnabled(identity),
        busy: parts.firmwareUpdateBusy(),
      });
      showCard(view, installed || "Unknown", identity.target?.version ?? "Unknown");
    },

    openFirmwarePanelFromNotice() {
      dismissFirmwareAvailableNotice();
      page.navigation.setTab("performance");
      requestAnimationFrame(() => {
        updateButton.scrollIntoView({ block: "nearest", behavior: "smooth" });
        updateButton.focus({ preventScroll: true });
      });
    },
  };
}
