/** Every peripheral type, device family and model that the studio knows. */
export * from "./registry/capabilities";
export * from "./registry/families";
export * from "./registry/lookups";
export * from "./registry/models";
export * from "./registry/usb-identities";
