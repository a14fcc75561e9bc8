// Units that are zoomed so far that all their pixels would fill the memory. Their canvas is
// coarse then, and once the reader rests, another one shows what is in sight of them, as
// sharp as the screen is.

import type { UnitArea } from "../canvas/canvas-size.ts";
import type { CanvasSlotHooks, SlotRender } from "./canvas-slot-renderer.ts";
import { releaseCanvas, type UnitSlot } from "./page-slot.ts";
import { sightOf } from "./sight.ts";

/** 64 MB: an A4 page at twice its size on a dense screen. */
const MOST_PIXELS = 16_000_000;
/** A canvas that is only seen while the reader scrolls has no more pixels than this. */
const COARSE_PIXELS = 4_000_000;
const REST_MS = 150;
/** The reader scrolls so far without seeing the coarse canvas, in heights of the window. */
const MARGIN = 0.25;

export interface CloseUpHooks
  extends Pick<CanvasSlotHooks<never>, "scale" | "width" | "height" | "reportError"> {
  paint(render: SlotRender, onRun: undefined): Promise<unknown>;
  dpr(): number;
  slots(): Iterable<UnitSlot>;
}

interface CloseUp {
  readonly canvas: HTMLCanvasElement;
  readonly area: UnitArea;
  readonly scale: number;
  readonly dpr: number;
  readonly content: unknown;
}

export class CloseUps {
  readonly #hooks: CloseUpHooks;
  readonly #shown = new Map<UnitSlot, CloseUp>();
  /** Those that are being painted. */
  readonly #next = new Map<UnitSlot, CloseUp>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(hooks: CloseUpHooks) {
    this.#hooks = hooks;
  }

  /** Device pixels to a CSS pixel on the canvas that shows the whole unit. */
  wholeDpr(unit: number): number {
    const dpr = this.#hooks.dpr();
    const pixels = this.#pixelsOf(unit);
    return pixels > MOST_PIXELS ? dpr * Math.sqrt(COARSE_PIXELS / pixels) : dpr;
  }

  /** Every call starts the wait anew. */
  schedule(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      for (const slot of this.#hooks.slots()) this.#renew(slot);
    }, REST_MS);
  }

  /** Follows the zoom until it rests. */
  stretch(slot: UnitSlot): void {
    const closeUp = this.#shown.get(slot);
    if (closeUp) this.#place(closeUp);
  }

  release(slot: UnitSlot): void {
    for (const closeUps of [this.#shown, this.#next]) {
      const closeUp = closeUps.get(slot);
      closeUps.delete(slot);
      closeUp?.canvas.remove();
      if (closeUp) releaseCanvas(closeUp.canvas);
    }
  }

  destroy(): void {
    clearTimeout(this.#timer);
    for (const slot of [...this.#shown.keys(), ...this.#next.keys()]) this.release(slot);
  }

  #pixelsOf(unit: number): number {
    const { width, height, dpr } = this.#hooks;
    return width(unit) * height(unit) * dpr() ** 2;
  }

  #renew(slot: UnitSlot): void {
    const { scale, dpr, reportError } = this.#hooks;
    // Until the whole unit is painted, it is too early.
    if (slot.shown === undefined || slot.renderedScale !== scale()) return;
    const isCoarse = this.#pixelsOf(slot.unit) > MOST_PIXELS;
    const inSight = isCoarse ? this.#areaInSight(slot, 0) : undefined;
    const latest = this.#next.get(slot) ?? this.#shown.get(slot);
    if (!inSight || (latest && latest.content !== slot.shown)) this.release(slot);
    if (!inSight) return;
    const isSharp = latest?.scale === scale() && latest.dpr === dpr();
    const isCurrent = isSharp && latest.content === slot.shown;
    if (isCurrent && contains(latest.area, inSight)) return;
    const area = this.#areaInSight(slot, MARGIN) ?? inSight;
    // What was let go meanwhile fails unheard.
    this.#paint(slot, area).catch((error) => this.#next.has(slot) && reportError(error));
  }

  async #paint(slot: UnitSlot, area: UnitArea): Promise<void> {
    const { scale, width, height, dpr, paint } = this.#hooks;
    const { unit, shown: content } = slot;
    const canvas = slot.wrapper.ownerDocument.createElement("canvas");
    canvas.style.cssText = "position:absolute;pointer-events:none";
    const closeUp: CloseUp = { canvas, area, scale: scale(), dpr: dpr(), content };
    const overtaken = this.#next.get(slot);
    if (overtaken) releaseCanvas(overtaken.canvas);
    this.#next.set(slot, closeUp);
    const size = { width: width(unit), height: height(unit), dpr: dpr() };
    await paint({ unit, content, canvas, ...size, area }, undefined);
    if (this.#next.get(slot) !== closeUp) return;
    this.#next.delete(slot);
    this.release(slot);
    this.#shown.set(slot, closeUp);
    this.#place(closeUp);
    slot.canvas.after(canvas);
  }

  #place({ canvas, area, scale }: CloseUp): void {
    const ratio = this.#hooks.scale() / scale;
    Object.assign(canvas.style, {
      left: `${area.x * ratio}px`,
      top: `${area.y * ratio}px`,
      width: `${area.width * ratio}px`,
      height: `${area.height * ratio}px`,
    });
  }

  /** The area has whole device pixels. A unit that is out of sight has none. */
  #areaInSight({ wrapper, unit }: UnitSlot, around: number): UnitArea | undefined {
    const { width, height, dpr } = this.#hooks;
    const host = sightOf(wrapper);
    const { left, top } = wrapper.getBoundingClientRect();
    const down = (length: number) => Math.floor(length * dpr()) / dpr();
    const up = (length: number) => Math.ceil(length * dpr()) / dpr();
    const x = Math.max(0, down(host.left - left));
    const y = Math.max(0, down(host.top - top - around * host.height));
    const right = Math.min(width(unit), up(host.left - left + host.width));
    const bottom = Math.min(height(unit), up(host.top - top + (1 + around) * host.height));
    return right > x && bottom > y ? { x, y, width: right - x, height: bottom - y } : undefined;
  }
}

function contains(outer: UnitArea, { x, y, width, height }: UnitArea): boolean {
  return (
    x >= outer.x &&
    y >= outer.y &&
    x + width <= outer.x + outer.width &&
    y + height <= outer.y + outer.height
  );
}
