/** Every peripheral type, device family and model that Studio supports. */
export * from "./capabilities";
export * from "./families";
export * from "./lookups";
export * from "./mice";
export * from "./models";
export * from "./usb-identities";
