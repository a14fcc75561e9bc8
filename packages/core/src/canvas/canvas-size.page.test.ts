import { expect, test, vi } from "vitest";
import { copyCanvas } from "./canvas-copy.fixture.ts";
import { emptyCanvas, frameCanvas, paintCanvas, paintPicture } from "./canvas-size.ts";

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

test("a picture has nothing of those that were painted before it, even if one failed", () => {
  const failing = () =>
    paintPicture(frame, (context) => {
      context.fillStyle = "#f00";
      context.fillRect(0, 0, 30, 20);
      context.clip();
      throw new Error("It can't be drawn");
    });
  expect(failing).toThrow("It can't be drawn");
  const half = paintPicture(frame, (context) => context.fillRect(0, 0, 15, 20));
  const context = new OffscreenCanvas(30, 20).getContext("2d")!;
  context.drawImage(half, 0, 0);
  const pixelAt = (x: number) => [...context.getImageData(x, 10, 1, 1).data];
  expect([pixelAt(5), pixelAt(25)]).toEqual([
    [0, 0, 0, 255],
    [0, 0, 0, 0],
  ]);
});
