// A warning sign, a title and a few lines of detail, centred on a plain ground.
// Sizes and places are CSS pixels; lines are placed by their middle.

import type { createErrorPlaceholderText } from "./placeholder-text.ts";

export type Context2d = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export interface PlaceholderLayout {
  readonly width: number;
  readonly height: number;
  readonly sign: { readonly size: number; readonly y: number };
  readonly title: TextPlace;
  readonly detail: TextPlace & { readonly lineHeight: number };
}

interface TextPlace {
  readonly text: string | null;
  readonly size: number;
  readonly maxWidth: number;
  /** The title's middle; for the detail, one line above its first line's middle. */
  readonly y: number;
}

const DETAIL_LINES = 4;

export function paintPlaceholder(
  context: Context2d,
  { errorPlaceholderCanvasLines }: ReturnType<typeof createErrorPlaceholderText>,
  { width, height, sign, title, detail }: PlaceholderLayout,
  paintFrame?: () => void,
): void {
  context.save();
  context.fillStyle = "#f7f7f8";
  context.fillRect(0, 0, width, height);
  paintFrame?.();

  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillStyle = "#b23b3b";
  context.font = `${sign.size}px sans-serif`;
  context.fillText("⚠", width / 2, sign.y);

  context.fillStyle = "#333333";
  context.font = `600 ${title.size}px sans-serif`;
  for (const line of errorPlaceholderCanvasLines(context, title.text ?? "", title.maxWidth, 1)) {
    context.fillText(line, width / 2, title.y);
  }

  if (detail.text !== null) {
    context.fillStyle = "#666666";
    context.font = `${detail.size}px sans-serif`;
    const lines = errorPlaceholderCanvasLines(context, detail.text, detail.maxWidth, DETAIL_LINES);
    for (const [index, line] of lines.entries()) {
      context.fillText(line, width / 2, detail.y + (index + 1) * detail.lineHeight);
    }
  }
  context.restore();
}
