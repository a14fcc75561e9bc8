/*
 * Checks how the text of a painted slide is copied, found under a pointer and heard. The runs are
 * not written by hand: fixtures build a slide, painting it reports the runs, and these go to the
 * functions that copy, locate or lay them out. Copying and hearing also need the slide itself,
 * because a run only names its element by index, and the roles of lists, tables and titles are
 * looked up there. So the slide that is read must hold the same elements in the same order as the
 * one that was painted.
 */
import type { SlideCell, SlideElement } from "@orvane/core/models/slide";
import { heard } from "@orvane/core/viewer/heard.fixture";
import { CopiedText } from "@orvane/core/viewer/selection/copied-text";
import { TextMap } from "@orvane/core/viewer/selection/text-map";
import { wholeDocument } from "@orvane/core/viewer/selection/text-place";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { paintSlide, shapeAt, slideOf, tableOf } from "@orvane/drawing/paint/slide.fixture";
import { paragraph, textBody } from "@orvane/drawing/text/text-canvas.fixture";
import { expect, test } from "vitest";
import {
  locateSlideRuns,
  looksOnSlide,
  slideAsideOf,
  textBetweenOnSlide,
} from "./slide-reading.ts";
import { buildPptxTextLayer } from "./slide-text-layer.ts";

/**
 * Painting hands over its runs through the callback, in the order it paints them, so the list is
 * returned only once painting has been awaited. What is in `members` goes to the slide, such as
 * the sources that give runs their origin.
 */
async function runsOf(elements: readonly SlideElement[], members = {}) {
  const runs: SlideTextRunReport[] = [];
  await paintSlide(slideOf(elements, members), {}, (run) => runs.push(run));
  return runs;
}

const written = (...lines: string[]) => textBody(lines.map((line) => paragraph(line)));

test("a slide is copied line by line, with the signs of lists, formulas and tabs between cells", async () => {
  // An empty cell gets no text body, so no run stands for it. The tabs must then come from the
  // column numbers: from "a" in column 0 to "b" in column 2 there are two, and "c" in column 1 of
  // the next row gets a line break and one.
  const cell = (text: string): SlideCell => (text ? { textBody: written(text) } : {});
  const rows = [
    ["a", "", "b"],
    ["", "c"],
  ].map((texts) => ({ height: 9, cells: texts.map(cell) }));
  // Painted first, but its origin below is the layout. That makes it an aside, and the "7" has to
  // be absent from the copy.
  const footer = shapeAt([0, 80, 100, 20], { textBody: written("7") });
  const title = shapeAt([0, 0, 100, 40], { textBody: written("One", "Two") });
  const table = tableOf([0, 40, 100, 30], [33, 33, 33], rows);
  const bullet = { type: "autoNum", numType: "arabicPeriod" } as const;
  const formula = { type: "math", nodes: [{ kind: "run", text: "x" }], display: false } as const;
  const points = [paragraph("Costs", { bullet }), paragraph("Let ", { bullet })];
  // The formula follows "Let " in the same paragraph, so its "x" has to join that line without a
  // break.
  points[1] = { ...points[1]!, runs: [...points[1]!.runs, formula] };
  const list = shapeAt([0, 70, 100, 10], { textBody: textBody(points) });
  const origins = ["layout", "slide", "slide", "slide"] as const;
  const elementSources = origins.map((origin) => ({ origin }));
  const runs = await runsOf([footer, title, table, list], { elementSources });
  const marked = { ...wholeDocument, startsAside: undefined, endsAside: undefined };
  const reading = { asideOf: slideAsideOf, textBetween: textBetweenOnSlide };
  const elements = [footer, title, table, list];
  const slide = slideOf(elements, { elementSources });
  // The 0 is the unit that the runs are added under on the next line. It becomes part of the keys
  // of paragraphs and tables, which keeps those of different slides apart.
  const copied = new CopiedText(marked, reading, (run) => looksOnSlide(run, slide, 0));
  copied.add(0, { runs });
  expect(copied.end()).toEqual({
    text: "One\nTwo\na\t\tb\n\tc\n1.\tCosts\n2.\tLet x",
    html:
      '<p>One</p><p>Two</p><table border="1" cellspacing="0"><tr><td>a</td><td></td><td>b</td></tr>' +
      "<tr><td></td><td>c</td></tr></table><ol><li>Costs</li><li>Let x</li></ol>",
  });
});

test("a pointer finds the letters of a shape that is turned", async () => {
  // Turned about its centre at (50, 50), the box of 100 by 50 covers the slide's whole height,
  // from y 0 to 100, and its line runs downwards.
  const look = { rotation: 90, textBody: written("abcdefgh") };
  const runs = await runsOf([shapeAt([0, 25, 100, 50], look)]);
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  // Measurers for different fonts share one context, so the font is set at each measurement and
  // not when the measurer is made.
  const measure = (font: string) => (text: string) => {
    context.font = font;
    return context.measureText(text).width;
  };
  // Places are asked for as fractions of the slide, which the plane multiplies by this width and
  // height.
  const map = new TextMap(locateSlideRuns({ unit: 0, width: 100, height: 100 }, runs, measure));
  const letterAt = (y: number) => map.placeAt({ x: 0.5, y }, () => true)?.letter;
  // Letter 8 is the edge behind the last of the eight letters.
  expect([letterAt(0), letterAt(1)]).toEqual([0, 8]);
  expect(map.courseOf({ run: 0, letter: 0 })).toBe("down");
});

test("the letters of a long line are found without measuring all of it for each", async () => {
  const text = "Wave To ".repeat(500);
  // Without wrapping, all 4,000 letters stay in one line and so in the first run.
  const look = { textBody: textBody([paragraph(text)], { wrap: "none" }) };
  const [run] = await runsOf([shapeAt([0, 0, 100, 50], look)]);
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  let measured = 0;
  const measure = (font: string) => (part: string) => {
    context.font = font;
    measured += part.length;
    return context.measureText(part).width;
  };
  const edges = locateSlideRuns({ unit: 0, width: 100, height: 100 }, [run!], measure)[0]!.edges();
  // Measuring from the start of the line for each letter would add up to about 8 million letters.
  // Looking back over 32 at most stays well below the limit of 400,000.
  expect(measured).toBeLessThan(text.length * 100);
  const { letter, x } = edges[3001]!;
  // The sum of small steps may be less than half a pixel from the width measured in one go. Pairs
  // like "Wa" and "To" can be narrower together than apart, so adding up single letters could
  // drift.
  expect(x - edges[0]!.x).toBeCloseTo(measure(run!.font)(text.slice(0, letter)), 0);
});

test("titles, lists, tables and pictures are heard as what they are, and in their order", async () => {
  const bullet = { type: "char", char: "•" } as const;
  const points = textBody([
    paragraph("Costs", { bullet }),
    paragraph("Bread", { bullet, lvl: 1 }),
    paragraph("Plain"),
  ]);
  // The empty first cell reports no run, yet it has to be heard, or "151" would seem to be in the
  // first column.
  const cells = ["", "151"].map((text): SlideCell => (text ? { textBody: written(text) } : {}));
  const elements = [
    shapeAt([0, 0, 100, 20], { isTitle: true, textBody: written("Plan", "B") }),
    { ...shapeAt([0, 20, 100, 10]), description: "A tower" },
    shapeAt([0, 30, 100, 40], { textBody: points }),
    { ...tableOf([0, 70, 100, 30], [50, 50], [{ height: 9, cells }]), hasHeader: true },
  ];
  // Without a link, a description is read out only if its element is the slide's own, so the tower
  // needs this origin.
  const slide = slideOf(elements, { elementSources: elements.map(() => ({ origin: "slide" })) });
  const runs: SlideTextRunReport[] = [];
  await paintSlide(slide, {}, (run) => runs.push(run));
  const deck = { slideWidth: 100, slideHeight: 100, slideAt: () => slide };
  const layer = document.createElement("div");
  buildPptxTextLayer(layer, runs, 100, 100, undefined, 0, deck);
  // Both paragraphs of the title share one heading. The tower has no run and is put in before the
  // first run of a later element.
  expect(heard(layer)).toEqual([
    "heading 1",
    "  Plan",
    "  B",
    "img A tower",
    "list",
    "  listitem 1",
    "    •",
    "    Costs",
    "  listitem 2",
    "    •",
    "    Bread",
    "paragraph",
    "  Plain",
    "table",
    "  row",
    "    cell",
    "    columnheader",
    "      paragraph",
    "        151",
  ]);
});
