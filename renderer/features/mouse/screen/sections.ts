import type { MouseSpec } from "../../../devices/mouse/mouse-spec";

/** The sections that the model has, in the order of the rail. */
export function mouseSections({ capabilities }: MouseSpec): string[] {
  const sections = ["overview", "buttons", "dpi", "polling"];
  if (capabilities.haptics) sections.push("haptics");
  if (capabilities.lighting !== false) sections.push("lighting");
  return sections;
}
