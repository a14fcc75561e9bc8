// The page in which the shell has the drawings of strangers drawn, one after the other. Nobody sees
// it, and it ends with a drawing that keeps it busy for too long.

import { type DrawnSvg, drawSvg } from "@orvane/core/image/draw-svg";
import { svgMimeType } from "@orvane/core/image/svg-picture";
import { fetchFile } from "./fetch-file.ts";

/**
 * Chromium makes a blob of a canvas when the page rests. One that nobody sees is told so after a
 * second, for each picture; an address is made at once.
 */
function pngOf(drawn: OffscreenCanvas): string {
  const canvas = document.createElement("canvas");
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(drawn.transferToImageBitmap());
  return canvas.toDataURL();
}

async function bring({ canvas, natural, fillsRoom }: DrawnSvg): Promise<void> {
  const { width, height } = natural;
  const body = await (await fetchFile(pngOf(canvas))).arrayBuffer();
  const facts = `width=${width}&height=${height}${fillsRoom ? "&fills" : ""}`;
  await fetch(`/picture?${facts}`, { method: "POST", body });
}

async function drawNext(): Promise<void> {
  const { markup, ...target } = await (await fetchFile("/drawing")).json();
  try {
    await bring(await drawSvg(new Blob([markup], { type: svgMimeType }), target));
  } catch {
    await fetch("/picture", { method: "POST" });
  }
}

for (;;) await drawNext();
