/*
 * Passes callbacks that do nothing and, unless the caller gives a container, a fresh element that
 * isn't attached to the page.
 */
import { OV75RiloViewer } from "../keyboard-viewer";

/** Returns a viewer without event listeners, for tests. */
export function testViewer(container: HTMLElement = document.createElement("div")): OV75RiloViewer {
  const unused = () => {};
  return new OV75RiloViewer({
    container,
    isAdditiveSelection: () => false,
    onSelectionChange: unused,
    onSelectKey: unused,
    onClearSelection: unused,
    onUnavailable: unused,
  });
}
