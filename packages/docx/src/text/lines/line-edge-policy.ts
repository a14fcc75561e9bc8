// What happens at the end of a line: how far the line is stretched, whether a closing
// mark may stand beyond the margin, and how much room Arabic words keep for their
// lengthened strokes.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import { isBreakAnywhereCharacter } from "@orvane/core/text/wide-letters";
import type { ParagraphAcquisitionInput } from "../../paragraph/paragraph-acquisition-input.ts";
import type { CompatSwitches } from "../runs/compat-switches.ts";
import type { ParagraphRun } from "../runs/paragraph-run.ts";
import { hangingPunctuation } from "../segments/punctuation-sets.ts";
import type { FontSlot } from "../shaping/shaping-records.ts";
import type { ClosingMarkHang, KashidaLineFit } from "./line-records.ts";

type Alignment = Paragraph["alignment"];

export const justifiedAlignments: ReadonlySet<Alignment> = new Set([
  "both",
  "justify",
  "distribute",
  "lowKashida",
  "mediumKashida",
  "highKashida",
  "thaiDistribute",
]);

export interface JustificationRequest {
  readonly alignment?: Alignment;
  readonly isLastLine: boolean;
  readonly stretchLastLine: boolean;
  /**
   * The paragraph goes on behind a page break or column break, so that its last line here
   * is no last line.
   */
  readonly endsAtHardBreak: boolean;
  readonly doNotExpandShiftReturn: boolean;
  readonly lineEndJustificationBeforeMode15: boolean;
}

/** How a justified line is stretched; "word-or-centre" centres a line without gaps. */
export type JustificationMode = "word" | "character" | "word-or-centre";

export function justificationModeOf(
  request: JustificationRequest,
  endsWithBreak: boolean,
): JustificationMode | undefined {
  const { alignment, isLastLine, lineEndJustificationBeforeMode15: isBefore15 } = request;
  if (!endsWithBreak) {
    if (!isLastLine) return "word";
    if (request.endsAtHardBreak && alignment !== "distribute") {
      return isBefore15 ? "word" : undefined;
    }
  }
  if (alignment === "distribute" || (!alignment && request.stretchLastLine)) {
    return isBefore15 ? "character" : "word-or-centre";
  }
  if (!endsWithBreak || request.doNotExpandShiftReturn) return undefined;
  return alignment === "thaiDistribute" && !isBefore15 ? "character" : "word";
}

export interface ClosingMarkFacts {
  readonly alignment: Alignment;
  readonly isAdmitted: boolean;
  readonly inTable: boolean;
  readonly paragraphKinsokuOff: boolean;
  readonly documentKinsokuEnabled: boolean;
  readonly profile: CompatSwitches["cjkClosingMarkHangProfile"];
}

const startingTogether: ReadonlySet<Alignment> = new Set([
  "left",
  "start",
  "both",
  "justify",
  "distribute",
]);
const unstretched: ReadonlySet<Alignment> = new Set(["left", "start", "center", "right", "end"]);
const arabicOrThai: ReadonlySet<Alignment> = new Set([
  "lowKashida",
  "mediumKashida",
  "highKashida",
  "thaiDistribute",
]);

/** How many closing marks may hang past the line; undefined where the usual rules hold. */
export function lineEndJustificationMode(facts: ClosingMarkFacts): ClosingMarkHang | undefined {
  const { alignment, inTable, profile } = facts;
  if (!facts.isAdmitted) return undefined;
  const hasKinsoku = facts.documentKinsokuEnabled && !facts.paragraphKinsokuOff;
  if (hasKinsoku && profile !== "unmeasured" && unstretched.has(alignment)) {
    return inTable || profile === "mode15" ? "none" : "one";
  }
  if (arabicOrThai.has(alignment)) return "none";
  if (!startingTogether.has(alignment)) return undefined;
  return inTable ? "none" : "one";
}

/** The next character is looked up only where it decides. */
export function closingMarkHangBlocked(
  mode: ClosingMarkHang | undefined,
  character: string,
  nextCharacter: () => string | undefined,
  kinsoku: KinsokuRules,
  isVertical: boolean,
): boolean {
  if (!mode || isVertical || !isBreakAnywhereCharacter(character.codePointAt(0) ?? 0)) return false;
  if (mode === "none") return true;
  if (!kinsoku.enabled) return false;
  const next = nextCharacter()?.codePointAt(0);
  return next !== undefined && kinsoku.lineStartForbidden.has(next);
}

export interface OverflowFacts {
  readonly eastAsiaLanguage?: string;
  readonly bidiLanguage?: string;
  readonly slot: FontSlot;
  /** The run counts as East Asian, whatever its language. */
  readonly isEastAsianRun: boolean;
}

const rightToLeftLanguages: ReadonlySet<string> = new Set(
  "ar fa ur he iw yi ji ps sd ug dv syr ckb".split(" "),
);

/** Whether the mark, at the end of a line, may stand beyond the margin. */
export function isOverflowPunctuation(character: string, facts: OverflowFacts): boolean {
  const ofLanguage = hangingOfLanguage(facts.eastAsiaLanguage);
  if (ofLanguage) return ofLanguage.has(character);
  const bidi = (facts.bidiLanguage ?? "").toLowerCase().split(/[-_]/, 1)[0]!;
  const isLeftToRightComplex = facts.slot === "complexScript" && !rightToLeftLanguages.has(bidi);
  if (facts.isEastAsianRun || isLeftToRightComplex) {
    return hangingPunctuation.eastAsian.has(character);
  }
  const isLatin = facts.slot === "ascii" || facts.slot === "highAnsi";
  return isLatin && hangingPunctuation.latin.has(character);
}

function hangingOfLanguage(tag = ""): ReadonlySet<string> | undefined {
  const language = tag.toLowerCase();
  if (language.startsWith("ja")) return hangingPunctuation.japanese;
  if (language.startsWith("ko")) return hangingPunctuation.korean;
  if (!language.startsWith("zh")) return undefined;
  return /[-_](?:tw|hk|mo)(?![^-_])|hant/.test(language)
    ? hangingPunctuation.traditionalChinese
    : hangingPunctuation.simplifiedChinese;
}

export interface KashidaFacts {
  readonly alignment: Alignment;
  readonly compat: CompatSwitches;
  readonly baseRtl: boolean;
  readonly wordWrap: boolean;
}

/** Paragraphs of one plain Arabic run are fitted without a look at their visible ends. */
export function kashidaLineFitEligible(
  facts: KashidaFacts,
  paragraph: Pick<ParagraphAcquisitionInput, "numbering" | "complexFieldBoundaries">,
  runs: readonly ParagraphRun[],
  isHorizontal: boolean,
): boolean {
  const { alignment, compat, baseRtl, wordWrap } = facts;
  const [run] = runs;
  return (
    compat.kashidaLineFitMode15 &&
    baseRtl &&
    wordWrap &&
    (alignment === "mediumKashida" || alignment === "highKashida") &&
    isHorizontal &&
    !paragraph.numbering &&
    !paragraph.complexFieldBoundaries?.length &&
    runs.length === 1 &&
    run?.type === "text" &&
    !run.rtl &&
    !run.cs &&
    !run.ruby &&
    !run.rubyBaseContinuation &&
    !run.noteRef &&
    run.fitTextVal === undefined &&
    !run.optionalHyphen &&
    !run.noteSeparatorMarker &&
    !/[\t\r\n\u00ad\ufffc]/.test(run.text) &&
    /(?=\p{L})\p{Script=Arabic}/u.test(run.text)
  );
}

/** The far indent is that of the side where lines end. */
export function kashidaLineFit(facts: KashidaFacts, farIndentPt = 0): KashidaLineFit | undefined {
  const { kashidaLineFitMode15: isMode15 } = facts.compat;
  const rtlVisiblePrefix = facts.baseRtl && facts.wordWrap;
  const reserve = !isMode15 && farIndentPt < 0 ? 0 : reserveOf(facts.alignment);
  if (reserve === 0 && !rtlVisiblePrefix) return undefined;
  return isMode15
    ? { fraction: 1 - reserve, reserveShare: 0, rtlVisiblePrefix }
    : { fraction: 1, reserveShare: reserve, rtlVisiblePrefix };
}

function reserveOf(alignment: Alignment): number {
  if (alignment === "mediumKashida") return 0.1;
  return alignment === "highKashida" ? 0.2 : 0;
}
