/*
 * Fills and binds the polling panel, which has the rate buttons and the extra settings for sleep,
 * performance and distance. The extras are records whose controls bindSettings listens to, while
 * the rate buttons get their own click handlers that write through parts.mutate. bindPanel
 * attaches the handlers once and returns the render function, which reads the current settings and
 * the model's spec again on each call.
 */
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { bindSettings, type Setting, setting, unsupported } from "../setting";

const DEEP_SLEEP = { min: 1, max: 60 };
/**
 * Shown in place of a stored 0, which lies below the default range's minimum of 1.
 */
const DEEP_SLEEP_MINUTES = 10;

const SETTINGS: readonly Setting[] = [
  setting({
    label: "Sleep timer",
    controls: [[MOUSE_IDS.sleepTime, ({ power }) => power.sleepTime]],
    feature: "sleep-time",
    offered: ({ optional }) => optional.sleepTime !== false,
    range: ({ sleep }) =>
      sleep
        ? { min: sleep.minHalfMinutes, max: sleep.maxHalfMinutes, format: "halfMinutes" }
        : { min: 0, max: 255, format: "sleep" },
    write: (session, [time]) => session.setSleepTime(time),
    keep: ({ power }, [time]) => Object.assign(power, { sleepTime: time }),
  }),
  setting({
    label: "Deep sleep",
    controls: [[MOUSE_IDS.deepSleep, ({ power }) => power.deepSleep || DEEP_SLEEP_MINUTES]],
    feature: "deep-sleep",
    // Opt-in, unlike the sleep timer: a spec that says nothing about deep sleep doesn't offer it.
    offered: ({ optional }) => optional.deepSleep === true,
    range: ({ deepSleep = DEEP_SLEEP }) => deepSleep,
    write: (session, [minutes]) => (session.setDeepSleep ?? unsupported).call(session, minutes),
    keep: ({ power }, [minutes]) => Object.assign(power, { deepSleep: minutes }),
  }),
  setting({
    label: "Performance duration",
    controls: [[MOUSE_IDS.performanceTime, ({ sensor }) => sensor.performanceTime]],
    feature: "performance",
    offered: ({ optional }) => optional.performance !== false,
    write: (session, [time]) => session.setSensorSetting("performanceTime", time),
  }),
  setting({
    label: "Maximum performance",
    controls: [[MOUSE_IDS.performanceState, ({ sensor }) => sensor.performanceState]],
    write: (session, [on]) => session.setSensorSetting("performanceState", Number(on)),
  }),
  setting({
    label: "Long-distance mode",
    controls: [[MOUSE_IDS.longDistance, ({ power }) => power.longDistance]],
    offered: ({ power }) => power.longDistanceSupported,
    write: (session, [on]) => session.setLongDistance(on),
  }),
];

export function bindPanel(context: MouseContext): () => void {
  const { state, product, session, parts } = context;
  const renderExtras = bindSettings(context, SETTINGS);
  const extras = document.getElementById(MOUSE_IDS.pollingExtras);
  const buttons = [
    ...document.querySelectorAll<HTMLButtonElement>(`#${MOUSE_IDS.pollRates} [data-mouse-poll-rate]`),
  ];
  const rateOf = (button: HTMLButtonElement) => Number(button.dataset.mousePollRate);

  function renderRates(): void {
    const { identity, reportRate } = state.settings;
    const { pollingRates } = product().spec;
    for (const button of buttons) {
      const rate = rateOf(button);
      // Without a pollingRates list, the second test is undefined === false, so the maximum alone
      // decides. With a maximum of 1000, the 2000 button is hidden either way.
      button.hidden = rate > identity.maxReportRate || pollingRates?.includes(rate) === false;
      button.classList.toggle("is-active", rate === reportRate);
      button.ariaPressed = String(rate === reportRate);
      button.disabled = !session().connected;
    }
  }

  for (const button of buttons) {
    button.addEventListener("click", () => {
      const reportRate = rateOf(button);
      const shows = (settings: typeof state.settings) => ({ ...settings, reportRate });
      void parts.mutate("Polling rate", () => session().setPollRate(reportRate), { shows });
      renderRates();
    });
  }

  return () => {
    renderRates();
    renderExtras();
    // Has to follow renderExtras, since it reads the hidden flags of the children. A group without
    // children is hidden too, as every returns true for an empty list.
    if (extras) extras.hidden = [...extras.children].every((item) => (item as HTMLElement).hidden);
  };
}
