// Paragraphs with tabs, mixed directions, East Asian line rules and stacked columns, and
// symbol-font text as this machine can draw it.

import { cssString } from "../../src/fonts/css-family.ts";
import { releaseRegisteredFaces } from "../../src/fonts/face-registry.ts";
import { probeInstalledFamilies } from "../../src/fonts/installed-fonts.ts";
import { createNativeRouteProbe } from "../../src/fonts/native-route-probe.ts";
import { probeNativeRouteSentinels } from "../../src/fonts/route-sentinels.ts";
import { getMirror } from "../../src/text/bidi/bidi-engine.ts";
import { reorderBidiItems } from "../../src/text/bidi/item-order.ts";
import { type LineLayoutOptions, layoutTextLines } from "../../src/text/body/line-layout.ts";
import { placeTextBodyLines } from "../../src/text/body/stacked-columns.ts";
import {
  drawStackedGlyph,
  orientStackedGlyphs,
  UPRIGHT_CELL_RATIO,
} from "../../src/text/body/stacked-glyphs.ts";

const canvas = document.querySelector("canvas")!;
const context = canvas.getContext("2d")!;
context.scale(2, 2);

const SIZE = 18;
const LINE_HEIGHT = 26;
const font = (families = "sans-serif", own = SIZE) => `${own}px ${families}`;

function measureText(text: string): number {
  context.font = font();
  return context.measureText(text).width;
}

function frame(title: string, x: number, y: number, width: number, height: number): void {
  context.strokeStyle = "#c8ccd4";
  context.strokeRect(x, y, width, height);
  context.font = font(undefined, 12);
  context.fillStyle = "#5b6270";
  context.fillText(title, x, y - 6);
  context.fillStyle = "#14171f";
}

/** Words and tabs from left to right, as they stand after ordering. */
function drawParagraph(
  title: string,
  text: string,
  [x, y, width, height]: readonly [number, number, number, number],
  { isRtl = false, ...options }: Partial<LineLayoutOptions<string>> & { isRtl?: boolean } = {},
): void {
  frame(title, x, y, width, height);
  for (const { pos } of options.tabStops ?? []) {
    context.fillStyle = "#9db7f5";
    context.fillRect(x + pos, y, 1, height);
  }
  context.fillStyle = "#14171f";
  const runs = [{ type: "text", text, style: "" }] as const;
  const lines = layoutTextLines<string>(runs, { maxWidth: width, measureText, ...options });
  lines.forEach((line, index) => {
    const items = line.segments.flatMap((segment) => {
      if (segment.type !== "text") return [{ text: "", width: segment.width, isTab: true }];
      const words = segment.text.match(/\s+|\S+/g) ?? [];
      return words.map((text) => ({ text, width: measureText(text), isTab: false }));
    });
    const { order, rtl } = reorderBidiItems(items, isRtl, {
      isTab: (item) => item.isTab,
      directionFromAnyOdd: true,
    });
    let pen = isRtl ? x + width - items.reduce((sum, item) => sum + item.width, 0) : x;
    for (const at of order) {
      const item = items[at]!;
      context.font = font();
      context.direction = rtl[at] ? "rtl" : "ltr";
      context.textAlign = "left";
      context.fillText(item.text, pen, y + 20 + index * LINE_HEIGHT);
      pen += item.width;
    }
  });
  context.direction = "ltr";
}

function drawStacked(text: string, x: number, y: number, direction: string): void {
  const rect = { left: x, top: y, width: 190, height: 230 };
  frame(direction, x, y, rect.width, rect.height);
  const face = { family: "MS Mincho", bold: false, italic: false };
  const box = { ascent: 0.88, descent: 0.12 };
  const cell = SIZE * UPRIGHT_CELL_RATIO;
  const { glyphs } = placeTextBodyLines(
    [{ runs: [{ type: "text", text, style: "" }], emptyThickness: SIZE }],
    {
      direction,
      rect,
      wrap: true,
      pxPerPt: 96 / 72,
      glyphs: (own: string) =>
        orientStackedGlyphs(own, face, {
          upright: cell,
          verticalGlyph: SIZE,
          rotated: measureText,
        }).map((glyph) => ({ ...glyph, thickness: cell, space: glyph.text === " " })),
    },
  );
  for (const glyph of glyphs) {
    const { axisX, cellTop: top } = glyph;
    context.font = font("serif");
    drawStackedGlyph(context, glyph, { axisX, top, cell, box, size: SIZE });
  }
  context.textAlign = "left";
}

async function drawSymbols(x: number, y: number): Promise<void> {
  const sentinels = await probeNativeRouteSentinels(document.fonts);
  const probe = createNativeRouteProbe(context);
  const texts = {
    Wingdings: "\uf0fc \uf0fb J \uf0e8 \uf06c \uf0a7",
    Symbol: "abg \uf0b3 \uf0a5 S",
  };
  frame("Wingdings and Symbol on this machine", x, y, 300, 60);
  let pen = x + 8;
  for (const [family, text] of Object.entries(texts)) {
    const own = font(cssString(family));
    for (const run of probe.segments(text, family, own)) {
      context.font = run.mapped ? font() : own;
      context.fillText(run.text, pen, y + 36);
      pen += context.measureText(run.text).width;
    }
    pen += 24;
  }
  if (sentinels) releaseRegisteredFaces(sentinels);
}

async function listFamilies(text: string): Promise<void> {
  const names = text.split(",").map((name) => name.trim());
  const { installed, checked } = await probeInstalledFamilies(names);
  const rows = names.filter(Boolean).map((name) => {
    const key = name.toLowerCase();
    const row = document.createElement("li");
    const answer = installed.has(key) ? "installed" : checked.has(key) ? "missing" : "no answer";
    row.textContent = `${name}: ${answer}`;
    return row;
  });
  document.querySelector("#families")!.replaceChildren(...rows);
}

drawParagraph(
  "Tabs: right, centred, decimal, left",
  "a\tright\tcentre\t12.50\tleft",
  [0, 20, 460, 40],
  {
    tabStops: [
      { pos: 110, algn: "r" },
      { pos: 200, algn: "ctr" },
      { pos: 320, algn: "dec" },
      { pos: 380, algn: "l" },
    ],
  },
);
const hebrew = "הגרסה החדשה של Orvane Desktop יוצאת ב-12.5 (יום ג׳), עם 3 שפות חדשות.";
drawParagraph("Right to left, with Latin words and numbers", hebrew, [0, 100, 300, 90], {
  isRtl: true,
});
drawParagraph(
  "Left to right, with Hebrew",
  "The word שלום עולם means “hello world”, 2 words.",
  [330, 100, 300, 90],
);
const japanese = "「東京、大阪」と京都は、日本の都市です。ラーメンも、おいしい！";
drawParagraph("Japanese, with line rules", japanese, [0, 230, 126, 160]);
drawParagraph("and without", japanese, [160, 230, 126, 160], { eastAsianLineBreak: false });
drawParagraph("Thai", "ภาษาไทยเป็นภาษาที่มีความงดงาม", [330, 230, 126, 110]);
drawStacked("縦書きの「本文」は、上から下へ…ABC ー（注）。", 490, 230, "wordArtVertRtl");
drawStacked("縦書きの「本文」は、上から下へ…ABC ー（注）。", 720, 230, "wordArtVert");
frame("Mirror images", 660, 100, 120, 40);
context.font = font();
const mirrors = Array.from("(<[«≤", (own) => String.fromCodePoint(getMirror(own.codePointAt(0)!)!));
context.fillText(mirrors.join(" "), 668, 126);
await drawSymbols(0, 440);

const field = document.querySelector("input")!;
field.value =
  new URLSearchParams(location.search).get("families") ??
  "Liberation Sans, Caladea, Calibri, No Such Family";
field.addEventListener("change", () => void listFamilies(field.value));
await listFamilies(field.value);
document.body.dataset.ready = "";
