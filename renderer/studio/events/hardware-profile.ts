/*
 * Binds the export button and two file pickers for hardware profiles. Both pickers share one
 * handler and differ in the second argument of importHardwareProfile, which is true for
 * validation.
 */
import type { Studio } from "../core/page";
import { type Binding, bindAll } from "./bind";

export function bindHardwareProfile(studio: Studio): void {
  const { dom, page } = studio;

  /** Empty again afterwards, so that the same file can be chosen once more. */
  const onFile = (picker: HTMLInputElement, task: (file: File) => Promise<unknown>): Binding => [
    picker,
    "change",
    async () => {
      const [file] = picker.files ?? [];
      // Without a chosen file there is nothing to do, and the picker stays as it is.
      if (!file) return;
      picker.disabled = true;
      picker.parentElement?.classList.add("is-busy");
      try {
        // Has to be awaited, or the picker would be enabled again while the file is still in use.
        // If the task fails, the picker recovers and the error still goes on to the caller.
        await task(file);
      } finally {
        picker.value = "";
        picker.disabled = false;
        picker.parentElement?.classList.remove("is-busy");
      }
    },
  ];

  bindAll(studio, [
    [
      dom.hardwareExportProfileButton,
      "click",
      () =>
        page.runButtonFeedback(dom.hardwareExportProfileButton, page.exportHardwareProfile, () => {
          dom.hardwareExportProfileButton.disabled = false;
        }),
    ],
    onFile(dom.hardwareImportProfileInput, (file) => page.importHardwareProfile(file)),
    onFile(dom.hardwareValidateProfileInput, (file) => page.importHardwareProfile(file, true)),
  ]);
}
