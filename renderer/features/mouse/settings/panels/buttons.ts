/*
 * Connects the controls for the main buttons' triggers, click modes and debounce times with the
 * session. Each entry of `SETTINGS` joins the controls and their values with a check whether the
 * setting is offered and the call that writes it. `bindPanel` binds the list once; the function it
 * returns runs at each render, updates the trigger block and the debounce caption, and then fills
 * the controls. `write` takes the values by position, so its parameters must follow the order of
 * `controls`.
 */
import type { MouseSide } from "../../../../devices/mouse/mouse-session";
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { showText } from "../../elements";
import { bindSettings, type Setting, setting } from "../setting";

/**
 * Used for press and release when the model's spec gives no range of its own.
 */
const DEBOUNCE = { min: 0, max: 30 };

const SETTINGS: readonly Setting[] = [
  ...hallClick("left", MOUSE_IDS.leftHallClick),
  ...hallClick("right", MOUSE_IDS.rightHallClick),
  setting({
    label: "Left click mode",
    controls: [[MOUSE_IDS.leftOperation, ({ buttons }) => buttons.leftOperation]],
    feature: "button-operation",
    // Only an explicit false withdraws the setting. If the flag is missing, the control is still
    // offered.
    offered: ({ optional }) => optional.buttonOperations !== false,
    write: (session, [advanced]) => session.setButtonOperation("left", advanced),
  }),
  setting({
    label: "Right click mode",
    controls: [[MOUSE_IDS.rightOperation, ({ buttons }) => buttons.rightOperation]],
    feature: "button-operation",
    offered: ({ optional }) => optional.buttonOperations !== false,
    write: (session, [advanced]) => session.setButtonOperation("right", advanced),
  }),
  setting({
    label: "Press debounce",
    controls: [[MOUSE_IDS.debouncePress, ({ buttons }) => buttons.debouncePress]],
    feature: "debounce-press",
    offered: ({ optional }) => optional.debouncePress !== false,
    range: ({ debounce }) => debounce ?? DEBOUNCE,
    write: (session, [time]) => session.setDebounce("press", time),
    // Stores the time in the field that the control is filled from.
    keep: ({ buttons }, [time]) => Object.assign(buttons, { debouncePress: time }),
  }),
  setting({
    label: "Release debounce",
    controls: [[MOUSE_IDS.debounceRelease, ({ buttons }) => buttons.debounceRelease]],
    offered: ({ optional }) => optional.debounceRelease !== false,
    range: ({ releaseDebounce = DEBOUNCE }) => releaseDebounce,
    write: (session, [time]) => session.setDebounce("release", time),
    keep: ({ buttons }, [time]) => Object.assign(buttons, { debounceRelease: time }),
  }),
  setting({
    label: "Wheel debounce",
    controls: [[MOUSE_IDS.debounceWheel, ({ buttons }) => buttons.wheelDebounce]],
    feature: "debounce-wheel",
    offered: ({ optional }) => optional.wheelDebounce !== false,
    write: (session, [time]) => session.setDebounce("wheel", time),
  }),
];

type HallClickIds = typeof MOUSE_IDS.leftHallClick | typeof MOUSE_IDS.rightHallClick;

/**
 * Builds the three settings of one main button. The rapid trigger and the tactile feedback each
 * send both of their controls in one call: turning on the right rapid trigger sends `"right",
 * true, 1`, where 1 is the release distance held by the other control.
 */
function hallClick(side: MouseSide, ids: HallClickIds): Setting[] {
  return [
    setting({
      label: `${side} trigger point`,
      controls: [[ids.point, ({ buttons }) => buttons.trigger[side].point]],
      offered: ({ buttons }) => buttons.trigger[side].supported,
      write: (session, [point]) => session.setButtonTrigger(side, point),
    }),
    setting({
      label: `${side} rapid trigger`,
      controls: [
        [ids.rapid, ({ buttons }) => buttons.trigger[side].fastEnabled],
        [ids.release, ({ buttons }) => buttons.trigger[side].fastPower],
      ],
      write: (session, [enabled, distance]) => session.setButtonFastTrigger(side, enabled, distance),
    }),
    setting({
      label: `${side} tactile feedback`,
      controls: [
        [ids.sound, ({ buttons }) => buttons.trigger[side].sound],
        [ids.waveform, ({ buttons }) => buttons.trigger[side].tactilePower],
      ],
      write: (session, [sound, waveform]) => session.setButtonTactile(side, sound, waveform),
    }),
  ];
}

export function bindPanel(context: MouseContext): () => void {
  const { state, product } = context;
  const render = bindSettings(context, SETTINGS);

  return () => {
    // Read at each render, because the model can change after the panel was bound.
    const { capabilities, debounce } = product().spec;
    const { left, right } = state.settings.buttons.trigger;
    const hallClicks = document.getElementById(MOUSE_IDS.hallClicks);
    // One supported side is enough to show the block for both.
    if (hallClicks) hallClicks.hidden = !(capabilities.buttonTriggers && (left.supported || right.supported));
    // A model with its own debounce range gets the other caption.
    showText(MOUSE_IDS.debouncePressCaption, debounce ? "Click debounce" : "Press debounce");
    render();
  };
}
