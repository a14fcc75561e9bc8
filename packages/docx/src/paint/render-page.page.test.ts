/*
 * Paints a small page into a bitmap and compares the colours of single pixels. The page has two
 * background commands: the drawing to be checked and, after it, a small green box in the corner.
 * Green at (2, 2) therefore shows that painting went on after the first drawing. Pictures come
 * from a fetcher that knows one path, and what goes wrong is gathered in a list for the tests to
 * count.
 */
import type { ImageFill } from "@orvane/core/drawingml/drawing-records";
import { expect, test } from "vitest";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import { loadShapes } from "../anchors/late-shapes.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PictureSources } from "./page-pictures.ts";
import { renderDocumentPage } from "./render-page.ts";

// Awaited at the top of the module, so that the code for shapes is there before a test paints.
await loadShapes();

/** Left half red, right half blue. */
async function twoColours(): Promise<Blob> {
  const canvas = new OffscreenCanvas(20, 10);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#f00";
  context.fillRect(0, 0, 10, 10);
  context.fillStyle = "#00f";
  context.fillRect(10, 0, 10, 10);
  return canvas.convertToBlob();
}

/**
 * The ellipse lies in a frame from 10 to 90 both ways, which leaves the corners of the frame
 * uncovered.
 */
function fillWith(picture: Partial<ImageFill>, rotationDeg = 0) {
  const fill: ImageFill = {
    fillType: "image",
    imagePath: "picture.png",
    mimeType: "image/png",
    ...picture,
  };
  const command: DrawingCommand = {
    kind: "drawingml-shape",
    plan: {
      fill,
      rect: { x: 10, y: 10, w: 80, h: 80 },
      transform: { rotationDeg, flipH: false, flipV: false },
      geometry: { kind: "preset", name: "ellipse", adjustments: [] },
    },
  };
  return command;
}

async function paint(command: DrawingCommand) {
  const box: DrawingCommand = {
    kind: "drawingml-shape",
    plan: {
      rect: { x: 0, y: 0, w: 5, h: 5 },
      transform: { rotationDeg: 0, flipH: false, flipV: false },
      geometry: { kind: "preset", name: "rect", adjustments: [] },
      fill: { fillType: "solid", color: "00FF00" },
    },
  };
  // 100 points are painted on 100 pixels at a ratio of 1, so points on the page and pixels in the
  // tests are the same numbers.
  const page: LaidOutPage = {
    pageIndex: 0,
    widthPt: 100,
    heightPt: 100,
    sectionOccurrenceId: "",
    pageNumber: { displayNumber: 1, format: "decimal" },
    roots: [],
    rules: [],
    background: { commands: [command, box] },
  };
  const failures: unknown[] = [];
  const pictures: PictureSources = {
    resources: new Map(),
    formulas: new Map(),
    fetchImage: (path) =>
      path === "picture.png" ? twoColours() : Promise.reject(new Error("There is no such part")),
    onFailure: (error) => failures.push(error),
  };
  const picture = await renderDocumentPage(page, { width: 100, height: 100, dpr: 1, pictures });
  const context = new OffscreenCanvas(100, 100).getContext("2d")!;
  context.drawImage(picture!, 0, 0);
  const colourAt = (x: number, y: number) => {
    const [r, g, b] = context.getImageData(x, y, 1, 1).data;
    return `${r} ${g} ${b}`;
  };
  return { colourAt, failures };
}

const [red, green, blue, white] = ["255 0 0", "0 255 0", "0 0 255", "255 255 255"];

test("a picture is cut to its shape, and turns with it", async () => {
  const { colourAt } = await paint(fillWith({}, 180));
  // (12, 12) is inside the frame but outside the ellipse. Half a turn brings the blue half to the
  // left.
  expect([colourAt(12, 12), colourAt(20, 50), colourAt(80, 50)]).toEqual([white, blue, red]);
});

test("a picture may stay upright in a turned shape", async () => {
  const { colourAt } = await paint(fillWith({ rotWithShape: false }, 180));
  expect([colourAt(20, 50), colourAt(80, 50)]).toEqual([red, blue]);
});

test("tiles are as large as their picture is at its resolution", async () => {
  // At 72 dots per inch the 20 pixels are 20 points wide. Tiles from the left edge at 10 are red
  // from 30 to 40 and blue from 40 to 50.
  const { colourAt } = await paint(fillWith({ tile: {}, dpi: 72 }));
  expect([35, 45, 55, 65].map((x) => colourAt(x, 50))).toEqual([red, blue, red, blue]);
});

test("a picture that is missing leaves a sign, and the rest of the page", async () => {
  const { colourAt, failures } = await paint(fillWith({ imagePath: "missing.png" }));
  // How the sign looks is left open; it must differ from bare paper.
  expect(colourAt(50, 50)).not.toBe(white);
  expect([colourAt(2, 2), failures.length]).toEqual([green, 1]);
});

test("so does a chart that its file lacks", async () => {
  const rect = { xPt: 10, yPt: 10, widthPt: 80, heightPt: 80 };
  const lost = { kind: "unavailable", resourceKind: "chart", rect } as const;
  const { colourAt, failures } = await paint(lost);
  expect(colourAt(30, 30)).not.toBe(white);
  expect([colourAt(2, 2), failures.length]).toEqual([green, 1]);
});
