// A paragraph's own properties, resolved against its section and the story around it.

import { getOrMake } from "@orvane/core/get-or-make";
import type { Paragraph, TabStop } from "@orvane/core/models/word-text";
import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import type { DocumentLayoutOptions, ParagraphLineContext } from "../paragraph/line-context.ts";
import { hasEastAsianText } from "../prepare/document-options.ts";
import type { SectionLayout, StoryContext } from "../prepare/section-layout.ts";
import { justifiedAlignments, lineEndJustificationMode } from "../text/lines/line-edge-policy.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { LineGrid } from "../text/runs/text-environment.ts";

/**
 * One resolved context beside the section and story it was worked out for. Both are compared by
 * identity, so an equal copy of either counts as a different one, and the context is resolved
 * anew.
 */
interface KnownContext {
  readonly section: SectionLayout;
  readonly story: StoryContext;
  readonly context: ParagraphLineContext;
}
/** The latest first. One paragraph may stand for others that say the same in other stories. */
const known = new WeakMap<Paragraph, readonly KnownContext[]>();
/**
 * A hit does not move an entry to the front. The fifth pair of section and story for a paragraph
 * therefore pushes out the one resolved first, even if that one was used a moment ago.
 */
const REMEMBERED = 4;

/** The same record as long as section and story are the same. */
export function resolveParagraphLineContext(
  paragraph: Paragraph,
  options: DocumentLayoutOptions,
  section: SectionLayout,
  story: StoryContext,
): ParagraphLineContext {
  const contexts = known.get(paragraph) ?? [];
  const before = contexts.find((one) => one.section === section && one.story === story);
  if (before) return before.context;
  const context = resolveContext(paragraph, options, section, story);
  known.set(paragraph, [{ section, story, context }, ...contexts].slice(0, REMEMBERED));
  return context;
}

function resolveContext(
  paragraph: Paragraph,
  options: DocumentLayoutOptions,
  section: SectionLayout,
  story: StoryContext,
): ParagraphLineContext {
  const { compat, kinsoku, defaultTabPt, mathDefJc } = options;
  const { alignment, indentLeft = 0, indentRight = 0, lineSpacing } = paragraph;
  const inTable = story.containers.some(({ kind }) => kind === "tableCell");
  const inTextBox = story.containers.some(({ kind }) => kind === "textbox");
  const baseRtl = paragraph.bidi === true;
  const grid = lineGrid(paragraph, options, section, story, inTable);
  // The pitch is the size of the normal style plus the extra character space: 10 with -2 gives 8,
  // while 10 with -12 gives -2, which the check below turns away.
  const characterPitchPt = options.normalStyleFontSizePt + (section.grid.charSpacePt ?? 0);
  const alignsRightIndent =
    section.grid.kind === "linesAndChars" &&
    compat.gridRightIndentPitchAlignment &&
    characterPitchPt > 0 &&
    paragraph.adjustRightInd !== false &&
    !inTable;
  // Text boxes, frames, right-to-left text and sections with a grid are not admitted. As the grid
  // must be `none` here but `linesAndChars` above, a paragraph never has both an admitted hang and
  // a right indent set to the grid.
  const hang = lineEndJustificationMode({
    alignment: alignment ?? "start",
    inTable,
    profile: compat.cjkClosingMarkHangProfile,
    documentKinsokuEnabled: kinsoku.enabled,
    paragraphKinsokuOff: paragraph.kinsoku === false,
    isAdmitted:
      !inTextBox &&
      !paragraph.framePr &&
      paragraph.overflowPunct !== false &&
      !baseRtl &&
      section.textDirection === "lrTb" &&
      section.grid.kind === "none",
  });
  // Left and right change places in right-to-left text: an indentLeft of 36 without an indentRight
  // becomes 0 on the physical left and 36 on the physical right.
  return {
    grid,
    ...(alignsRightIndent && { rightIndentGridPitchPt: characterPitchPt }),
    physicalIndentLeftPt: baseRtl ? indentRight : indentLeft,
    physicalIndentRightPt: baseRtl ? indentLeft : indentRight,
    firstIndentPt: firstIndent(paragraph, baseRtl),
    lineSpacing,
    spaceBeforePt: paragraph.spaceBefore ?? 0,
    spaceAfterPt: paragraph.spaceAfter ?? 0,
    baseRtl,
    inTable,
    isJustified: justifiedAlignments.has(alignment),
    stretchLastLine: alignment === "distribute",
    tabStops: tabStops(paragraph, compat),
    defaultTabPt,
    hasRuby: paragraph.runs.some((run) => run.type === "text" && run.ruby !== undefined),
    hasEastAsianText: hasEastAsianText(paragraph),
    kinsoku: paragraph.kinsoku === false ? switchedOff(kinsoku) : kinsoku,
    overflowPunct: paragraph.overflowPunct !== false,
    wordWrap: paragraph.wordWrap !== false,
    runDirectionUnauthored: inTextBox,
    cjkClosingMarkHang: hang,
    endsAtHardBreak: paragraph.endsAtHardBreak === true,
    mathDefJc,
  };
}

const rulesSwitchedOff = new WeakMap<KinsokuRules, KinsokuRules>();

/**
 * The given rules are copied, not changed, since other paragraphs use the same record. One copy is
 * kept for each record, so paragraphs with kinsoku off share theirs too.
 */
function switchedOff(rules: KinsokuRules): KinsokuRules {
  return getOrMake(rulesSwitchedOff, rules, () => ({ ...rules, enabled: false }));
}

/**
 * Lines and characters are decided apart. In a header, `linesAndChars` loses its line pitch but
 * keeps its type and character space, whereas `lines` has nothing left and gives an empty grid.
 */
function lineGrid(
  { snapToGrid, lineSpacing }: Paragraph,
  { compat, normalStyleFontSizePt }: DocumentLayoutOptions,
  { grid }: SectionLayout,
  { story, headerFooterHosted }: StoryContext,
  inTable: boolean,
): LineGrid {
  const { kind, linePitchPt, charSpacePt = 0 } = grid;
  if (kind === "none") return {};
  const hasLines =
    (linePitchPt ?? 0) > 0 &&
    snapToGrid !== false &&
    lineSpacing?.rule !== "exact" &&
    (!inTable || compat.adjustLineHeightInTable) &&
    story !== "header" &&
    story !== "footer" &&
    !headerFooterHosted;
  const characterPitchPt = normalStyleFontSizePt + charSpacePt;
  const hasCharacters = kind !== "lines";
  if (!hasLines && !hasCharacters) return {};
  return {
    type: kind,
    ...(hasLines && linePitchPt !== undefined && { linePitchPt }),
    ...(hasCharacters && { charSpacePt, ...(characterPitchPt > 0 && { characterPitchPt }) }),
  };
}

/** Text that hangs has a stop where its other lines begin. */
function tabStops(
  { tabStops: own = [], indentLeft: pos = 0, indentFirst = 0 }: Paragraph,
  { noTabHangInd }: CompatSwitches,
): readonly TabStop[] {
  const isStop = !noTabHangInd && indentFirst < 0;
  if (!isStop || own.some((stop) => stop.pos === pos)) return own;
  // With indentLeft 36 and indentFirst -18, a left stop at 36 is added. It goes to the end of the
  // list, whatever the positions of the others. An own stop at exactly 36 stays the only one
  // there, with its own alignment.
  return [...own, { pos, alignment: "left" }];
}

/** A label in hanging right-to-left text makes its own room. */
function firstIndent({ numbering, indentFirst = 0 }: Paragraph, baseRtl: boolean): number {
  const hasLabel = !!numbering && (numbering.text !== "" || !!numbering.picBulletImagePath);
  const { suff = "tab" } = numbering ?? {};
  // With an indentFirst of -18, a right-to-left paragraph that has a label followed by a tab
  // begins at 0. Another suffix, an empty label without a picture, or left-to-right text keeps the
  // -18.
  return baseRtl && hasLabel && suff === "tab" && indentFirst < 0 ? 0 : indentFirst;
}
