/*
 * Builds a bar in its own frame from which the user plugs in simulated devices, presses their keys
 * and unplugs them. The bench owns the devices: the controls call it or a device handle, and its
 * change event then redraws the list and the key menu from bench.devices(). The key presser keeps
 * its own list of the keys it holds down, and a redraw clears that list of devices that are gone.
 */
import type { Bench } from "../bench";
import type { Models, PlugOptions } from "../firmware";
import type { DeviceHandle } from "../handle";
import { adoptStyles, maker, ownDocument } from "./frame";
import { keyName } from "./key-names";
import pageCss from "./page.css?inline";
import css from "./panel.css?inline";

/** Returns the devices that can be plugged in, each with its other ways to connect. */
function offers(models: Models): { name: string; modelKey: string; options: PlugOptions }[] {
  return Object.entries(models).flatMap(([modelKey, { name, variants = {} }]) => [
    { name, modelKey, options: {} },
    ...Object.entries(variants).map(([variant, options]) => ({
      name: `${name} · ${variant}`,
      modelKey,
      options,
    })),
  ]);
}

const PANEL_DELAY_MS = 100;

/**
 * Shows a bar above Studio, in place of a title bar, to plug in devices, unplug them and press their keys. Returns
 * a function that shows a message in it, until the user clicks it or the next one arrives.
 */
export function showPanel(bench: Bench, models: Models): (message: string) => void {
  adoptStyles(document, pageCss);
  const owner = ownDocument(document.documentElement, "Simulated devices", css);
  // The class goes on the frame element, which stands in Studio's page, so pageCss can style it;
  // the other style sheet applies only inside the frame.
  owner.defaultView?.frameElement?.classList.add("simulated-panel");
  const make = maker(owner);
  const plugged = make("ul", { ariaLabel: "Plugged in" });
  const offered = offers(models);
  const plugIn = make(
    "select",
    { ariaLabel: "Plug in a device" },
    make("option", { value: "" }, "Plug in…"),
    ...offered.map(({ name }, index) => make("option", { value: String(index) }, name)),
  );
  plugIn.onchange = () => {
    const offer = offered[Number(plugIn.value)];
    // Going back to the empty option lets the user plug in the same device twice in a row, because
    // a select reports only a changed choice.
    plugIn.value = "";
    if (offer) bench.plug(offer.modelKey, offer.options);
  };
  const key = keyPresser(make);
  const show = () => {
    const devices = bench.devices();
    plugged.replaceChildren(
      ...devices.map((device) => {
        const ariaLabel = `Unplug ${device.name}`;
        const unplug = make("button", { ariaLabel, title: ariaLabel, onclick: () => device.unplug() }, "×");
        return make("li", {}, make("span", { title: device.name }, device.name), unplug);
      }),
    );
    key.show(devices.filter(({ firmware }) => firmware.codes?.length));
  };
  const notice = make("button", { className: "notice", title: "Dismiss", hidden: true });
  notice.onclick = () => {
    notice.hidden = true;
  };
  owner.body.append(make("h1", {}, "Simulated devices"), plugged, plugIn, notice, key.element);
  // Wait, because Studio is connecting the device and uses the same thread as the panel.
  let due = 0;
  bench.addEventListener("change", () => {
    // Restarting the timer turns a burst of changes into one redraw, 100 ms after the last.
    clearTimeout(due);
    due = window.setTimeout(show, PANEL_DELAY_MS);
  });
  // Devices plugged in before the listener was added don't trigger it, so draw once now.
  show();
  return (message) => {
    notice.textContent = message;
    notice.hidden = false;
  };
}

/**
 * Creates controls that hold a key as deep as the slider shows. When released, the slider springs back,
 * unless keys are set to stay down.
 */
function keyPresser(make: ReturnType<typeof maker>) {
  const codes = make("select", { ariaLabel: "Key to press" });
  const depth = make("input", {
    type: "range",
    min: "0",
    max: "4",
    step: "0.1",
    value: "0",
    ariaLabel: "Depth",
  });
  const shown = make("output");
  const stays = make("input", { type: "checkbox" });
  const element = make(
    "div",
    { className: "press" },
    "Press",
    codes,
    depth,
    shown,
    make("label", {}, stays, "Hold"),
  );
  let devices: DeviceHandle[] = [];
  let held: { device: DeviceHandle; code: string; millimeters: number }[] = [];

  // An option's value is the device's index and the code: "0/dial" gives devices[0] and "dial". An
  // empty menu gives no device.
  const chosen = () => {
    const [index, code = ""] = codes.value.split("/");
    return { device: devices[Number(index)], code };
  };
  const show = (millimeters: number) => {
    depth.value = String(millimeters);
    shown.textContent = `${millimeters.toFixed(1)} mm`;
  };
  const press = () => {
    const { device, code } = chosen();
    const millimeters = Number(depth.value);
    show(millimeters);
    if (!device) return;
    // Removes the key's earlier entry first, so a key is in the list at most once, with its latest
    // depth.
    held = held.filter((key) => key.device !== device || key.code !== code);
    if (millimeters > 0) {
      held.push({ device, code, millimeters });
      device.press(code, millimeters);
    } else device.release(code);
  };
  const letGo = () => {
    if (stays.checked) return;
    // Emptying the list before releasing means that a blur after the pointerup finds nothing to
    // release again.
    for (const { device, code } of held.splice(0)) device.release(code);
    show(0);
  };
  depth.oninput = press;
  depth.onpointerup = letGo;
  depth.onblur = letGo;
  // Clearing the box releases the held keys; ticking it releases none, since letGo then returns at
  // once.
  stays.onchange = letGo;
  codes.onchange = () => {
    const { device, code } = chosen();
    show(held.find((key) => key.device === device && key.code === code)?.millimeters ?? 0);
  };

  return {
    element,
    show(pressable: DeviceHandle[]) {
      devices = pressable;
      held = held.filter(({ device }) => devices.includes(device));
      // Replacing the options loses the choice, so it is put back by value. If that option is
      // gone, selectedIndex is -1 and the first key is chosen.
      const { value } = codes;
      codes.replaceChildren(
        ...devices.map(({ name, firmware }, index) =>
          make(
            "optgroup",
            { label: name },
            ...(firmware.codes ?? []).map((code) =>
              make("option", { value: `${index}/${code}` }, keyName(code)),
            ),
          ),
        ),
      );
      if (value) codes.value = value;
      if (codes.selectedIndex < 0) codes.selectedIndex = 0;
      element.hidden = devices.length === 0;
    },
  };
}
