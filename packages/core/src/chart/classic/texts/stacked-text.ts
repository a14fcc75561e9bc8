// Texts of a chart that run from top to bottom: their letters stand upright below each other,
// and each line is a column.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { unquoteFamily } from "../../../fonts/family-key.ts";
import { getOrMake } from "../../../get-or-make.ts";
import type { LineBox, TextAlignment } from "../../../text/body/body-geometry.ts";
import { profileLineMetrics } from "../../../text/body/profile-line-metrics.ts";
import { type PlacedGlyph, placeTextBodyLines } from "../../../text/body/stacked-columns.ts";
import {
  drawStackedGlyph,
  type OrientedGlyph,
  orientStackedGlyphs,
  type StackedFace,
  UPRIGHT_CELL_RATIO,
} from "../../../text/body/stacked-glyphs.ts";
import { graphemeClusters } from "../../../text/grapheme-clusters.ts";
import { verticalOrientationOf } from "../../../text/unicode/character-properties.ts";
import type { UprightMode } from "../../axis-model.ts";
import { MOST_LETTERS, wholeWords } from "./label-lines.ts";
import type { RichLine } from "./rich-lines.ts";
import { fontBox, textWidth } from "./text-width.ts";

/** Letters that look alike. The font is one that the canvas has taken. */
export interface StackedRun {
  readonly text: string;
  readonly font: string;
  readonly color: string;
}

interface Lettering extends StackedFace {
  readonly size: number;
  readonly box: LineBox;
  /** The height of an upright letter, and the width of its column. */
  readonly cell: number;
}

interface Glyph extends OrientedGlyph {
  readonly thickness: number;
  readonly space: boolean;
  readonly run: StackedRun;
  readonly lettering: Lettering;
}

export interface StackedText {
  readonly w: number;
  readonly h: number;
  readonly glyphs: readonly PlacedGlyph<Glyph>[];
}

/** Whether the first column stands on the right. */
export function beginsRight(mode: UprightMode): boolean {
  return mode === "wordArtVertRtl" || mode === "eaVert";
}

/** A column that would be longer than `longest` goes on in another one. */
export function stackText(
  allRuns: readonly StackedRun[],
  mode: UprightMode,
  longest = Number.POSITIVE_INFINITY,
  alignment: TextAlignment = "l",
): StackedText {
  const runs = withinLimit(allRuns);
  const glyphsOf = glyphSource(mode);
  const wrap = Number.isFinite(longest);
  const height = wrap ? roomForWords(runs, longest, glyphsOf) : 0;
  const isFromRight = beginsRight(mode);
  const { glyphs, blockWidth } = placeTextBodyLines(
    [
      {
        runs: runs.map((run) => ({ type: "text", text: run.text, style: run })),
        alignment,
        emptyThickness: 0,
      },
    ],
    {
      direction: isFromRight ? "wordArtVertRtl" : "wordArtVert",
      // The columns count from this place to either side.
      rect: { left: 0, top: 0, width: 0, height },
      wrap,
      pxPerPt: 1,
      glyphs: glyphsOf,
    },
  );
  const seen = glyphs.filter(({ space }) => !space);
  let [top, bottom] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { cellTop, advance } of seen) {
    top = Math.min(top, cellTop);
    bottom = Math.max(bottom, cellTop + advance);
  }
  return {
    w: blockWidth,
    h: Math.max(0, bottom - top),
    glyphs: seen.map((glyph) => ({
      ...glyph,
      axisX: glyph.axisX + (isFromRight ? blockWidth : 0),
      cellTop: glyph.cellTop - top,
    })),
  };
}

function withinLimit(runs: readonly StackedRun[]): StackedRun[] {
  let left = MOST_LETTERS;
  return runs.flatMap((run) => {
    const text = run.text.slice(0, left);
    left -= text.length;
    return text === "" ? [] : [{ ...run, text }];
  });
}

type GlyphSource = (text: string, run: StackedRun) => Glyph[];

function glyphSource(mode: UprightMode): GlyphSource {
  const letterings = new Map<string, Lettering>();
  const isMixed = mode === "eaVert" || mode === "mongolianVert";
  return (text, run) => {
    const lettering = getOrMake(letterings, run.font, () => readLettering(run.font));
    const { cell: thickness, size } = lettering;
    const rotated = (own: string) => textWidth(own, run.font);
    const advances = { upright: thickness, verticalGlyph: size, rotated };
    const oriented = (isMixed ? stretchesOf(text) : [text]).flatMap((stretch): OrientedGlyph[] =>
      isMixed && !standsUpright(stretch)
        ? [{ text: stretch, kind: "rotated", advance: rotated(stretch) }]
        : orientStackedGlyphs(stretch, lettering, advances),
    );
    return oriented.map((glyph) => {
      const space = glyph.text.trim() === "";
      return { ...glyph, thickness, space, run, lettering };
    });
  };
}

/** A word that is only a little longer than its column stays whole. */
const MOST_EXCESS = 1.4;

function roomForWords(runs: readonly StackedRun[], longest: number, glyphsOf: GlyphSource) {
  let room = longest;
  for (const run of runs) {
    for (const word of wholeWords(run.text)) {
      const length = glyphsOf(word, run).reduce((sum, { advance }) => sum + advance, 0);
      if (length <= longest * MOST_EXCESS) room = Math.max(room, length);
    }
  }
  return room;
}

/** Lines that were laid out across, each of which becomes a column. */
export function runsOfLines(lines: readonly RichLine[]): StackedRun[] {
  return lines.flatMap(({ pieces }, index) =>
    pieces.map(({ text, font, color }, at) => ({
      text: index > 0 && at === 0 ? `\n${text}` : text,
      font,
      color,
    })),
  );
}

/** The letters hang from `y`, and the first column on the left begins at `x`. */
export function paintStackedText(
  context: Context2d,
  { glyphs }: StackedText,
  x: number,
  y: number,
): void {
  context.save();
  for (const { run, lettering, axisX, cellTop, ...glyph } of glyphs) {
    context.font = run.font;
    context.fillStyle = run.color;
    drawStackedGlyph(context, glyph, { ...lettering, axisX: x + axisX, top: y + cellTop });
  }
  context.restore();
}

const fontParts = /^(.*?)([\d.]+)px\s+("[^"]*"|[^,]*)/;

function readLettering(font: string): Lettering {
  const [, look = "", sizeText = "", first = ""] = fontParts.exec(font) ?? [];
  const family = unquoteFamily(first);
  const size = Number(sizeText) || 1;
  const face = { family, bold: /bold|[6-9]00/.test(look), italic: look.includes("italic") };
  const box = profileLineMetrics(face.family, face.bold, face.italic) ?? measuredBox(font, size);
  return { ...face, size, box, cell: UPRIGHT_CELL_RATIO * (box.ascent + box.descent) * size };
}

function measuredBox(font: string, size: number): LineBox {
  const { ascent, descent } = fontBox(font);
  return { ascent: ascent / size, descent: descent / size };
}

function standsUpright(text: string): boolean {
  return verticalOrientationOf(text.codePointAt(0) ?? 0) !== "R";
}

/** Words of Latin letters lie in a column as they would in a line. */
function stretchesOf(text: string): string[] {
  const stretches: string[] = [];
  let isLying = false;
  for (const cluster of graphemeClusters(text)) {
    const lies = !standsUpright(cluster);
    if (lies && isLying) stretches.push(`${stretches.pop()}${cluster}`);
    else stretches.push(cluster);
    isLying = lies;
  }
  return stretches;
}
