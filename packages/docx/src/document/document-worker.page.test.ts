/*
 * Compares layout on the page with layout in a worker, and checks what becomes of workers when
 * documents close or crash. Real browser workers are used throughout. The later tests hand in a
 * worker source that claims each file, which lets them count starts and see workers come back. The
 * crashing cases run against a fixture worker instead of the real one.
 */
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { documentFile, paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { afterEach, describe, expect, test, vi } from "vitest";
import { DocxDocument } from "./docx-document.ts";
import { patient } from "./on-page.fixture.ts";
import { pictureInText } from "./pictures.fixture.ts";

const area = { x: 0, y: 0, width: 96, height: 96 };
const request = { width: 96, height: 96, dpr: 1, area };

/**
 * Four bytes for each pixel, in the order red, green, blue, alpha.
 */
function pixelsOf(picture: ImageBitmap): Uint8ClampedArray {
  const { width, height } = picture;
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height).data;
}

test("a page looks the same, and has the same text, whoever lays it out", patient, async () => {
  const families = ["Calibri", "Cambria", "DejaVu Serif", "Liberation Mono", "Noto Sans CJK JP"];
  const lines = families.map((family) =>
    paragraph(
      run(`Own height 国 ${family}`, `<w:rFonts w:ascii="${family}" w:eastAsia="${family}"/>`),
    ),
  );
  const formula =
    "<m:oMath><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num><m:den><m:r><m:t>b</m:t></m:r></m:den></m:f></m:oMath>";
  // 6000 twentieths of a point are 300 pt, or 400 CSS pixels, which is the size asked for below.
  // So the page is painted at its natural scale, doubled by the dpr.
  const size = `<w:sectPr><w:pgSz w:w="6000" w:h="6000"/><w:pgMar w:top="200" w:left="200" w:right="200" w:bottom="0"/></w:sectPr>`;
  const vector = `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><circle cx="4" cy="4" r="4" fill="#080"/></svg>`;
  const file = documentFile(`${lines.join("")}${paragraph(formula + pictureInText(1))}${size}`, {
    links: ["image image image.svg"],
    files: { "word/image.svg": vector },
  });
  const shown = await Promise.all(
    (["main", "worker"] as const).map(async (mode) => {
      // Both modes run at once, so each takes its own copy of the bytes.
      const options = { ...patient, mode, math: mathRenderer };
      const opened = await DocxDocument.load(file.slice().buffer, options);
      // Makes sure the mode asked for was used; two documents opened the same way would prove
      // nothing.
      expect(opened.getResourceMetrics()?.mode).toBe(mode);
      const page = {
        width: 400,
        height: 400,
        dpr: 2,
        area: { x: 0, y: 0, width: 400, height: 400 },
      };
      const painted = await opened.showPage(0, page, () => true);
      opened.destroy();
      return painted!;
    }),
  );
  const [here, beside] = shown.map(({ picture, record }) => ({
    ...record,
    ink: pixelsOf(picture),
  }));
  expect(beside!.runs).toEqual(here!.runs);
  expect(beside!.elements).toEqual(here!.elements);
  // Every fourth byte from the second is green, and 0x88 is the green of the circle's fill. Two
  // pages that both lacked the picture would otherwise count as alike.
  expect(here!.ink.some((value, at) => at % 4 === 1 && value === 0x88)).toBe(true);
  // Up to 8 of 255 in a channel is let pass as a difference in smoothing; beyond that, not a
  // single value may differ.
  const differing = here!.ink.filter((value, at) => Math.abs(value - beside!.ink[at]!) > 8);
  expect(differing.length).toBe(0);
});

test("a closed document leaves its worker to the next, and no text", patient, async () => {
  let started = 0;
  const free: Worker[] = [];
  const source = {
    target: "docx" as const,
    claim: () => true,
    startWorker() {
      // Takes a returned worker before starting a new one, so `started` grows only when none is
      // free.
      const known = free.pop();
      if (known) return known;
      started += 1;
      return new Worker(new URL("./word-document.worker.ts", import.meta.url), { type: "module" });
    },
    giveBack: (worker: Worker) => void free.push(worker),
  };
  const texts: string[][] = [];
  for (const word of ["First", "Second"]) {
    const file = documentFile(paragraph(run(word))).slice().buffer;
    const opened = await DocxDocument.load(file, { ...patient, legacyDoc: source });
    await opened.paintPage(0, request, () => true);
    texts.push((await opened.readText(0)).map(({ text }) => text));
    opened.destroy();
    await expect(opened.readNotes()).rejects.toThrow("closed");
    // The worker comes back some time after destroy. Without the wait, the second round could find
    // none free and start another, and the count would be 2.
    await vi.waitUntil(() => free.length > 0, patient);
  }
  for (const worker of free) worker.terminate();
  // The second list holds its own word alone, so nothing of the first document stayed behind in
  // the shared worker.
  expect(texts).toEqual([["First"], ["Second"]]);
  expect(started).toBe(1);
});

describe("a document that brings its worker down", () => {
  let workers = 0;
  const source = {
    target: "docx" as const,
    claim: () => true,
    startWorker: () => {
      workers += 1;
      const url = new URL("./crashing.worker.fixture.ts", import.meta.url);
      return new Worker(url, { type: "module" });
    },
  };
  // The bytes are just the given word, not a real docx; that is enough because the source claims
  // any file.
  const open = (content: string) =>
    DocxDocument.load(new TextEncoder().encode(content).buffer, { legacyDoc: source });

  afterEach(() => {
    workers = 0;
  });

  test("says so after the second time", async () => {
    await expect(open("crash")).rejects.toThrow("out of memory");
    // One more worker is tried after the first crash; only when that one fails too is the load
    // rejected.
    expect(workers).toBe(2);
  });

  test("over one page shows the others", async () => {
    const opened = await open("fine");
    const paint = (page: number) => opened.paintPage(page, request, () => true);
    // Page 1 is asked for twice among the others, and the outcomes keep the order of asking: only
    // its two paints may fail.
    const outcomes = await Promise.allSettled([0, 1, 2, 1].map(paint));
    const [fine, failed] = ["fulfilled", "rejected"];
    expect(outcomes.map(({ status }) => status)).toEqual([fine, failed, fine, failed]);
    // Asking again later fails as well, while page 2 can still be painted and the layout counts as
    // sound, with all three pages.
    await expect(paint(1)).rejects.toThrow("The page cannot be painted");
    expect((await paint(2))?.picture.width).toBe(1);
    expect([opened.pageCount, opened.layoutFailure]).toEqual([3, undefined]);
    opened.destroy();
  });
});
