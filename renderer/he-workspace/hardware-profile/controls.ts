/*
 * Connects the export button and two file pickers to the hardware profile's tasks. Both pickers
 * share one handler, and validating is the same import call with `true` as its second argument.
 */
import { type Binding, bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { HardwareProfileFile } from "./profile-file";

export function bindHardwareProfile(studio: Studio, profileFile: HardwareProfileFile): void {
  const { dom, page } = studio;

  const press = (control: HTMLButtonElement | HTMLInputElement, task: () => Promise<boolean>) => {
    // Feedback for a file input is shown on its label, so the input must be a direct child of that
    // label. The cast doesn't check this.
    const button =
      control instanceof HTMLInputElement ? (control.parentElement as HTMLLabelElement) : control;
    return page.core.runButtonFeedback(button, task, () => {
      control.disabled = false;
    });
  };

  const onFile = (picker: HTMLInputElement, task: (file: File) => Promise<boolean>): Binding => [
    picker,
    "change",
    async () => {
      // Without a chosen file, no task runs.
      const [file] = picker.files ?? [];
      if (file) await press(picker, () => task(file));
      // Lets the user choose the same file again.
      picker.value = "";
    },
  ];

  bindAll(studio, [
    [
      dom.hardwareExportProfileButton,
      "click",
      () => press(dom.hardwareExportProfileButton, profileFile.exportHardwareProfile),
    ],
    onFile(dom.hardwareImportProfileInput, (file) => profileFile.importHardwareProfile(file)),
    onFile(dom.hardwareValidateProfileInput, (file) => profileFile.importHardwareProfile(file, true)),
  ]);
}
