import { isKeyboardFamily, isMechanicalFamily } from "../../registry";

/** Facts about a card's device while the library is drawn. */
export interface CardFacts {
  family: string;
  name: string;
  /** Announced, but not sold yet. */
  upcoming: boolean;
  /** Open right now. */
  current: boolean;
  /** Connecting without a click. */
  connecting: boolean;
  signedIn: boolean;
  /** True if the account has used the device. */
  inAccount: boolean;
  /** The connected keyboard, or null. */
  keyboard: {
    name: string;
    /** True if it is this card's model in any finish. */
    sameModel: boolean;
    /** True if it looks like this card's model on USB, so that Studio can't switch between them. */
    sameHardware: boolean;
    /** Why it can't be disconnected right now; "" if it can. */
    blocked: string;
  } | null;
  /** True if only keyboards that can be tried without hardware are offered. */
  previewMode: boolean;
}

export interface CardView {
  current: boolean;
  connecting: boolean;
  inAccount: boolean;
  unavailable: boolean;
  disabled: boolean;
  /** Why the card can't be opened right now, shown when the user clicks it. "" if it can, or never could. */
  refusal: string;
  title: string;
  /** Null keeps the text that the page was loaded with. */
  status: string | null;
}

/** Returns the text of a card and whether it can be clicked. */
export function cardView(facts: CardFacts): CardView {
  const { family, name, upcoming, current, connecting, signedIn, inAccount, keyboard } = facts;
  const isKeyboard = isKeyboardFamily(family);
  const isHeadset = family === "headset";
  const isMouse = family === "tormak-mouse";
  const isPeripheral = isHeadset || isMouse;
  const known = isKeyboard || isPeripheral;

  const otherFinish = Boolean(keyboard?.sameModel) && isMechanicalFamily(family) && !current;
  const otherKeyboard = isKeyboard && keyboard !== null && !current && !otherFinish;
  const canSwitch = otherKeyboard && !keyboard.sameModel && !keyboard.sameHardware;
  const blockedReason = canSwitch ? keyboard.blocked : "";
  const switchable = canSwitch && !blockedReason;
  const blocked = otherKeyboard && !switchable;
  const refusal = blocked
    ? blockedReason || "Disconnect the current keyboard before selecting another model"
    : "";
  const local = isKeyboard && !signedIn;

  const titles: [applies: boolean, title: string][] = [
    [current, `Open controls for the connected ${isHeadset ? "headset" : isMouse ? "mouse" : "keyboard"}`],
    [connecting, `Connecting ${name}`],
    [otherFinish, `Use the ${name} appearance`],
    [switchable, `Switch from ${keyboard?.name} to ${name}`],
    [blocked, refusal],
    [isHeadset, "Open OV Corda controls and connect its USB dongle"],
    [isMouse, `Open ${name} controls and connect its configuration interface`],
    [local, `Connect ${name} locally; sign in only for cloud sync`],
    [inAccount, "Connect this keyboard to open its controls"],
    [true, "Connect this keyboard while signed in to add it to your Studio"],
  ];
  const states: [applies: boolean, status: string][] = [
    [current, "Connected"],
    [connecting, "Connecting"],
    [inAccount, "Added"],
    [isPeripheral || local, "Available"],
    [true, "Not added"],
  ];
  const view: CardView = {
    current,
    connecting,
    inAccount: inAccount && !current,
    unavailable: !isPeripheral && !current && (!inAccount || blocked),
    disabled: upcoming || blocked || !(current || inAccount || known),
    refusal: upcoming ? "" : refusal,
    title: firstOf(titles),
    status: upcoming ? null : firstOf(states),
  };
  return facts.previewMode ? previewView(view, facts) : view;
}

function previewView(view: CardView, { family, name, upcoming }: CardFacts): CardView {
  const offered = family === "r-pro-keyboard" && !upcoming;
  return {
    ...view,
    disabled: !offered,
    refusal: "",
    title: offered ? `Preview ${name}` : "This capture workspace is for the R PRO series",
    status: offered ? "Local preview" : view.status,
  };
}

function firstOf(rules: [applies: boolean, text: string][]): string {
  return rules.find(([applies]) => applies)?.[1] ?? "";
}
