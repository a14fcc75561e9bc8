// Texts of a chart that run from top to bottom: their letters stand upright below each other,
// and each line is a column.

import type { Context2d } from "../../../canvas/context-2d.ts";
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
import { wholeWords } from "./label-lines.ts";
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

const MOST_EXCESS = 1.4;

function lengthOf(glyphs: readonly OrientedGlyph[]): number {
  return glyphs.reduce((sum, { advance }) => sum + advance, 0);
}

/** A column that would be longer than `longest` goes on in another one. */
export function stackText(
  runs: readonly StackedRun[],
  mode: UprightMode,
  longest = Number.POSITIVE_INFINITY,
  alignment: TextAlignment = "l",
): StackedText {
  const letterings = new Map<string, Lettering>();
  const letteringOf = ({ font }: StackedRun) => {
    const known = letterings.get(font) ?? readLettering(font);
    letterings.set(font, known);
    return known;
  };
  const beginsRight = mode === "wordArtVertRtl" || mode === "eaVert";
  const isMixed = mode === "eaVert" || mode === "mongolianVert";
  const glyphsOf = (text: string, run: StackedRun): Glyph[] => {
    const lettering = letteringOf(run);
    const advances = {
      upright: lettering.cell,
      verticalGlyph: lettering.size,
      rotated: (own: string) => textWidth(own, run.font),
    };
    const oriented = (isMixed ? stretchesOf(text) : [text]).flatMap((stretch): OrientedGlyph[] =>
      isMixed && !standsUpright(stretch)
        ? [{ text: stretch, kind: "rotated", advance: advances.rotated(stretch) }]
        : orientStackedGlyphs(stretch, lettering, advances),
    );
    const thickness = lettering.cell;
    return oriented.map((glyph) => {
      const space = glyph.text.trim() === "";
      return { ...glyph, thickness, space, run, lettering };
    });
  };
  const wrap = Number.isFinite(longest);
  const words = runs.flatMap((run) =>
    wholeWords(run.text).map((word) => lengthOf(glyphsOf(word, run))),
  );
  // A word that is only a little longer stays whole.
  const room = Math.max(longest, ...words.filter((length) => length <= longest * MOST_EXCESS));
  const { glyphs, blockWidth } = placeTextBodyLines(
    [
      {
        runs: runs.map((run) => ({ type: "text", text: run.text, style: run })),
        alignment,
        emptyThickness: 0,
      },
    ],
    {
      direction: beginsRight ? "wordArtVertRtl" : "wordArtVert",
      rect: { left: 0, top: 0, width: 0, height: wrap ? room : 0 },
      wrap,
      pxPerPt: 1,
      glyphs: glyphsOf,
    },
  );
  const seen = glyphs.filter(({ space }) => !space);
  const top = Math.min(...seen.map(({ cellTop }) => cellTop));
  const bottom = Math.max(...seen.map(({ cellTop, advance }) => cellTop + advance));
  return {
    w: blockWidth,
    h: seen.length > 0 ? bottom - top : 0,
    glyphs: seen.map((glyph) => ({
      ...glyph,
      axisX: glyph.axisX + (beginsRight ? blockWidth : 0),
      cellTop: glyph.cellTop - top,
    })),
  };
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
  const family = first.replaceAll('"', "").trim();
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
