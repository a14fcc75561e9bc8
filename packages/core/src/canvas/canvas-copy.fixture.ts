/** What a canvas shows, whoever painted it: a context of a copy. */
export function copyCanvas(canvas: HTMLCanvasElement): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(canvas.width, canvas.height).getContext("2d")!;
  context.drawImage(canvas, 0, 0);
  return context;
}
