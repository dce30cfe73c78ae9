/*
 * Fills, opens and closes the dialog with the Linux setup command, and copies that command to the
 * clipboard. syncLinuxSupport puts the command and the link to the rule into the page, so it has
 * to run before the dialog is of use. Opening and closing share the element that had the focus,
 * and copying keeps one timer for the button's label. Elements that the page lacks are skipped.
 */
import { isLinuxPlatform, LINUX_HID_SETUP_COMMAND, LINUX_HID_UDEV_RULE } from "./access-rule";

const COPIED_LABEL_MS = 1600;
const COPY_LABEL = "Copy setup command";

export interface LinuxSetupPorts {
  dom: {
    linuxSetupButton: HTMLElement | null;
    linuxSetupOverlay: HTMLElement | null;
    closeLinuxSetupButton: HTMLElement | null;
    linuxSetupCommand: HTMLElement | null;
    copyLinuxSetupButton: HTMLElement | null;
  };
  log(title: string, detail: string): void;
  errorMessage(error: unknown): string;
}

/** Creates the dialog that helps Linux users to get access to their keyboards. This is needed only once. */
export function createLinuxSetup({ dom, log, errorMessage }: LinuxSetupPorts) {
  let previousFocus: HTMLElement | null = null;
  let copiedTimer = 0;

  function syncLinuxSupport(): boolean {
    const linux = isLinuxPlatform(navigator);
    if (dom.linuxSetupButton) dom.linuxSetupButton.hidden = !linux;
    if (dom.linuxSetupCommand) dom.linuxSetupCommand.textContent = LINUX_HID_SETUP_COMMAND;
    // Once replaced, the link's protocol is "blob:", so a repeated call creates no second object
    // URL.
    const rule = dom.linuxSetupOverlay?.querySelector<HTMLAnchorElement>("a[download]");
    // The desktop app never leaves its page, so a link to the file itself wouldn't download it.
    if (rule?.protocol === "file:") rule.href = URL.createObjectURL(new Blob([`${LINUX_HID_UDEV_RULE}\n`]));
    return linux;
  }

  function openLinuxSetup(): void {
    // A missing overlay ends here too, because its hidden state is undefined. Opening twice would
    // store the dialog's own button as the element to return to.
    if (!dom.linuxSetupOverlay?.hidden) return;
    previousFocus = document.activeElement instanceof HTMLElement ? document.activeElement : null;
    dom.linuxSetupOverlay.hidden = false;
    requestAnimationFrame(() => dom.closeLinuxSetupButton?.focus({ preventScroll: true }));
  }

  function closeLinuxSetup({ restoreFocus = true } = {}): void {
    if (!dom.linuxSetupOverlay || dom.linuxSetupOverlay.hidden) return;
    dom.linuxSetupOverlay.hidden = true;
    if (restoreFocus) previousFocus?.focus({ preventScroll: true });
    previousFocus = null;
  }

  async function copyLinuxSetupCommand(): Promise<void> {
    const button = dom.copyLinuxSetupButton;
    if (!button) return;
    try {
      await navigator.clipboard.writeText(LINUX_HID_SETUP_COMMAND);
      button.textContent = "Copied";
      // Copying again within 1600 ms restarts the wait. Otherwise the first timer would bring the
      // old label back too early.
      clearTimeout(copiedTimer);
      copiedTimer = window.setTimeout(() => {
        button.textContent = COPY_LABEL;
      }, COPIED_LABEL_MS);
    } catch (error) {
      // The timer of an earlier "Copied" must not erase the advice below.
      clearTimeout(copiedTimer);
      button.textContent = "Select command above";
      log("Copy failed", errorMessage(error));
    }
  }

  return { syncLinuxSupport, openLinuxSetup, closeLinuxSetup, copyLinuxSetupCommand };
}
