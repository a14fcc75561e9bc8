// A panel's edge that pointer and keys can move. While it moves only the style
// does; the width is kept when it is let go.

import { type KeyboardEvent, type PointerEvent, useRef, useState } from "react";
import { readStored, writeStored } from "../data/stored.ts";

const KEY_STEP = 16;

interface PanelResizeOptions {
  readonly storageKey: string;
  readonly initial: number;
  readonly min: number;
  readonly max: number;
  /** A kept width beyond this was never chosen here, and counts as none. */
  readonly widest?: number;
  /** Which of the panel's sides the edge is on. */
  readonly edge: "left" | "right";
  /** Wider than what is kept, until the user chooses a width. */
  readonly atLeast?: number;
  readonly onResize?: () => void;
}

export function usePanelResize({
  storageKey,
  initial,
  min,
  max,
  widest = Number.POSITIVE_INFINITY,
  edge,
  atLeast = 0,
  onResize,
}: PanelResizeOptions) {
  const [wanted, setWanted] = useState(() => {
    const stored = Number(readStored(storageKey) ?? Number.NaN);
    return stored >= min && stored <= widest ? stored : initial;
  });
  const [drag, setDrag] = useState<{ readonly x: number; readonly width: number }>();
  /** The last move may not be drawn yet when the pointer is let go. */
  const draggedTo = useRef(0);
  const clamp = (width: number) => Math.round(Math.max(min, Math.min(max, width)));
  const width = clamp(Math.max(wanted, atLeast));
  const keep = (next: number) => {
    onResize?.();
    setWanted(clamp(next));
    writeStored(storageKey, String(clamp(next)));
  };
  const outward = edge === "right" ? 1 : -1;
  const end = () => {
    if (drag) keep(draggedTo.current);
    setDrag(undefined);
  };
  return {
    width,
    isMoving: drag !== undefined,
    separatorProps: {
      role: "separator",
      tabIndex: 0,
      "aria-orientation": "vertical",
      "aria-valuemin": min,
      "aria-valuemax": max,
      "aria-valuenow": width,
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        setDrag({ x: event.clientX, width });
        draggedTo.current = width;
        setWanted(width);
        onResize?.();
      },
      onPointerMove(event: PointerEvent) {
        if (!drag) return;
        draggedTo.current = clamp(drag.width + (event.clientX - drag.x) * outward);
        setWanted(draggedTo.current);
      },
      onPointerUp: end,
      onPointerCancel: end,
      onLostPointerCapture: end,
      onDoubleClick: () => keep(initial),
      onKeyDown(event: KeyboardEvent) {
        const targets: Readonly<Record<string, number>> = {
          ArrowLeft: width - KEY_STEP * outward,
          ArrowRight: width + KEY_STEP * outward,
          Home: min,
          End: max,
        };
        const target = targets[event.key];
        if (target === undefined) return;
        event.preventDefault();
        keep(target);
      },
    },
  } as const;
}
