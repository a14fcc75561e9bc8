// The boxes in which the layers over a slide place text: one for each shape, turned with
// it. All places are shares of the box around, so that they hold at every zoom.

import { translation } from "@orvane/core/canvas/affine";
import { chain, flat, type Projection } from "@orvane/core/canvas/projection";
import { getOrMake } from "@orvane/core/get-or-make";
import { placeElement } from "@orvane/core/viewer/layer-measures";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";

/** A box with the size that it had when the slide was painted. */
export interface ShapeBox {
  readonly element: HTMLElement;
  readonly width: number;
  readonly height: number;
}

/** Empty for a box that stands upright. */
function shapeBoxTransform(run: SlideTextRunReport): string {
  const degrees = run.rotation + (run.textBodyRotation ?? 0);
  const turn = degrees === 0 ? "" : `rotate(${degrees}deg)`;
  return run.seen ? `${seenTransform(run.seen, run)} ${turn}`.trimEnd() : turn;
}

/** Boxes are transformed about their centre. */
function seenTransform(
  seen: Projection,
  { shapeX, shapeY, shapeW, shapeH }: SlideTextRunReport,
): string {
  const [x, y] = [shapeX + shapeW / 2, shapeY + shapeH / 2];
  const { a, b, c, d, e, f, g, h, i } = chain(
    { ...translation(-x, -y), ...flat },
    chain(seen, { ...translation(x, y), ...flat }),
  );
  // Column by column; nothing is known of the depth.
  return `matrix3d(${[a, b, 0, g, c, d, 0, h, 0, 0, 1, 0, e, f, 0, i].join()})`;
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

  /** A box that is made for the run comes into `parent`. */
  boxOf(run: SlideTextRunReport, parent = () => this.#layer): ShapeBox {
    const transform = shapeBoxTransform(run);
    const key = shapeBoxKey(run, transform);
    return getOrMake(this.#boxes, key, () => {
      const { shapeX, shapeY, shapeW, shapeH, cellHorzOverflow } = run;
      const element = this.#layer.ownerDocument.createElement("div");
      const { style } = element;
      style.cssText = this.#css;
      if (cellHorzOverflow) style.overflow = "visible";
      if (cellHorzOverflow === "clip") style.overflowX = "clip";
      style.transform = transform;
      // Text may stand on a line, whose box has no height that it could have shares of.
      const [width, height] = [shapeW || 1, shapeH || 1];
      const place = { x: shapeX, y: shapeY, width, height };
      placeElement(element, place, this.#width, this.#height);
      parent().append(element);
      return { element, width, height };
    });
  }
}
