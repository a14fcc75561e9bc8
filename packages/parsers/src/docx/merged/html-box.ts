// What lies around the content of a mark of a web page: margins, lines, and the room within
// these. Rules state a side by itself, or all of them at once.

import { definedOnly } from "@orvane/core/defined-only";
import { TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { entryOf } from "@orvane/core/entry-of";
import { rgb } from "d3-color";
import { lengthOf, type StyleText } from "../../vml/style-text.ts";
import type { ParagraphShape, WrittenLine, WrittenSides } from "./text-writer.ts";

const TWIPS_PER_LINE = 240;
/** Lines around paragraphs of documents stand no further away from these. */
const MOST_SPACE_PT = 31;

export function readMargins(rules: StyleText): ParagraphShape {
  const { top, right, bottom, left } = sidesOf(rules, "margin");
  const margins = { before: top, right, after: bottom, left };
  const firstLine = twipsOf(rules.get("text-indent"));
  return definedOnly({ ...margins, firstLine });
}

/** A bare number is a share, too. */
export function readLineHeight(text = ""): Pick<ParagraphShape, "line" | "lineRule"> {
  const [, amount, unit] = /^([\d.]{1,9})(em|%)?$/.exec(text) ?? [];
  const share = Number(amount) / (unit === "%" ? 100 : 1);
  if (share > 0) return { line: Math.round(share * TWIPS_PER_LINE), lineRule: "auto" };
  const twips = twipsOf(text) ?? 0;
  return twips > 0 ? { line: twips, lineRule: "atLeast" } : {};
}

export function readRoom(rules: StyleText): WrittenSides<number> {
  return sidesOf(rules, "padding");
}

export function readLines(rules: StyleText): WrittenSides<WrittenLine> | undefined {
  const parts = ["width", "style", "color"].map((part) => eachSide(rules.get(`border-${part}`)));
  // Without a style, the lines are those of the table.
  const isStyled = rules.has("border") || rules.has("border-style");
  const side = (name: keyof WrittenSides<WrittenLine>) => {
    const own = rules.get(`border-${name}`);
    if (own !== undefined || !isStyled) return lineOf(own);
    return lineOf([...parts.map((part) => part[name]), rules.get("border")].join(" "));
  };
  const lines = {
    top: side("top"),
    left: side("left"),
    bottom: side("bottom"),
    right: side("right"),
  };
  return Object.values(lines).some(Boolean) ? lines : undefined;
}

/** A box around several blocks is that of each; they needn't have another one of their own. */
export function linesOfBlock(
  lines: WrittenSides<WrittenLine> = {},
  room: WrittenSides<number> = {},
): Pick<ParagraphShape, "lines"> {
  if (!Object.values(lines).some((line) => line && line.kind !== "nil")) return {};
  const side = (name: keyof typeof lines) => {
    const line = lines[name];
    const spacePt = Math.round((room[name] ?? 0) / TWIPS_PER_POINT);
    return line && { ...line, spacePt: Math.min(MOST_SPACE_PT, Math.max(1, spacePt)) };
  };
  return {
    lines: { top: side("top"), left: side("left"), bottom: side("bottom"), right: side("right") },
  };
}

function twipsOf(text: string | undefined): number | undefined {
  const points = lengthOf(text);
  return points === undefined ? undefined : Math.round(points * TWIPS_PER_POINT);
}

function sidesOf(rules: StyleText, name: string): WrittenSides<number> {
  const { top, right, bottom, left } = eachSide(rules.get(name));
  return {
    top: twipsOf(rules.get(`${name}-top`) ?? top),
    right: twipsOf(rules.get(`${name}-right`) ?? right),
    bottom: twipsOf(rules.get(`${name}-bottom`) ?? bottom),
    left: twipsOf(rules.get(`${name}-left`) ?? left),
  };
}

/** What isn't said of a side is that of the one across. */
function eachSide(text: string | undefined): WrittenSides<string> {
  const [top, right = top, bottom = top, left = right] = wordsOf(text);
  return { top, right, bottom, left };
}

const lineKinds: Readonly<Record<string, string>> = {
  none: "nil",
  hidden: "nil",
  solid: "single",
  dashed: "dashed",
  dotted: "dotted",
  double: "double",
  groove: "single",
  ridge: "single",
  inset: "single",
  outset: "single",
};
const USUAL_WIDTH_PT = 0.75;

function lineOf(text: string | undefined): WrittenLine | undefined {
  if (text === undefined) return undefined;
  const words = wordsOf(text);
  const kind = words.map((word) => entryOf(lineKinds, word)).find(Boolean);
  const width = words.map((word) => lengthOf(word)).find((points) => points !== undefined);
  if (!kind || kind === "nil" || width === 0) return { kind: "nil", widthPt: 0, color: undefined };
  return { kind, widthPt: width ?? USUAL_WIDTH_PT, color: colorIn(text) };
}

/** Rules for the ground and for lines name their colour among other things. */
export function colorIn(text: string | undefined): string | undefined {
  for (const word of wordsOf(text)) {
    const known = rgb(word);
    if (!Number.isNaN(known.r) && known.opacity > 0)
      return known.formatHex().slice(1).toUpperCase();
  }
  return undefined;
}

function wordsOf(text = ""): readonly string[] {
  return text.match(/\w+\([^)]{0,99}\)|\S+/g) ?? [];
}
