// The page in which the shell has pictures of strangers drawn, one after the other: drawings, and
// copies of what is larger than its place. Nobody sees it, and it ends with one that keeps it busy
// for too long.

import { drawSvg } from "@orvane/core/image/draw-svg";
import { svgMimeType } from "@orvane/core/image/svg-picture";
import { COPY_WIDTH_HEADER } from "@orvane/protocol/bridge";
import { fetchFile } from "./fetch-file.ts";
import { smallerPicture } from "./smaller-copy.ts";

/**
 * Chromium makes a blob of a canvas when the page rests. One that nobody sees is told so after a
 * second, for each picture; an address is made at once.
 */
function addressOf(drawn: OffscreenCanvas, type: string): string {
  const canvas = document.createElement("canvas");
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(drawn.transferToImageBitmap());
  return canvas.toDataURL(type, 0.9);
}

async function bring(address: string, facts: string): Promise<void> {
  const body = await (await fetchFile(address)).arrayBuffer();
  await fetch(`/picture?${facts}`, { method: "POST", body });
}

async function draw(order: Response): Promise<void> {
  const mostWidth = Number(order.headers.get(COPY_WIDTH_HEADER));
  if (mostWidth > 0) {
    const { canvas, type } = await smallerPicture(await order.blob(), mostWidth);
    return bring(addressOf(canvas, type), `width=${canvas.width}&height=${canvas.height}`);
  }
  const { markup, ...target } = await order.json();
  const drawn = await drawSvg(new Blob([markup], { type: svgMimeType }), target);
  const { width, height } = drawn.natural;
  const facts = `width=${width}&height=${height}${drawn.fillsRoom ? "&fills" : ""}`;
  return bring(addressOf(drawn.canvas, "image/png"), facts);
}

async function drawNext(): Promise<void> {
  const order = await fetchFile("/drawing");
  await draw(order).catch(() => fetch("/picture", { method: "POST" }));
}

for (;;) await drawNext();
