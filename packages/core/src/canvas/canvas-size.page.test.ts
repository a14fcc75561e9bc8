import { expect, test, vi } from "vitest";
import { copyCanvas } from "./canvas-copy.fixture.ts";
import { emptyCanvas, frameCanvas, paintCanvas } from "./canvas-size.ts";

const frame = frameCanvas({ x: 0, y: 0, width: 30, height: 20 }, 1);

test("a page that has left holds no picture, which would be seen before the next", () => {
  const canvas = document.createElement("canvas");
  emptyCanvas(canvas);
  paintCanvas(canvas, frame, (context) => context.fillRect(0, 0, 30, 20));
  const firstPixel = () => [...copyCanvas(canvas).getImageData(0, 0, 1, 1).data];
  expect(firstPixel()).toEqual([0, 0, 0, 255]);
  emptyCanvas(canvas);
  expect([canvas.width * canvas.height, firstPixel()]).toEqual([1, [0, 0, 0, 0]]);
});

test("a page fails where the browser has no surface left to paint on", () => {
  const canvas = document.createElement("canvas");
  emptyCanvas(canvas);
  const getContext = vi.spyOn(OffscreenCanvas.prototype, "getContext").mockReturnValue(null);
  expect(() => paintCanvas(canvas, frame, () => {})).toThrow("Could not get 2D context");
  getContext.mockRestore();
});
