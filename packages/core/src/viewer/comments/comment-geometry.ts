// Where the comments of a unit lie: what the builder of markers and cards measures, and
// what connectors are drawn from. CSS pixels from the unit's top left corner.

export interface CommentRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface CommentThreadGeometry {
  readonly occurrenceKey: string;
  readonly active: boolean;
  readonly anchorRects: readonly CommentRect[];
  /** Only where connectors are wanted and the thread has a card. */
  readonly cardRect?: CommentRect | undefined;
}

export interface CommentGeometry {
  readonly threads: readonly CommentThreadGeometry[];
  /** The margin that clips the cards; only where connectors are wanted. */
  readonly cardClipBounds?: CommentRect | undefined;
  /** How far the margin was scrolled when this was measured. */
  readonly scrollTop: number;
}

export type MarginSide = "left" | "right";

/** Where an element lies inside another one, on the screen. */
export function relativeRect(element: Element, ancestor: Element): CommentRect {
  const { x, y, width, height } = element.getBoundingClientRect();
  const outer = ancestor.getBoundingClientRect();
  return { x: x - outer.x, y: y - outer.y, width, height };
}
