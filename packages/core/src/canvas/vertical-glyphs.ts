// For some characters, such as small kana, fonts have a second glyph that stands elsewhere
// in its cell where text runs down the page. A canvas draws it if the style of its element
// asks for it, which counts only while the element is in a document.

import type { Context2d } from "./context-2d.ts";

/** Text is drawn with the glyphs that it has anyway where there is no such element. */
export function withVerticalGlyphs(context: Context2d, draw: () => void): void {
  const { canvas, font } = context;
  if (!("style" in canvas) || (canvas.parentNode && !canvas.isConnected)) {
    draw();
    return;
  }
  const { ownerDocument, style } = canvas;
  const host = canvas.isConnected ? undefined : ownerDocument.createElement("div");
  if (host) {
    host.style.cssText = "position:fixed;visibility:hidden;contain:strict";
    host.append(canvas);
    ownerDocument.body.append(host);
  }
  const ask = (settings: string) => {
    style.fontFeatureSettings = settings;
    // The same font again would be passed over.
    context.font = "1px serif";
    context.font = font;
  };
  ask('"vert"');
  try {
    draw();
  } finally {
    ask("");
    if (host) canvas.remove();
    host?.remove();
  }
}
