// Stands in place of a sheet that cannot be displayed. Loaded when one is met.

import { type ErrorPlaceholderWire, resolvedFromWire } from "./placeholder-option.ts";
import { type Context2d, paintPlaceholder } from "./placeholder-painter.ts";
import { createErrorPlaceholderText, type ErrorTextTools } from "./placeholder-text.ts";

/**
 * The text writer is built once here and reused by every call of the returned painter, so `tools`
 * has to stay usable for as long as that painter does.
 */
export function sheetErrorOverlay(tools: ErrorTextTools) {
  const writer = createErrorPlaceholderText(tools);

  return function paintSheetError(
    context: Context2d,
    width: number,
    height: number,
    sheetName: string,
    message: string,
    wire?: ErrorPlaceholderWire,
  ): void {
    const text = resolvedFromWire(wire);
    // Sizes follow the shorter side and stop at a floor so that small sheets stay readable. At 400
    // by 300 the sign is 30, while the title would be 10.5 and is held at 13, and the detail would
    // be 6.6 and is held at 10.
    const side = Math.min(width, height);
    const detailSize = Math.max(10, 0.022 * side);
    // The detail column stops growing at 640, which it reaches at a width of 800.
    paintPlaceholder(context, writer, {
      width,
      height,
      sign: { size: Math.max(20, 0.1 * side), y: 0.32 * height },
      title: {
        text: writer.errorPlaceholderTitle(text, `Sheet "${sheetName}" could not be displayed`),
        size: Math.max(13, 0.035 * side),
        maxWidth: 0.9 * width,
        y: 0.46 * height,
      },
      detail: {
        text: writer.errorPlaceholderDetail(text, message),
        size: detailSize,
        maxWidth: Math.min(0.8 * width, 640),
        y: 0.52 * height,
        lineHeight: 1.4 * detailSize,
      },
    });
  };
}
