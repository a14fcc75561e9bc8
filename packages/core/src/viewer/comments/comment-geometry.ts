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
