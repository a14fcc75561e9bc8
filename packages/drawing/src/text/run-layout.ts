// Turns a paragraph's runs into what the line layout of text bodies takes: texts in one
// style each, breaks, and equations as objects.

import { colorToCss } from "@orvane/core/drawingml/colours";
import type { SlideMath, SlideParagraph, SlideTextRun } from "@orvane/core/models/slide";
import { englishWords } from "@orvane/core/painted-words";
import type { TextBodyRun } from "@orvane/core/text/body/pieces";
import { graphemeClusters, wholeCharacters } from "@orvane/core/text/grapheme-clusters";
import { slideFieldText } from "../font-display-text.ts";
import { type FacePiece, RunFaces } from "./run-faces.ts";
import { hasOwnLook, markStyle, runLook, runStyle } from "./run-style.ts";
import { type EquationBox, laidOutEquation } from "./slide-equations.ts";
import { type ParagraphLook, type TextSetting, textPixels } from "./text-setting.ts";
import type { TextStyle } from "./text-style.ts";

/**
 * An item of a line: a piece of text in one style, a break, or an equation as an object of known
 * size.
 */
type RunLayoutItem = TextBodyRun<TextStyle, EquationBox>;

export interface RunLayoutInput {
  readonly items: readonly RunLayoutItem[];
  /** The style of a break's mark, by the index of the break among the items. */
  readonly breakMarks: ReadonlyMap<number, TextStyle>;
}

/** `splitQuotes` parts curly quotes from ideographs, so that line rules can see them. */
export function buildRunLayoutInput(
  paragraph: SlideParagraph,
  look: ParagraphLook,
  setting: TextSetting,
  splitQuotes = false,
): RunLayoutInput {
  const { runs } = paragraph;
  const items: RunLayoutItem[] = [];
  const breakMarks = new Map<number, TextStyle>();
  // Breaks and equations count as "\n" here, so that there is one entry for each run and
  // `texts[index]` belongs to `runs[index]`.
  const written = runs.map((run) =>
    run.type === "text" ? slideFieldText(run, setting.slideNumber) : "\n",
  );
  const texts = wholeCharacters(written);
  for (const [index, run] of runs.entries()) {
    if (run.type === "break") {
      const style = markStyle(run, paragraph, look, setting);
      // The mark has to be noted before the push, while `items.length` is still the index that the
      // break is about to get. The index of the run would not do, since one run may give several
      // items or none: after a first run that falls into two pieces, the break at run 1 has the
      // key 2.
      breakMarks.set(items.length, style);
      // The item carries a style only if the break states a look of its own. The mark's style is
      // in `breakMarks` either way.
      items.push(hasOwnLook(run) ? { type: "break", style } : { type: "break" });
    } else if (run.type === "math") {
      items.push(...equationItems(run, look, setting));
    } else {
      // A run that was empty from the start is still passed on, while one that lost its whole text
      // to its neighbour is left out.
      const text = texts[index]!;
      // All of it may belong to a character of the run before.
      if (text !== "" || written[index] === "") {
        // Not by spreading: a run may change its face more often than a call takes arguments.
        for (const item of textItems(run, index, text, paragraph, look, setting, splitQuotes))
          items.push(item);
      }
    }
  }
  return { items, breakMarks };
}

function textItems(
  run: SlideTextRun,
  index: number,
  text: string,
  paragraph: SlideParagraph,
  look: ParagraphLook,
  setting: TextSetting,
  splitQuotes: boolean,
): RunLayoutItem[] {
  const own = runLook(run, paragraph, look, setting);
  const base = runStyle(run, index, own, look.color, setting);
  // Faces are chosen for the size at which the glyphs are drawn, which is smaller than `sizePx` in
  // raised or lowered text.
  const faceLook = { ...own, sizePx: own.drawSizePx };
  const faces = new RunFaces(run, paragraph, faceLook, setting.paint);
  const { latin } = faces;
  // Where one face serves the whole text, it stays one piece and need not be cut into clusters.
  const face = faces.faceOfAll(text);
  const pieces = face
    ? [{ text, face }]
    : joinPieces(
        graphemeClusters(text).map((cluster) => faces.pieceOf(cluster)),
        splitQuotes && /^(?:en-us|ja-jp)$/i.test(run.lang ?? ""),
      );
  // The face of the piece is laid over what the run's pieces have in common. The family and metric
  // of the Latin face go along with each piece, whatever its own face is.
  return pieces.map((piece) => ({
    type: "text",
    text: piece.text,
    style: {
      ...base,
      ...piece.face,
      faceFamilyLatin: latin.faceFamily,
      lineMetricLatin: latin.lineMetric,
    },
  }));
}

const curlyQuote = /[“”]/;
const ideograph = /\p{Script=Han}/u;

/**
 * Joins neighbours as long as font and line metric stay the same: "a" and "b" in one face and "c"
 * in another give "ab" and "c". The first piece has nothing before it and opens the list.
 */
function joinPieces(pieces: readonly FacePiece[], splitQuotes: boolean): FacePiece[] {
  const joined: FacePiece[] = [];
  let before = "";
  for (const { text, face } of pieces) {
    const last = joined.at(-1);
    const goesOn =
      last?.face.font === face.font &&
      last.face.lineMetric === face.lineMetric &&
      !(splitQuotes && isQuoteAtIdeograph(before, text));
    if (goesOn) joined[joined.length - 1] = { text: last.text + text, face };
    else joined.push({ text, face });
    // This is the last cluster, not the joined text, because the patterns match anywhere in a
    // string. With “a joined already, a following ideograph would otherwise seem to stand at the
    // quote, though "a" is between them.
    before = text;
  }
  return joined;
}

/**
 * True in either order: for “ before 漢 and for 漢 before ”, but not for “ before a letter such as
 * "a".
 */
export function isQuoteAtIdeograph(before: string, after: string): boolean {
  return (
    (curlyQuote.test(before) && ideograph.test(after)) ||
    (ideograph.test(before) && curlyQuote.test(after))
  );
}

const sides = { left: "l", center: "ctr", right: "r" } as const;

type EquationItem = TextBodyRun<TextStyle, EquationBox>;

/**
 * Objects of known size, one for each part that may stand on a line of its own. Where an equation
 * cannot be typeset, its text stands in.
 */
function equationItems(
  run: SlideMath,
  look: ParagraphLook,
  setting: TextSetting,
): readonly EquationItem[] {
  const sizePx = run.fontSize === undefined ? look.sizePx : textPixels(run.fontSize, setting);
  const font = `${sizePx}px sans-serif`;
  const { nodes, display, fallbackText } = run;
  const { unavailableEquation } = setting.paint.words ?? englishWords;
  // An equation within a line of text has no alignment. One that is displayed is centred unless it
  // names a side.
  const box = {
    alignment: display ? sides[run.side ?? "center"] : undefined,
    fallbackText,
    unavailableText: unavailableEquation,
  };
  const style = {
    font,
    sizePx,
    drawSizePx: sizePx,
    color: run.color ? colorToCss(run.color) : look.color,
    faceFamily: "sans-serif",
    faceFamilyLatin: "sans-serif",
  };
  const drawn = laidOutEquation(nodes);
  if (!drawn) {
    // By `||` an empty fallback text counts as none. The whole size goes above the baseline: at 20
    // px the box has an ascent of 20 and a descent of 0.
    const width = setting.ruler.width(fallbackText || unavailableEquation, font);
    const payload = { ...box, nodes, width, ascent: sizePx, descent: 0, isUnavailable: true };
    return [{ type: "object", width, display, payload, style }];
  }
  return drawn.map(({ nodes: part, widthEm, ascentEm, descentEm }, index): EquationItem => {
    // Typeset parts are measured in ems, so 2.5 em at 20 px are 50 px wide.
    const width = widthEm * sizePx;
    const size = { width, ascent: ascentEm * sizePx, descent: descentEm * sizePx };
    const [begins, ends] = [index === 0, index === drawn.length - 1];
    // An only part has the value true. Of three parts, the first is "begins", the second undefined
    // and the last "ends", so that layout can tell what belongs together.
    const place = begins && ends ? true : begins ? "begins" : ends ? "ends" : undefined;
    return {
      type: "object",
      width,
      display: display && place,
      payload: { ...box, ...size, nodes: part, isUnavailable: false },
      style,
    };
  });
}
