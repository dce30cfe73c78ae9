import type { MouseContext } from "../context";
import { control, showText } from "../elements";
import type { MouseWorkspaceState } from "../state";

interface Notice {
  /** Empty if there is nothing to say. */
  readonly text: string;
  readonly canConnect: boolean;
}

/** Returns the text of the strip below all panels: why there is no mouse, or why the last change failed. */
function noticeView(
  state: Pick<MouseWorkspaceState, "actionMessage" | "connecting" | "lastConnectionError" | "problem">,
  connected: boolean,
  { name, hint = "" }: { name: string; hint?: string | undefined },
): Notice {
  if (state.connecting) return { text: state.actionMessage, canConnect: false };
  if (connected) return { text: state.problem, canConnect: false };
  const text = state.lastConnectionError || `${name} isn't connected. ${hint}`.trim();
  return { text, canConnect: true };
}

/** Binds the strip's controls. Returns the function that draws it. */
export function createNotice({ state, ports, product, session }: MouseContext): () => void {
  const strip = control("tormakMouseNotice", HTMLElement);
  const button = control("tormakMouseConnectButton", HTMLButtonElement);

  button.addEventListener("click", () => void ports.connect());

  return () => {
    const { spec, connectionHint: hint } = product();
    const { text, canConnect } = noticeView(state, session().connected, { name: spec.displayName, hint });
    showText("tormakMouseNoticeText", text);
    strip.hidden = text === "";
    button.hidden = !canConnect;
  };
}
