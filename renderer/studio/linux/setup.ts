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

/** The dialog that gives a Linux user access to the keyboards, once. */
export function createLinuxSetup({ dom, log, errorMessage }: LinuxSetupPorts) {
  let previousFocus: HTMLElement | null = null;
  let copiedTimer = 0;

  function syncLinuxSupport(): boolean {
    const linux = isLinuxPlatform(navigator);
    if (dom.linuxSetupButton) dom.linuxSetupButton.hidden = !linux;
    if (dom.linuxSetupCommand) dom.linuxSetupCommand.textContent = LINUX_HID_SETUP_COMMAND;
    const rule = dom.linuxSetupOverlay?.querySelector<HTMLAnchorElement>("a[download]");
    // A link to the file itself is no download in the desktop app, which never leaves its page.
    if (rule?.protocol === "file:") rule.href = URL.createObjectURL(new Blob([`${LINUX_HID_UDEV_RULE}\n`]));
    return linux;
  }

  function openLinuxSetup(): void {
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
      clearTimeout(copiedTimer);
      copiedTimer = window.setTimeout(() => {
        button.textContent = COPY_LABEL;
      }, COPIED_LABEL_MS);
    } catch (error) {
      // A pending "Copied" must not wipe out the advice below.
      clearTimeout(copiedTimer);
      button.textContent = "Select command above";
      log("Copy failed", errorMessage(error));
    }
  }

  return { syncLinuxSupport, openLinuxSetup, closeLinuxSetup, copyLinuxSetupCommand };
}
