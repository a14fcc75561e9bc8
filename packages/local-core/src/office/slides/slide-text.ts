// The lines of a slide, and how many of them fit on it. What is too much for letters that a
// room can read goes on on a next slide.

import { escapeXml } from "../package.ts";
import { endMark, runsRightToLeft, type TextLanguage } from "../text-language.ts";
import { textWidth } from "../text-width.ts";
import { boxes, emu, LEVEL_INDENT, sizes } from "./slide-frame.ts";

export interface SlideRun {
  /** Lines end at its line breaks. */
  readonly text: string;
  readonly isBold?: boolean;
  readonly isItalic?: boolean;
  readonly isStruck?: boolean;
  readonly isCode?: boolean;
  /** Smaller letters above or below the others, as in 10⁶ and H₂O. */
  readonly offset?: "raised" | "lowered";
  readonly link?: string;
}

export interface SlideLine {
  readonly level: number;
  /** A number is that of the line. */
  readonly mark: "bullet" | "none" | number;
  readonly runs: readonly SlideRun[];
}

export const plainLine = (text: string): SlideLine => ({
  level: 0,
  mark: "bullet",
  runs: [{ text }],
});

/** Slides whose language runs to the left have to be told of what doesn't. */
export const sideXml = (isRightToLeft: boolean, language: TextLanguage): string =>
  isRightToLeft ? ' algn="r" rtl="1"' : language.isRightToLeft ? ' algn="l" rtl="0"' : "";

export const lineText = ({ runs }: SlideLine): string => runs.map(({ text }) => text).join("");

/** What the lines of a slide share. */
export interface LineSurroundings {
  readonly size: number;
  readonly language: TextLanguage;
  readonly isListRightToLeft: boolean;
  /** Gives the relation of an address. */
  linkTo(address: string): string;
}

export function lineXml(line: SlideLine, around: LineSurroundings): string {
  const { level, mark, runs } = line;
  const { size, language, linkTo } = around;
  const text = lineText(line);
  const isRightToLeft =
    mark === "none" ? runsRightToLeft(text, language) : around.isListRightToLeft;
  const side = sideXml(isRightToLeft, language);
  const end = endMark(text, isRightToLeft);
  const bullet =
    mark === "bullet"
      ? ""
      : mark === "none"
        ? "<a:buNone/>"
        : `<a:buFont typeface="+mj-lt"/><a:buAutoNum type="arabicPeriod" startAt="${mark}"/>`;
  const indent = mark === "none" ? ` marL="${emu(LEVEL_INDENT * level)}" indent="0"` : "";
  const own = size === sizes.body ? "" : ` sz="${sizeAt(level, size)}"`;
  const parts = [...runs, ...(end === "" ? [] : [{ text: end }])].flatMap((run: SlideRun) => {
    const face = run.isCode ? '<a:latin typeface="Consolas"/>' : "";
    const link = run.link === undefined ? "" : `<a:hlinkClick r:id="${linkTo(run.link)}"/>`;
    const look = `lang="${language.tag}"${own}${run.isBold ? ' b="1"' : ""}${run.isItalic ? ' i="1"' : ""}${run.isStruck ? ' strike="sngStrike"' : ""}${run.offset ? ` baseline="${baselines[run.offset]}"` : ""}`;
    return run.text
      .split("\n")
      .flatMap((text, index) => [
        ...(index > 0 ? [`<a:br><a:rPr ${look}/></a:br>`] : []),
        ...(text === ""
          ? []
          : [`<a:r><a:rPr ${look}>${face}${link}</a:rPr><a:t>${escapeXml(text)}</a:t></a:r>`]),
      ]);
  });
  return `<a:p><a:pPr${indent} lvl="${level}"${side}>${bullet}</a:pPr>${parts.join("")}</a:p>`;
}

/** Thousandths of a percent of the letters' height. */
const baselines = { raised: 30_000, lowered: -25_000 };

/** Lines below are smaller. */
const sizeAt = (level: number, size: number) => size - Math.min(level, 2) * 200;

const bodySizes = [sizes.body, 2000, 1800, 1600] as const;
const POINTS_PER_INCH = 72;
/** Digits are so wide, compared with their height. */
const DIGIT_SHAPE = 0.52;

function heightOf(lines: readonly SlideLine[], size: number): number {
  return lines.reduce((sum, line) => {
    const { level } = line;
    const points = sizeAt(level, size) / 100;
    const room = (boxes.body.width - 0.3 - LEVEL_INDENT * (level + 1)) * POINTS_PER_INCH;
    const count = lineText(line)
      .split("\n")
      .reduce(
        (all, text) =>
          all + Math.max(1, Math.ceil((textWidth(text) * points * DIGIT_SHAPE) / room)),
        0,
      );
    return sum + (count * points * 1.22 + (level === 0 ? 10 : 6)) / POINTS_PER_INCH;
  }, 0);
}

export interface SlidePage {
  readonly lines: readonly SlideLine[];
  readonly size: number;
}

/** No page holds more letters. */
const MOST_ON_PAGE = 1600;

/** A line that fills more than a page goes on as another one, at the end of a word if it can. */
function* partsOfLine(line: SlideLine, size: number, room: number): Generator<SlideLine> {
  let rest = line;
  for (;;) {
    const start = cutLine(rest, 0, MOST_ON_PAGE);
    const text = lineText(start);
    const isLast = text.length < MOST_ON_PAGE;
    if (isLast && heightOf([rest], size) <= room) break;
    let [fits, fails] = [1, text.length];
    while (fails - fits > 1) {
      const middle = (fits + fails) >> 1;
      if (heightOf([cutLine(start, 0, middle)], size) <= room) fits = middle;
      else fails = middle;
    }
    const end = endOfPart(text, fits);
    yield cutLine(rest, 0, end);
    rest = { ...cutLine(rest, end, Number.POSITIVE_INFINITY), mark: "none" };
  }
  yield rest;
}

/** Thousands of pieces that look alike are one. */
function joinedRuns(runs: readonly SlideRun[]): readonly SlideRun[] {
  const joined: { readonly look: string; readonly run: SlideRun; readonly texts: string[] }[] = [];
  for (const run of runs) {
    const look = JSON.stringify({ ...run, text: "" });
    const last = joined.at(-1);
    if (last?.look === look) last.texts.push(run.text);
    else joined.push({ look, run, texts: [run.text] });
  }
  return joined.map(({ run, texts }) => ({ ...run, text: texts.join("") }));
}

/** A line break is best, then a space. */
function endOfPart(text: string, most: number): number {
  for (const sign of ["\n", " "]) {
    const end = text.lastIndexOf(sign, most - 1) + 1;
    if (end > most / 2) return end;
  }
  const isWithinSign = /[\ud800-\udbff]/.test(text.charAt(most - 1));
  return isWithinSign ? most + 1 : most;
}

function cutLine(line: SlideLine, from: number, to: number): SlideLine {
  let at = 0;
  const runs: SlideRun[] = [];
  for (const run of line.runs) {
    if (at >= to) break;
    const text = run.text.slice(Math.max(0, from - at), to - at);
    if (text !== "") runs.push({ ...run, text });
    at += run.text.length;
  }
  return { ...line, runs };
}

/** The lines get as many pages as they need, and at least one. */
export function slidePages(given: readonly SlideLine[]): readonly SlidePage[] {
  const room = boxes.body.height - 0.1;
  const size = bodySizes.find((wanted) => heightOf(given, wanted) <= room);
  if (size !== undefined) return [{ lines: given, size }];
  const pageSize = 2000;
  const lines = given.flatMap((line) => [
    ...partsOfLine({ ...line, runs: joinedRuns(line.runs) }, pageSize, room),
  ]);
  const count = Math.ceil(heightOf(lines, pageSize) / room);
  const pages: { lines: SlideLine[]; size: number }[] = [{ lines: [], size: pageSize }];
  const share = heightOf(lines, pageSize) / count;
  let height = 0;
  for (const [index, line] of lines.entries()) {
    const own = heightOf([line], pageSize);
    // A point stays with the first of those below it.
    const next = lines[index + 1];
    const needed = next && next.level > line.level ? own + heightOf([next], pageSize) : own;
    const isFull = height > 0 && (height + needed > room || (height >= share && line.level === 0));
    if (isFull) {
      pages.push({ lines: [], size: pageSize });
      height = 0;
    }
    pages.at(-1)?.lines.push(line);
    height += own;
  }
  return pages;
}

/** The largest size at which a title has no more than so many lines. */
export function titleSize(
  title: string,
  largest: number,
  width: number,
  mostLines: number,
): number {
  const room = (width - 0.2) * POINTS_PER_INCH * mostLines;
  const fits = (size: number) => textWidth(title) * (size / 100) * DIGIT_SHAPE * 1.08 <= room;
  for (let size = largest; size > 1800; size -= 200) if (fits(size)) return size;
  return 1800;
}

/** At the smallest size, so much of a title stands above its points. The rest follows below it. */
export function cutTitle(title: string): readonly [shown: string, rest: string] {
  const most = 3 * 100;
  if (textWidth(title) <= most) return [title, ""];
  let [width, end] = [0, 0];
  for (const sign of title) {
    width += textWidth(sign);
    if (width > most) break;
    end += sign.length;
  }
  const cut = endOfPart(title, end);
  return [`${title.slice(0, cut).trim()}…`, `…${title.slice(cut).trim()}`];
}
