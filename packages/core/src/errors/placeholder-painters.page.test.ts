/*
 * Paints slide and sheet placeholders on a real OffscreenCanvas and reads the result from the
 * calls to `fillText`, whose order is sign, title, then detail lines. Real fonts decide the
 * widths, so the tests check the number of lines and the kind of cut rather than exact breaks. The
 * slide test also watches `measureText` to see when wrapped lines come from the cache.
 */
import { expect, test, vi } from "vitest";
import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";
import { clampPartFailureMessage } from "../text/text-measures.ts";
import { sheetErrorOverlay } from "./sheet-error-painter.ts";
import { parseErrorPlaceholder } from "./unit-error-painter.ts";

const tools = { clampPartFailureMessage, graphemeClusterOffsets };

function watchedCanvas(width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) throw new Error("No 2D context");
  return { context, fillText: vi.spyOn(context, "fillText") };
}

test("a long message on a slide shows four lines, the last cut between characters", () => {
  const { context, fillText } = watchedCanvas(960, 540);
  const measureText = vi.spyOn(context, "measureText");
  // Without any space the message is one over-long word, so every break has to fall between
  // characters.
  const message = "文書WWWWWWWWWW👨‍👩‍👧‍👦WWWWWWWWWW🇯🇵".repeat(20);
  const paint = parseErrorPlaceholder(tools);
  paint(context, 960, 540, "Slide 7", message);
  const [sign, title, ...detail] = fillText.mock.calls.map(([text]) => text);
  expect([sign, title]).toEqual(["⚠", "Slide 7"]);
  expect(detail).toHaveLength(4);
  expect(detail.at(-1)).toMatch(/…$/);
  const characters = new Set(
    Array.from(new Intl.Segmenter().segment(message), ({ segment }) => segment),
  );
  // The ellipsis is sliced off first. A cut inside an emoji or flag would leave a segment that the
  // message does not contain.
  for (const { segment } of new Intl.Segmenter().segment(detail.join("").slice(0, -1))) {
    expect(characters).toContain(segment);
  }

  measureText.mockClear();
  paint(context, 960, 540, "Slide 7", message);
  expect(measureText).not.toHaveBeenCalled();
  // Eight titles and the shared detail "other" make nine texts, one more than the cache holds, so
  // the lines of the long message are pushed out.
  for (let other = 0; other < 8; other++) paint(context, 960, 540, `Slide ${other}`, "other");
  measureText.mockClear();
  paint(context, 960, 540, "Slide 7", message);
  expect(measureText).toHaveBeenCalled();
});

test("a sheet shows the caller's texts, and no detail when there is to be none", () => {
  const { context, fillText } = watchedCanvas(800, 600);
  const paint = sheetErrorOverlay(tools);
  paint(context, 800, 600, "Q1", "too many cells");
  // Null suppresses the detail, so this second paint adds two texts and not three.
  paint(context, 800, 600, "Q1", "m", { state: "resolved", title: "Gone", detail: null });
  expect(fillText.mock.calls.map(([text]) => text)).toEqual([
    "⚠",
    'Sheet "Q1" could not be displayed',
    "too many cells",
    "⚠",
    "Gone",
  ]);
});
