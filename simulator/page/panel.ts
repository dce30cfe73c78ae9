import type { Bench } from "../bench";
import type { Models, PlugOptions } from "../firmware";
import type { DeviceHandle } from "../handle";
import { adoptStyles, maker, ownDocument } from "./frame";
import pageCss from "./page.css?inline";
import css from "./panel.css?inline";

/** What can be plugged in, each with its other ways to connect. */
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

/** A bar above the studio, in the place of a title bar: plug devices in and out, and press their keys. */
export function showPanel(bench: Bench, models: Models): void {
  adoptStyles(document, pageCss);
  const owner = ownDocument(document.documentElement, "Simulated devices", css);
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
        return make("li", {}, device.name, unplug);
      }),
    );
    key.show(devices.filter(({ firmware }) => firmware.codes?.length));
  };
  owner.body.append(make("h1", {}, "Simulated devices"), plugged, plugIn, key.element);
  bench.addEventListener("change", show);
  show();
}

/** Holds one key of one device as deep as its slider says; let go, the slider springs back. */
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
  const element = make("div", { className: "press" }, "Press", codes, depth, shown);
  let devices: DeviceHandle[] = [];

  const press = () => {
    const [index, code = ""] = codes.value.split("/");
    const device = devices[Number(index)];
    const millimetres = Number(depth.value);
    shown.textContent = `${millimetres.toFixed(1)} mm`;
    if (millimetres > 0) device?.press(code, millimetres);
    else device?.release(code);
  };
  const release = () => {
    depth.value = "0";
    press();
  };
  depth.oninput = press;
  depth.onpointerup = release;
  depth.onblur = release;

  return {
    element,
    show(pressable: DeviceHandle[]) {
      devices = pressable;
      const { value } = codes;
      codes.replaceChildren(
        ...devices.map(({ name, firmware }, index) =>
          make(
            "optgroup",
            { label: name },
            ...(firmware.codes ?? []).map((code) => make("option", { value: `${index}/${code}` }, code)),
          ),
        ),
      );
      if (value) codes.value = value;
      if (codes.selectedIndex < 0) codes.selectedIndex = 0;
      element.hidden = devices.length === 0;
    },
  };
}
