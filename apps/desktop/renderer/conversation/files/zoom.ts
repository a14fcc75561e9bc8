// Zooming into a picture, and moving it about. Offsets count from its middle.

import { zoomStepOf } from "@orvane/protocol/zoom-keys";
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from "react";

export const MOST_ZOOM = 8;
/**
 * The scale that a double-click leads to from 1; from any larger one it leads back to 1.
 */
const DOUBLE_CLICK = 2.5;
export const ZOOM_STEP = 1.5;

interface Point {
  readonly x: number;
  readonly y: number;
}

const middle: Point = { x: 0, y: 0 };

export interface Zoom {
  readonly scale: number;
  readonly offset: Point;
}

interface Sizes {
  readonly image: Point;
  readonly container: Point;
}

/**
 * Keeps the picture's edges from coming further in than the container's. A picture 600 wide at
 * scale 2 in a room of 800 may move (1200 - 800) / 2 = 200 either way. Where it is no larger than
 * the room, the limit is 0 and it stays centred on that axis.
 */
function clampOffset({ x, y }: Point, scale: number, { image, container }: Sizes): Point {
  const clamp = (value: number, size: number, room: number) => {
    const most = Math.max(0, (size * scale - room) / 2);
    return Math.min(most, Math.max(-most, value));
  };
  return { x: clamp(x, image.x, container.x), y: clamp(y, image.y, container.y) };
}

/** What is under the point stays there. */
function zoomAt({ scale, offset }: Zoom, wanted: number, point: Point, sizes: Sizes): Zoom {
  // Callers may ask for any scale, even 0: it is brought into the range from 1 to MOST_ZOOM here.
  const next = Math.min(MOST_ZOOM, Math.max(1, wanted));
  if (next === 1) return { scale: 1, offset: middle };
  // Dividing by the old scale gives the point's place in the unscaled picture, and the new scale
  // puts it back under the pointer. With the point at 100, offset 0 and a step from 1 to 2, the
  // offset becomes 100 - 100 / 1 * 2 = -100.
  const moved = (at: number, from: number) => at - ((at - from) / scale) * next;
  const target = { x: moved(point.x, offset.x), y: moved(point.y, offset.y) };
  // At an edge the limit wins, and the point may then slip from under the pointer.
  return { scale: next, offset: clampOffset(target, next, sizes) };
}

export function useImageZoom(containerRef: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState<Zoom>({ scale: 1, offset: middle });
  const [drag, setDrag] = useState<{ readonly from: Point; readonly offset: Point }>();
  // The listeners below are added once and keep the closures of that render. They read the zoom
  // through this ref, or they would go on from an old scale.
  const latest = useRef(zoom);
  latest.current = zoom;

  // offsetWidth and offsetHeight leave transforms out, so these are the sizes at scale 1, as
  // clampOffset needs them. With no img in the container they are 0, and the offset stays in the
  // middle.
  const sizes = (): Sizes => {
    const container = containerRef.current;
    const image = container?.querySelector("img");
    return {
      image: { x: image?.offsetWidth ?? 0, y: image?.offsetHeight ?? 0 },
      container: { x: container?.clientWidth ?? 0, y: container?.clientHeight ?? 0 },
    };
  };
  // Counts from the container's middle, as offsets do, because the picture is centred there.
  const pointOf = (event: { readonly clientX: number; readonly clientY: number }): Point => {
    const { left, top, width, height } =
      containerRef.current?.getBoundingClientRect() ?? new DOMRect();
    return { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 };
  };
  const zoomTo = (scale: number, point = middle) =>
    setZoom(zoomAt(latest.current, scale, point, sizes()));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the listener reads the latest zoom itself
  useEffect(() => {
    const container = containerRef.current;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      // The exponent makes equal turns cancel out: a deltaY of -100 multiplies by about 1.16, and
      // 100 by about 0.86.
      zoomTo(latest.current.scale * Math.exp(-0.0015 * event.deltaY), pointOf(event));
    };
    // The picture's own part of the window, be it a panel or a dialog.
    const around = container?.closest("[tabindex]");
    const onKey = (event: KeyboardEvent) => {
      // The listener is on the window, so keys count only while the focus is within the nearest
      // ancestor that has a tabindex.
      const step = around?.contains(document.activeElement) ? zoomStepOf(event) : undefined;
      if (!step) return;
      event.preventDefault();
      // A reset asks for 0, which zoomAt raises to 1, and that also centres the picture.
      const factor = { in: ZOOM_STEP, out: 1 / ZOOM_STEP, reset: 0 }[step];
      zoomTo(latest.current.scale * factor);
    };
    const listening = new AbortController();
    const { signal } = listening;
    // preventDefault works only in a listener that isn't passive, and React adds its own wheel
    // listeners as passive ones.
    container?.addEventListener("wheel", onWheel, { signal, passive: false });
    addEventListener("keydown", onKey, { signal });
    return () => listening.abort();
  }, [containerRef]);

  const { scale, offset } = zoom;
  const cursor = drag ? "grabbing" : scale > 1 ? "grab" : "zoom-in";
  return {
    scale,
    zoomTo,
    containerProps: {
      style: { cursor },
      onDoubleClick: (event: PointerEvent | React.MouseEvent) =>
        zoomTo(scale > 1 ? 1 : DOUBLE_CLICK, pointOf(event)),
      onPointerDown: (event: PointerEvent<HTMLElement>) => {
        if (scale <= 1) return;
        // Moves keep coming to this element when the pointer leaves it, so a drag doesn't break
        // off at the edge.
        event.currentTarget.setPointerCapture(event.pointerId);
        setDrag({ from: { x: event.clientX, y: event.clientY }, offset });
      },
      onPointerMove: (event: PointerEvent) => {
        if (!drag) return;
        // Counted from where the drag began, not from the last move, so what the limit cuts off
        // doesn't add up.
        const moved = {
          x: drag.offset.x + event.clientX - drag.from.x,
          y: drag.offset.y + event.clientY - drag.from.y,
        };
        setZoom({ scale, offset: clampOffset(moved, scale, sizes()) });
      },
      onPointerUp: () => setDrag(undefined),
      onPointerCancel: () => setDrag(undefined),
    },
    imageStyle: {
      transform: `translate(${offset.x}px, ${offset.y}px) scale(${scale})`,
      transition: drag ? "none" : "transform 120ms ease-out",
    },
  };
}
