// Stands in place of a page or slide that cannot be shown. Loaded when one is met.

import { type ErrorPlaceholderWire, resolvedFromWire } from "./placeholder-option.ts";
import { type Context2d, paintPlaceholder } from "./placeholder-painter.ts";
import { createErrorPlaceholderText, type ErrorTextTools } from "./placeholder-text.ts";

/**
 * Despite its name this parses nothing: it binds one text writer and returns the painter. The
 * caller supplies the default title, since the failing unit may be of either kind.
 */
export function parseErrorPlaceholder(tools: ErrorTextTools) {
  const writer = createErrorPlaceholderText(tools);

  return function paintUnitError(
    context: Context2d,
    width: number,
    height: number,
    title: string,
    message: string,
    wire?: ErrorPlaceholderWire,
  ): void {
    const text = resolvedFromWire(wire);
    const side = Math.min(width, height);
    const inset = Math.max(12, 0.04 * side);
    // Four insets leave room for one outside the dashed frame and one inside it on both sides. At
    // 960 by 540 the inset is 21.6, the frame 916.8 wide and the text at most 873.6.
    const maxWidth = width - 4 * inset;
    const detailSize = Math.max(9, 0.028 * side);
    const layout = {
      width,
      height,
      sign: { size: Math.max(18, 0.14 * side), y: 0.34 * height },
      title: {
        text: writer.errorPlaceholderTitle(text, title),
        size: Math.max(11, 0.045 * side),
        maxWidth,
        y: 0.52 * height,
      },
      detail: {
        text: writer.errorPlaceholderDetail(text, message),
        size: detailSize,
        maxWidth,
        y: 0.6 * height,
        lineHeight: 1.35 * detailSize,
      },
    };
    paintPlaceholder(context, writer, layout, () => {
      // Dashes scale with the line so that the pattern keeps its look: a side of 540 gives a line
      // of 2.16, dashes of 12.96 and gaps of 10.8.
      const lineWidth = Math.max(1, 0.004 * side);
      context.strokeStyle = "#c8ccd2";
      context.lineWidth = lineWidth;
      context.setLineDash([6 * lineWidth, 5 * lineWidth]);
      context.strokeRect(inset, inset, width - 2 * inset, height - 2 * inset);
      // The dash pattern is state of the context and would otherwise carry over to whatever is
      // stroked next.
      context.setLineDash([]);
    });
  };
}
