import {
  DT61_AL_LAYOUT,
  DT61_PL_LAYOUT,
  OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  OV_GAMEPAD_XBOX_PRODUCT_ID,
  OV75_CONFIG_PRODUCT_ID,
  OV75_PRODUCT_ID,
  OV75_RILO_LAYOUT,
} from "../../registry/usb-identities";

/**
 * Everything that Studio knows about the Hall-effect boards, except what the registry has for every model.
 * Menus, the shop section, the list for firmware recovery, identification, key addresses and firmware updates
 * are built from it.
 */

/** Positions of the keys that differ between boards, and between the firmware programs that run on them. */
export interface RightSideKeys {
  readonly shiftRight: number;
  readonly altRight: number;
  readonly menu: number;
  readonly controlRight: number;
  readonly fn: number;
}

export interface HeBoard {
  readonly modelKey: string;
  /** Names of the product in different places. Its main name is in the registry. */
  readonly names: {
    /** Name in the header of its workspace */
    readonly header: string;
    /** Name in firmware updates */
    readonly firmware: string;
    readonly shop: string;
    readonly shopSeries: string;
  };
  /** The board's USB name, in capitals and with a dash for each gap. */
  readonly usbName: RegExp;
  /** How messages write that name. */
  readonly writtenName: RegExp;
  /** Product id that identifies a device without a name as this board. */
  readonly namelessProductId?: number;
  /** The firmware program made for the board. A twin board's program may run on it too. */
  readonly program: {
    /** The program's name for itself */
    readonly name: string;
    /** Slots of the keys on the right side. If missing, they are the layout's indexes. */
    readonly slots?: RightSideKeys;
    /** Slots of lights without a key. */
    readonly ignoredSlots?: readonly number[];
    /** Slots of additional sensors under Space. They report its depth and have its color. */
    readonly spaceSlots?: readonly number[];
  };
  /** Layout indexes of the keys on the right side. */
  readonly rightSide?: RightSideKeys;
  /** Length of a travel step in millimeters, if it is known before the keyboard reports it. */
  readonly travelStepMm?: number;
  /** The image that Studio installs. */
  readonly firmware: {
    readonly id: string;
    readonly version: string;
    readonly bytes: number;
    /** Programs of other boards that it may replace. */
    readonly replaces?: readonly string[];
    readonly preUpdateBackup: "hardware-required" | "portable-profile";
    /** True if the image is right for this board whatever version it runs, even a newer one. */
    readonly isAssigned: boolean;
  };
}

/** Endings that may follow the model in keyboards' USB names. */
export const USB_NAME_ENDING = String.raw`(?:\s*ARGB|\s*-\s*Paired|\s*USB/config)?`;

/** Name of the plastic board's program. It is the same as the aluminum board's model key. */
export const DT61_FIRMWARE_MODEL = "DT61USQMHMHEARGB";
/** Name of the aluminum board's program. */
export const VO61_FIRMWARE_MODEL = "VO61USQMJDLHEARGB";

export const HE_BOARDS: readonly HeBoard[] = [
  {
    modelKey: OV75_RILO_LAYOUT,
    names: {
      header: "ORVANTA75 HE",
      firmware: "RI75 RO",
      shop: "Orvanta75 HE",
      shopSeries: "75% Hall Effect",
    },
    usbName: /VE75VIRADU|75HE|ORVANTA75|OV75/,
    writtenName: new RegExp(String.raw`OV75\s*HE${USB_NAME_ENDING}`, "gi"),
    namelessProductId: OV75_PRODUCT_ID,
    program: { name: "VE75VIRADU" },
    firmware: {
      id: "ov75he",
      version: "3.22.13",
      bytes: 163_456,
      preUpdateBackup: "portable-profile",
      isAssigned: false,
    },
  },
  {
    modelKey: DT61_AL_LAYOUT,
    names: {
      header: "VO61HE-AL",
      firmware: "RE61 ZU-RU",
      shop: "Orvanta61 HE-AL",
      shopSeries: "61% Hall Effect · HE-AL",
    },
    usbName: /61HE-?AL|61-HE-AL|61AL/,
    writtenName: /(?:VO61|DT61)\s*HE\s*-\s*AL/gi,
    program: {
      name: VO61_FIRMWARE_MODEL,
      slots: { shiftRight: 100, altRight: 119, menu: 120, controlRight: 121, fn: 122 },
      ignoredSlots: [102, 124],
      spaceSlots: [114, 115, 117, 118],
    },
    rightSide: { shiftRight: 102, altRight: 119, menu: 120, controlRight: 121, fn: 122 },
    firmware: {
      id: "vo61he-al",
      version: "3.22.03",
      bytes: 163_410,
      replaces: [DT61_FIRMWARE_MODEL],
      preUpdateBackup: "hardware-required",
      isAssigned: true,
    },
  },
  {
    modelKey: DT61_PL_LAYOUT,
    names: {
      header: "VO61HE-PL",
      firmware: "RI61 VO-ZE",
      shop: "Orvanta61 HE-PL",
      shopSeries: "61% Hall Effect · HE-PL",
    },
    usbName: /DT61USQMHMHEPLRGB|61HE-?PL|61-HE-PL|61PL/,
    writtenName: /(?:VO61|DT61)\s*HE\s*-\s*PL/gi,
    program: {
      name: DT61_FIRMWARE_MODEL,
      slots: { shiftRight: 102, altRight: 120, menu: 121, controlRight: 122, fn: 124 },
      ignoredSlots: [119],
    },
    rightSide: { shiftRight: 102, altRight: 120, menu: 121, controlRight: 122, fn: 124 },
    travelStepMm: 0.01,
    firmware: {
      id: "vo61he-pl",
      version: "3.22.04",
      bytes: 163_406,
      replaces: [VO61_FIRMWARE_MODEL],
      preUpdateBackup: "hardware-required",
      isAssigned: true,
    },
  },
];

export function heBoard(modelKey: string): HeBoard | undefined {
  return HE_BOARDS.find((board) => board.modelKey === modelKey);
}

/** Names of the programs whose slots differ from the layout's indexes for some keys. */
export const SHIFTING_PROGRAMS: readonly string[] = HE_BOARDS.flatMap(({ program }) =>
  program.slots ? [program.name] : [],
);

/** USB modes by product id. The id depends on the mode, not on the board. */
export const USB_MODES: ReadonlyMap<number, "disabled" | "xbox" | "classical"> = new Map([
  [OV75_CONFIG_PRODUCT_ID, "disabled"],
  [OV75_PRODUCT_ID, "disabled"],
  [OV_GAMEPAD_XBOX_PRODUCT_ID, "xbox"],
  [OV_GAMEPAD_CLASSIC_PRODUCT_ID, "classical"],
]);
