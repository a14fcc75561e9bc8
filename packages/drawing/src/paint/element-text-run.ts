// A piece of painted text with the element that it belongs to, for the layers above a
// slide in which text is selected and found.

import { type Point, rotationAbout, transformPoint } from "@orvane/core/canvas/affine";
import { type Projection, projectPoint, unproject } from "@orvane/core/canvas/projection";
import type { Slide, SlideCell } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import type { PaintedTextRun } from "../text/text-body.ts";

export interface ElementTextRun extends PaintedTextRun {
  /** The identifier of the shape or table. */
  readonly shapeId?: string | undefined;
  readonly tableCell?: { readonly row: number; readonly column: number };
  readonly cellHorzOverflow?: SlideCell["horzOverflow"];
  /** Leads from the slide to where the camera of the shape shows what is written there. */
  readonly seen?: Projection | undefined;
}

export interface SlideTextRunReport extends ElementTextRun {
  /** The place among all that was painted. */
  readonly renderElementIndex: number;
  /**
   * The place among the slide's own elements. Those that stand in for equations that failed
   * have none.
   */
  readonly elementIndex?: number | undefined;
  readonly origin?: Slide["elementSources"][number]["origin"];
}

/**
 * Puts the box of a run, which turns about its own centre, where it lies once its
 * element has turned about `centre`. The text may have a turn of its own.
 */
export function turnTextBox(
  run: PaintedTextRun,
  centre: Point,
  degrees: number,
  ownTurn = 0,
): PaintedTextRun {
  const { shapeX, shapeY, shapeW, shapeH } = run;
  const own = { x: shapeX + shapeW / 2, y: shapeY + shapeH / 2 };
  const { x, y } = transformPoint(rotationAbout(centre, radians(degrees)), own);
  return { ...run, shapeX: x - shapeW / 2, shapeY: y - shapeH / 2, rotation: degrees + ownTurn };
}

/**
 * Leads from a point of the painted slide to the plane on which the run was written: boxes turn
 * about their centre, and are then seen by the camera of their shape.
 */
export function toTextPlane(run: ElementTextRun): (point: Point) => Point | undefined {
  const { shapeX, shapeY, shapeW, shapeH, rotation, textBodyRotation = 0, seen } = run;
  const centre = { x: shapeX + shapeW / 2, y: shapeY + shapeH / 2 };
  const back = rotationAbout(centre, radians(-(rotation + textBodyRotation)));
  const unseen = seen && unproject(seen);
  return (point) => {
    const upright = seen ? unseen && projectPoint(unseen, point) : point;
    return upright && transformPoint(back, upright);
  };
}
