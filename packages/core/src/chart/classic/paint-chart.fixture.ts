import { vi } from "vitest";
import type { ChartModel } from "../chart-model.ts";
import { renderChart } from "./render-chart.ts";
import { testChart } from "./test-chart.fixture.ts";

const box = { x: 0, y: 0, w: 400, h: 300 };

/** A chart on 400 by 300 pixels, with the texts that it paints in place of the texts. */
export function paint(fields: Partial<ChartModel>, scale = 1, ...rest: unknown[]) {
  const context = new OffscreenCanvas(400, 300).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  /** A turned text has its x and y on a canvas that is turned and moved for it. */
  const texts: {
    text: string;
    color: unknown;
    x: number;
    y: number;
    canvasX: number;
    canvasY: number;
  }[] = [];
  vi.spyOn(context, "fillText").mockImplementation((text, x, y) => {
    const onCanvas = context.getTransform().transformPoint({ x, y });
    texts.push({ text, color: context.fillStyle, x, y, canvasX: onCanvas.x, canvasY: onCanvas.y });
  });
  const chart = testChart({ regionalFormat: "en-US", ...fields });
  renderChart(context, chart, box, scale, ...(rest as []));
  return {
    texts,
    words: texts.map(({ text }) => text),
    /** Red, green, blue and opacity, 0 to 255. */
    pixel: (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data],
  };
}
