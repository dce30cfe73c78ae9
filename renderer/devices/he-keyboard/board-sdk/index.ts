export { HIDManager } from "./manager";
export { Color, Key } from "./values";
