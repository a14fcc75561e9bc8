// The text of a shape or table cell: frame properties, paragraphs and runs. Whatever
// list levels give letters goes onto the paragraph where its record has a member for it,
// and onto each run otherwise.

import { definedOnly } from "@orvane/core/defined-only";
import type {
  SlideMath,
  SlideParagraph,
  SlideRun,
  SlideTextRun,
  TextBody,
} from "@orvane/core/models/slide";
import { colorOfRole } from "../../drawing/colours.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { firstStated } from "../../drawing/first-stated.ts";
import { readPreset } from "../../drawing/geometry.ts";
import {
  angleAttribute,
  clamp,
  emuAttribute,
  fractionAttribute,
  oneOf,
} from "../../drawing/measures.ts";
import { equationsOf } from "../../equation/aligned-equations.ts";
import { plainEquation, readEquationWithLook } from "../../equation/read-equation.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { keepsTextFill, OUT_OF_REACH, type readHyperlink } from "./hyperlinks.ts";
import { type ListLevels, MOST_LIST_LEVELS } from "./list-levels.ts";
import { paragraphMembers, readParagraphLook } from "./paragraph-look.ts";
import { glyphFillMembers, readTextLook, type TextLook } from "./text-look.ts";

/**
 * What the paragraphs of one body share. It is handed down unchanged from `readTextBody` to the
 * runs.
 */
export interface BodySource {
  readonly context: DrawingContext;
  /** Reads an `a:hlinkClick`. */
  readonly readLink: (link: XmlElement) => ReturnType<typeof readHyperlink>;
  /**
   * Asked once for each paragraph, with a level already brought into the range 0 to 8.
   */
  readonly levels: ListLevels;
}

/** `frames` are the `a:bodyPr` elements that count for the body, the strongest first. */
export function readTextBody(
  body: XmlElement,
  frames: readonly XmlElement[],
  source: BodySource,
): TextBody {
  return {
    paragraphs: childrenOf(body, "a:p").map((paragraph) => readParagraph(paragraph, source)),
    ...readTextFrame(frames),
  };
}

/**
 * The two anchors that spread lines out are recorded as plain ones: `just` as top and `dist` as
 * centre. A missing or unknown anchor finds no entry and stays undefined.
 */
const anchors: ReadonlyMap<string, TextBody["verticalAnchor"]> = new Map([
  ["t", "t"],
  ["ctr", "ctr"],
  ["b", "b"],
  ["just", "t"],
  ["dist", "ctr"],
]);

const MOST_COLUMNS = 16;
const directions = [
  ...(["vert", "vert270", "eaVert", "mongolianVert", "wordArtVert", "wordArtVertRtl"] as const),
];

/**
 * Each property is looked up through the frames by itself, so insets may come from one frame and
 * the anchor from another. Defaults count when no frame states the property.
 */
function readTextFrame(frames: readonly XmlElement[]): Omit<TextBody, "paragraphs"> {
  const first = <Value>(read: (frame: XmlElement) => Value | undefined) =>
    firstStated(frames, read);
  const length = (name: string) => first((frame) => emuAttribute(frame, name));
  const flag = (name: string) => first((frame) => booleanAttribute(frame, name));
  const text = (name: string) => first((frame) => attribute(frame, name));
  const warp = first((frame) => child(frame, "a:prstTxWarp"));
  const columns = first((frame) => numberAttribute(frame, "numCol"));
  // The default insets are in EMU, of which an inch has 914,400: a tenth of an inch at the sides,
  // half of that above and below. A rotation of 0 and a false `upright` are left out after the
  // lookup.
  return {
    vert: oneOf(text("vert"), directions),
    rotation: first((frame) => angleAttribute(frame, "rot")) || undefined,
    upright: flag("upright") || undefined,
    lIns: length("lIns") ?? 91_440,
    rIns: length("rIns") ?? 91_440,
    tIns: length("tIns") ?? 45_720,
    bIns: length("bIns") ?? 45_720,
    wrap: text("wrap") === "none" ? "none" : undefined,
    ...first(readAutofit),
    numCol: columns === undefined ? undefined : clamp(Math.floor(columns), 1, MOST_COLUMNS),
    spcCol: length("spcCol"),
    rtlCol: flag("rtlCol"),
    verticalAnchor: anchors.get(text("anchor") ?? ""),
    anchorCtr: flag("anchorCtr"),
    spcFirstLastPara: flag("spcFirstLastPara"),
    compatLnSpc: flag("compatLnSpc"),
    textWarp: warp && readWarp(warp, flag("fromWordArt")),
  };
}

type Autofit = Pick<TextBody, "autoFit" | "fontScale" | "lnSpcReduction" | "shrinkOnOverflow">;

/**
 * The empty object and undefined differ. `a:noAutofit` is a stated choice that ends the search
 * with nothing to record, while undefined passes the question on to the next weaker frame.
 */
function readAutofit(frame: XmlElement): Autofit | undefined {
  if (child(frame, "a:noAutofit")) return {};
  if (child(frame, "a:spAutoFit")) return { autoFit: "sp" };
  const shrink = child(frame, "a:normAutofit");
  if (!shrink) return undefined;
  const fontScale = fractionAttribute(shrink, "fontScale");
  const lnSpcReduction = fractionAttribute(shrink, "lnSpcReduction");
  // One stored number is enough to count as a stored result, even if it is 100%. With neither,
  // `shrinkOnOverflow` marks that no amount of shrinking is given.
  const isStored = fontScale !== undefined || lnSpcReduction !== undefined;
  return {
    autoFit: "norm",
    fontScale,
    lnSpcReduction,
    ...(!isStored && { shrinkOnOverflow: true }),
  };
}

function readWarp(warp: XmlElement, growsWithShape?: boolean): TextBody["textWarp"] {
  const { name, adjustments } = readPreset(warp);
  // The warp has been chosen from the frames before its name is looked at, so `textNoShape` in a
  // strong frame also hides the warp of a weaker one.
  if (name === "textNoShape") return undefined;
  return {
    preset: name,
    ...(adjustments.length > 0 && { adj: adjustments }),
    ...(growsWithShape && { growsWithShape }),
  };
}

function readParagraph(paragraph: XmlElement, source: BodySource): SlideParagraph {
  const properties = child(paragraph, "a:pPr");
  // Fractions are cut off and values outside brought to the nearest level: 12 gives 8, -1 gives 0,
  // and a missing `lvl` gives 0.
  const level = clamp(Math.trunc(numberAttribute(properties, "lvl") ?? 0), 0, MOST_LIST_LEVELS - 1);
  const listLevel = source.levels(level);
  // The level's language goes along because a theme's fonts are chosen by language, even where the
  // paragraph doesn't name one.
  const text = {
    ...listLevel.text,
    ...readTextLook(child(properties, "a:defRPr"), source.context, listLevel.text.lang),
  };
  // These go out as the `def…` members below. Left in `letters`, they would be repeated on each
  // run as if it had stated them.
  const { fontSize, fontFamily, bold, italic, fill, ...letters } = text;
  // A plain colour goes onto the paragraph; other fills have a place on runs only.
  const { color, ...otherFill } = glyphFillMembers(fill);
  const inherited = { ...letters, ...otherFill };
  const end = child(paragraph, "a:endParaRPr");
  return {
    runs: paragraph.children.flatMap((run) => readRun(run, source, inherited)),
    lvl: level || undefined,
    ...paragraphMembers({
      ...listLevel.paragraph,
      ...readParagraphLook(properties, source.context),
    }),
    defFontSize: fontSize,
    defFontFamily: fontFamily,
    defBold: bold,
    defItalic: italic,
    defColor: color,
    endRunProperties: end && runMembers(readTextLook(end, source.context, letters.lang)),
  };
}

type RunLook = Omit<SlideTextRun, "type" | "text">;

/**
 * Looks are stacked with a single `fill`, so the change to the record's separate members comes
 * last.
 */
function runMembers({ fill, ...letters }: TextLook): RunLook {
  return { ...letters, ...glyphFillMembers(fill) };
}

/**
 * One child may give several records or none: text with line ends is split, a math container gives
 * one for each equation, and other names such as `a:pPr` drop out.
 */
function readRun(run: XmlElement, source: BodySource, inherited: RunLook): SlideRun[] {
  switch (run.name) {
    case "a:r":
    case "a:fld": {
      const look = readRunLook(child(run, "a:rPr"), source, inherited);
      const type = run.name === "a:fld" ? attribute(run, "type") : undefined;
      // The spelling of `slidenum` is made uniform, whatever its case; other field types stay as
      // written.
      const fieldType = type?.toLowerCase() === "slidenum" ? "slidenum" : type;
      return splitLines(child(run, "a:t")?.text ?? "", { ...look, fieldType });
    }
    case "a:br":
      // A break gets no `inherited` look, so it records what its own `a:rPr` states.
      return [readBreak(readTextLook(child(run, "a:rPr"), source.context))];
    case "a14:m":
      return readMath(run, source);
    default:
      return [];
  }
}

/**
 * Stacks the run's own look on the inherited one, then lets a link decide about the fill. Where
 * `readLink` gives nothing, the run stays plain text with its colour.
 */
function readRunLook(
  properties: XmlElement | undefined,
  source: BodySource,
  inherited: RunLook,
): RunLook {
  const own = readTextLook(properties, source.context, inherited.lang);
  const link = child(properties, "a:hlinkClick");
  const hyperlink = link && source.readLink(link);
  // The fills are alternatives: a colour of its own ends an inherited gradient.
  const { glyphFill, patternFill, noFill, ...kept } = inherited;
  // A red run below a gradient would otherwise carry both `color` and `glyphFill`. Without a fill
  // of its own, the run keeps the inherited one.
  const base = own.fill ? kept : inherited;
  if (!link || !hyperlink) return { ...base, ...runMembers(own) };
  if (keepsTextFill(link)) {
    const members = { ...base, ...runMembers(own) };
    if (hyperlink === OUT_OF_REACH) return { ...members, underline: true };
    return { ...members, hyperlink, hyperlinkUsesTextFill: true };
  }
  // From here on the link's colour counts, so neither the own nor the inherited fill is taken
  // over. A target out of reach leaves no `hyperlink` on the record, hence the underline and
  // colour written out below.
  const { fill: _ownFill, ...letters } = own;
  if (hyperlink !== OUT_OF_REACH) return { ...kept, ...letters, hyperlink };
  return { ...kept, ...letters, underline: true, color: colorOfRole("hlink", source.context) };
}

function readBreak({ fontSize, fontFamily, bold, italic }: TextLook): SlideRun {
  return { type: "break", ...definedOnly({ fontSize, fontFamily, bold, italic }) };
}

/** Line ends inside a text are breaks; other control characters are written as `_x001F_`. */
function splitLines(text: string, look: RunLook): SlideRun[] {
  // Covers the codes 00 to 1F. Line feed and vertical tab become line ends, a tab stays a tab and
  // the rest vanish, so an escaped carriage return before a line feed makes no second break.
  const plain = text.replace(/_x00([01][0-9a-f])_/gi, (_escape, code: string) =>
    ["0a", "0b"].includes(code.toLowerCase()) ? "\n" : code === "09" ? "\t" : "",
  );
  // `one_x000B_two` gives a run, a break and a run, all from the same look. A line end at the edge
  // of the text leaves an empty run beside its break.
  return plain.split("\n").flatMap((line, index): SlideRun[] => {
    const run: SlideRun = { type: "text", text: line, ...look };
    return index === 0 ? [run] : [readBreak(look), run];
  });
}

function readMath(container: XmlElement, source: BodySource): SlideMath[] {
  const block = child(container, "m:oMathPara");
  const equations = block ? equationsOf(block) : childrenOf(container, "m:oMath");
  const side = attribute(child(child(block, "m:oMathParaPr"), "m:jc"), "m:val");
  // The fallback is gathered from the whole container, so several equations share it. When it is
  // blank, each falls back on its own plain form.
  const stored = container.fallback?.map(allText).join("").trim();
  return equations.map((equation) => {
    // Of the letters' look an equation takes the size and a solid colour; other fills give it no
    // colour.
    const { nodes, look, color } = readEquationWithLook(equation, (letters) => {
      const { fontSize, fill } = readTextLook(child(letters, "a:rPr"), source.context);
      return { fontSize, color: fill?.fillType === "solid" ? fill.color : undefined };
    });
    return {
      type: "math",
      nodes,
      display: block !== undefined,
      ...((side === "left" || side === "right") && { side }),
      fontSize: look.fontSize,
      color,
      fallbackText: stored || plainEquation(equation),
    };
  });
}

/**
 * Doesn't go below an `a:t`; other elements add the text of their children in document order.
 */
function allText(element: XmlElement): string {
  return element.name === "a:t" ? element.text : element.children.map(allText).join("");
}
