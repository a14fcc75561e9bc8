import { DRAGS_FILE } from "@orvane/protocol/bridge";
import type { DragEvent } from "react";

/** For the element that stands for a file: it can be dragged to a folder, or into another program. */
export function dragOut(name: string, url = "") {
  if (!url || !window.orvane) return undefined;
  const { command } = window.orvane;
  const offer = (more: object) => void command("system.offerAttachment", { url, name, ...more });
  return {
    draggable: true,
    [DRAGS_FILE]: url,
    // The drag begins some pixels later, and has to find the file there. One that lies far away and
    // is large comes for the next drag.
    onPointerDown: () => offer({ isAhead: true }),
    onDragStart: ({ defaultPrevented }: DragEvent) => defaultPrevented && offer({}),
  };
}
