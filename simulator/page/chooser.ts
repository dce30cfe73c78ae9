/*
 * Lets the user pick one plugged unit and resolves with it, or with null if the chooser is closed
 * in another way. The rows are rebuilt whenever the bench reports a change, while the choice is
 * kept outside the list and so survives this. Every way of closing goes through one function,
 * which removes the dialog before it settles the promise.
 */
import type { Bench } from "../bench";
import type { Passes } from "../chooser";
import type { Unit } from "../unit";
import css from "./chooser.css?inline";
import { maker, ownDocument } from "./frame";

/**
 * Shows a device chooser like the browser's: at the top left, always up to date, and closed by a click next
 * to it.
 */
export function openChooser(bench: Bench, passes: Passes, closed: AbortSignal): Promise<Unit | null> {
  const dialog = document.createElement("dialog");
  dialog.className = "simulated-chooser";
  document.documentElement.append(dialog);
  const owner = ownDocument(dialog, "Device chooser", css);
  const make = maker(owner);
  const list = make("div", { className: "devices", role: "radiogroup", ariaLabel: "Devices" });
  const connect = make("button", { type: "submit", disabled: true }, "Connect");
  const cancel = make("button", { type: "button" }, "Cancel");
  const form = make(
    "form",
    {},
    make("h1", {}, `${location.host || "This page"} wants to connect to a HID device`),
    list,
    make("footer", {}, cancel, connect),
  );
  owner.body.append(form);

  let chosen: Unit | null = null;
  const choose = (unit: Unit | null) => {
    chosen = unit;
    connect.disabled = !unit;
  };
  const row = (unit: Unit) => {
    const input = make("input", {
      type: "radio",
      name: "device",
      checked: unit === chosen,
      onchange: () => choose(unit),
    });
    const productName = unit.devices.find(passes)?.productName || "Unknown device";
    // Unlike submit(), requestSubmit() fires the submit event, which the handler below needs to
    // return the choice.
    const label = make("label", { ondblclick: () => form.requestSubmit() }, input, productName);
    if (unit.name !== productName) label.append(make("small", {}, unit.name));
    return label;
  };
  const show = () => {
    const units = bench.plugged().filter((unit) => unit.devices.some(passes));
    // A chosen unit that has been unplugged has to be dropped, or Connect would still return it.
    if (chosen && !units.includes(chosen)) choose(null);
    list.replaceChildren(
      ...(units.length ? units.map(row) : [make("p", {}, "No compatible devices found.")]),
    );
  };
  show();

  return new Promise((resolve) => {
    // Can run a second time, for example if the signal aborts after Cancel. That has no effect, as
    // a promise settles only once.
    const end = (unit: Unit | null) => {
      bench.removeEventListener("change", show);
      document.removeEventListener("pointerdown", beside, true);
      dialog.remove();
      resolve(unit);
    };
    const beside = () => end(null);
    bench.addEventListener("change", show);
    // Listening in the capture phase catches the press even if a handler further down in the page
    // stops the event.
    document.addEventListener("pointerdown", beside, true);
    closed.addEventListener("abort", () => end(null), { once: true });
    cancel.onclick = () => end(null);
    form.onsubmit = (event) => {
      event.preventDefault();
      end(chosen);
    };
    // A dialog opened with show() isn't modal and doesn't close on Escape by itself.
    owner.onkeydown = ({ key }) => key === "Escape" && end(null);
    dialog.show();
    // Has to come after show(), because an element in a closed dialog can't take the focus.
    // Without devices there's no radio button, so Cancel gets it.
    (list.querySelector("input") ?? cancel).focus();
  });
}
