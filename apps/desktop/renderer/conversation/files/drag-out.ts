import { DRAGS_FILE } from "@orvane/protocol/bridge";

/** For the element that stands for a file: it can be dragged to a folder, or into another program. */
export function dragOut(name: string, url = "") {
  if (!url || !window.orvane) return undefined;
  const { command } = window.orvane;
  return {
    draggable: true,
    [DRAGS_FILE]: url,
    // The drag begins some pixels later, and has to find the file there.
    onPointerDown: () => void command("system.offerAttachment", { url, name }),
  };
}
