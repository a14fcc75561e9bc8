// The boxes in which the layers over a slide place text: one for each shape, turned with
// it. All places are shares of the box around, so that they hold at every zoom.

import { percentOf } from "@orvane/core/viewer/layer-measures";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";

/** With the size that it had when the slide was painted. */
export interface ShapeBox {
  readonly element: HTMLElement;
  readonly width: number;
  readonly height: number;
}

/** Empty for a box that stands upright. */
export function shapeBoxTransform({ rotation, textBodyRotation }: SlideTextRunReport): string {
  const degrees = rotation + (textBodyRotation ?? 0);
  return degrees === 0 ? "" : `rotate(${degrees}deg)`;
}

/** Runs with the same key share a box. */
export function shapeBoxKey(run: SlideTextRunReport, transform = shapeBoxTransform(run)): string {
  const { renderElementIndex, shapeX, shapeY, shapeW, shapeH, cellHorzOverflow } = run;
  return [renderElementIndex, shapeX, shapeY, shapeW, shapeH, cellHorzOverflow, transform].join();
}

export class ShapeBoxes {
  readonly #boxes = new Map<string, ShapeBox>();
  readonly #layer: HTMLElement;
  readonly #width: number;
  readonly #height: number;
  readonly #css: string;

  /** The layer's size is that of the painted slide; `css` is for every box. */
  constructor(layer: HTMLElement, width: number, height: number, css: string) {
    this.#layer = layer;
    this.#width = width;
    this.#height = height;
    this.#css = `position:absolute;${css}`;
  }

  boxOf(run: SlideTextRunReport): ShapeBox {
    const transform = shapeBoxTransform(run);
    const key = shapeBoxKey(run, transform);
    const known = this.#boxes.get(key);
    if (known) return known;

    const { shapeX, shapeY, shapeW, shapeH, cellHorzOverflow } = run;
    const element = this.#layer.ownerDocument.createElement("div");
    const { style } = element;
    style.cssText = this.#css;
    if (cellHorzOverflow) style.overflow = "visible";
    if (cellHorzOverflow === "clip") style.overflowX = "clip";
    style.transform = transform;
    placeIn(element, this.#width, this.#height, shapeX, shapeY, shapeW, shapeH);
    this.#layer.append(element);
    const box = { element, width: shapeW, height: shapeH };
    this.#boxes.set(key, box);
    return box;
  }
}

export function placeIn(
  { style }: HTMLElement,
  outerWidth: number,
  outerHeight: number,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  style.left = percentOf(x, outerWidth);
  style.top = percentOf(y, outerHeight);
  style.width = percentOf(width, outerWidth);
  style.height = percentOf(height, outerHeight);
}
