// A paragraph's record: its look from all styles, its place in a list, its runs.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { LabelFormat, Numbering, Paragraph, Run } from "@orvane/core/models/word-text";
import { roundPoints } from "../../drawing/measures.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { ListLabel } from "../lists/list-counter.ts";
import type { ListLevel } from "../lists/numberings.ts";
import {
  countText,
  type ListPlace,
  type Neighbours,
  type OpenText,
  showsRuns,
} from "../lists/open-text.ts";
import type { Story } from "../story.ts";
import { DEFAULT_FONT_SIZE, fontFacts } from "../styles/font-facts.ts";
import {
  effectiveTabs,
  measureOf,
  type ParagraphLook,
  readFrame,
  readParagraphLook,
} from "../styles/paragraph-look.ts";
import { layRuns, plainRun, type RunLook, readRunLook } from "../styles/run-look.ts";
import type { ParagraphStyle } from "../styles/style-sheet.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import { plainColor } from "../styles/word-colours.ts";
import { endedFields } from "./fields.ts";
import { ParagraphContent } from "./paragraph-content.ts";
import { ParagraphReader } from "./paragraph-reader.ts";
import { revisionIn } from "./revisions.ts";

/** A paragraph whose mark is hidden goes on in the next one, which takes over its content. */
export interface CarriedContent {
  /**
   * The same object, not a copy: the next paragraph appends its runs behind those already here.
   */
  readonly content: ParagraphContent;
  /**
   * The first paragraph's label, kept because the joined text begins there.
   */
  readonly numbering: Numbering | undefined;
}

/**
 * What one paragraph leaves for the one behind it. If the mark is hidden, this can be handed on as
 * `carried` when the next one is read.
 */
export interface ReadParagraph extends CarriedContent {
  readonly record: Paragraph;
  /**
   * Also true when the paragraph ends inside a field's instruction, even if its mark is visible.
   */
  readonly isMarkHidden: boolean;
  readonly openText: OpenText | undefined;
}

interface ParagraphNeighbours extends Neighbours {
  readonly carried?: CarriedContent | undefined;
}

/**
 * Reads one paragraph in a fixed order: looks first, then the label, then the runs, and last the
 * record, which needs all of them. Paragraphs must come in the order of the document, since each
 * call moves the story's list counters and open fields on.
 */
export function readParagraph(
  element: XmlElement,
  story: Story,
  cascade: TextCascade,
  { carried, ...neighbours }: ParagraphNeighbours = {},
): ReadParagraph {
  const { styles, fonts } = story.document;
  const properties = child(element, "w:pPr");
  const direct = readParagraphLook(properties, story.part.drawing);
  const style = styles.paragraphStyle(direct.styleId);
  // A heading's style may be left on it, but no chapter and no page begins there.
  const isOnlySectionEnd =
    child(properties, "w:sectPr") !== undefined && !carried && !showsRuns(element);
  // Without a list no label is asked for, so the counter doesn't move for a paragraph that only
  // ends a section.
  const listPlace = isOnlySectionEnd ? { index: 0 } : findLevel(direct, style, story);
  const { list, level, index }: ListLevelPlace = listPlace;
  const look = cascade.paragraph(style, direct, level);

  const markDirect = readRunLook(child(properties, "w:rPr"), story.part.drawing);
  const mark = cascade.run(style, markDirect);
  // A mark that was inserted and then deleted is gone.
  const markChanges = ["w:del", "w:moveFrom", "w:ins", "w:moveTo"];
  const markRevision = revisionIn(child(properties, "w:rPr"), ...markChanges);
  const isEndDeleted = isDeletion(markRevision);
  const count = countText(element, isEndDeleted, listPlace, neighbours);
  // Neither a paragraph with a deleted mark nor one inside a deletion may use up a number. The
  // label is still asked for, and the counter is told not to count it.
  const isCounted = count.isCounted && !isDeletion(story.revision);
  const label =
    list && level ? story.lists.nextLabel(list, index, isCounted, mark.lang) : undefined;
  // A carried label wins over the paragraph's own, which has nonetheless been drawn from the
  // counter above.
  const numbering =
    carried?.numbering ??
    (level && label !== undefined ? readNumbering(level, index, label, mark, story) : undefined);

  const content = carried?.content ?? new ParagraphContent();
  const outlineLevel = isHeading(look) ? look.outlineLevel : undefined;
  // Filled on first demand and then kept, so the paragraph is searched at most once, and not at
  // all if no run asks.
  let ended: ReadonlySet<XmlElement> | undefined;
  const place = {
    story,
    content,
    paragraph: { ...listPlace, outlineLevel },
    cascade: (run: RunLook) => cascade.run(style, run),
    endedFields: () => (ended ??= endedFields(element)),
  };
  const reader = new ParagraphReader(place);
  // Marks left between paragraphs go before this one's own runs. The splice empties the list, so
  // that no later paragraph takes them again.
  reader.read(story.marksBetween.splice(0));
  reader.read(element.children, { revision: story.revision });

  // The look of text that states nothing itself, for the record's default font and size.
  const base = cascade.run(style, plainRun);
  const { fontFamily, fontFamilyEastAsia } = story.document.formats.of(base);
  // Paragraphs within an instruction are as little seen as its words.
  const field = story.fieldInCode;
  if (field) field.spansParagraphs = true;
  const isMarkHidden = mark.hidden === true || field !== undefined;
  // The runs include carried ones, so a hidden mark doesn't hide a paragraph that has taken over
  // visible text.
  const isHidden = isMarkHidden && !hasInk(content.runs);
  // Later entries override earlier ones: the page break is taken away after paragraphFormat has
  // set it, and must stay behind it.
  const record: Paragraph = {
    type: "paragraph",
    runs: content.runs,
    paragraphId: attribute(element, "w14:paraId"),
    styleId: style.id,
    ...content.marks,
    defaultFontSize: base.fontSize ?? DEFAULT_FONT_SIZE,
    defaultFontFamily: fontFamily,
    defaultFontFamilyEastAsia: fontFamilyEastAsia,
    paragraphMarkFontFacts: fontFacts(mark, fonts),
    paragraphMarkColor: plainColor(mark.color),
    markVanish: isHidden || undefined,
    markRevision,
    lookRevision: revisionIn(properties, "w:pPrChange"),
    ...paragraphFormat(look, story.document.characterWidth),
    ...(isOnlySectionEnd && { pageBreakBefore: undefined }),
    numbering: isHidden ? undefined : numbering,
  };
  // The numbering is returned even where the record leaves it out, so the paragraph that takes
  // over the content can show it.
  return { record, content, numbering, isMarkHidden, openText: count.openText };
}

interface ListLevelPlace extends ListPlace {
  readonly level?: ListLevel;
}

/**
 * What the paragraph states goes before its style. The level linked to the style counts only if
 * the paragraph names no list itself: with a list but no level of its own, it takes the style's
 * stated level, say 2, or else 0.
 */
function findLevel(direct: ParagraphLook, style: ParagraphStyle, story: Story): ListLevelPlace {
  const { numberings } = story.document;
  const fromStyle = style.fromNumbering;
  const id = direct.numberingId ?? fromStyle.numberingId;
  const list = numberings.list(id);
  const index =
    direct.listLevel ??
    (direct.numberingId === undefined ? numberings.levelOfStyle(id, style.id) : undefined) ??
    fromStyle.listLevel ??
    0;
  const level = list?.levels.get(index);
  // An unknown list or level gives the index alone, and the caller then makes no label.
  return level ? { list, level, index } : { index };
}

function readNumbering(
  level: ListLevel,
  index: number,
  { text, textWithoutDeleted }: ListLabel,
  mark: RunLook,
  story: Story,
): Numbering {
  // A label has no line under it, no colour behind it, and isn't hidden, because the
  // paragraph's mark is so.
  const ownOfMark = {
    underline: undefined,
    highlight: undefined,
    shading: undefined,
    hidden: undefined,
  };
  // The mark's look lies underneath and the level's on top, so a level can still bring its own
  // underline or be hidden itself.
  const look = layRuns({ ...mark, ...ownOfMark }, level.run);
  const facts = fontFacts(look, story.document.fonts);
  // A picture replaces the text, and a hidden label has neither. The record remains in both cases,
  // with an empty text.
  const picture = look.hidden ? undefined : level.picture;
  const hasText = !look.hidden && !picture;
  // The letters of a bullet are signs.
  const isWritten = level.format !== "bullet";
  // Defaults are left out: level 0, left alignment and a tab behind the label all become
  // undefined. Small capitals give way to full ones.
  return {
    text: hasText ? text : "",
    allCaps: (look.allCaps && isWritten) || undefined,
    smallCaps: (look.smallCaps && !look.allCaps && isWritten) || undefined,
    textWithoutDeleted: hasText ? textWithoutDeleted : undefined,
    level: index || undefined,
    fontFacts: facts,
    fontFamily: facts.fontFamily,
    fontFamilyEastAsia: facts.fontFamilyEastAsia,
    color: plainColor(look.color),
    colorAuto: look.color === "auto" || undefined,
    format: labelFormat(story.document.formats.of(look)),
    jc: level.alignment === "left" ? undefined : level.alignment,
    suff: level.suffix === "tab" ? undefined : level.suffix,
    ...(picture && {
      picBulletImagePath: picture.imagePath,
      picBulletMimeType: picture.mimeType,
      picBulletWidthPt: picture.widthPt,
      picBulletHeightPt: picture.heightPt,
    }),
  };
}

/** Most labels have none. */
function labelFormat(run: LabelFormat): LabelFormat | undefined {
  const { underline, underlineStyle, underlineColor, strikethrough, doubleStrikethrough } = run;
  const { highlight, background, vertAlign, position, charSpacing, charScale } = run;
  const lines = { underline, underlineStyle, underlineColor, strikethrough, doubleStrikethrough };
  const own = { ...lines, highlight, background, vertAlign, position, charSpacing, charScale };
  // A stated false counts as a value too; only a label with nothing stated goes without a format.
  return Object.values(own).some((value) => value !== undefined) ? own : undefined;
}

/** Where a document counts space in lines and has no grid. */
const LINE_HEIGHT = 12;

/**
 * Turns the look into the record's fields and leaves out whatever equals the default, so a missing
 * field means zero, off or, for the switches that are usually on, on.
 */
function paragraphFormat(look: ParagraphLook, characterWidth: number): Partial<Paragraph> {
  // Negative indents stay, as they reach into the margin. Only 0 becomes undefined.
  const indent = (measure: ParagraphLook["indentLeft"]) =>
    measureOf(measure, characterWidth) || undefined;
  // Space can't be negative: -6 is raised to 0, which is then left out.
  const space = (measure: ParagraphLook["spaceBefore"]) =>
    Math.max(0, measureOf(measure, LINE_HEIGHT) ?? 0) || undefined;
  // For switches that are on unless stated otherwise: true and undefined both vanish, and only
  // false is written.
  const offOnly = (value: boolean | undefined) => (value === false ? false : undefined);
  const tabStops = effectiveTabs(look.tabs);
  const { borders } = look;
  return {
    outlineLevel: isHeading(look) ? look.outlineLevel : undefined,
    alignment: look.alignment,
    bidi: look.bidi || undefined,
    indentLeft: indent(look.indentLeft),
    indentRight: indent(look.indentRight),
    indentFirst: indent(look.indentFirst),
    spaceBefore: space(look.spaceBefore),
    spaceAfter: space(look.spaceAfter),
    beforeAutospacing: look.beforeAutospacing || undefined,
    afterAutospacing: look.afterAutospacing || undefined,
    contextualSpacing: look.contextualSpacing || undefined,
    lineSpacing: readLineSpacing(look),
    pageBreakBefore: look.pageBreakBefore || undefined,
    keepNext: look.keepNext || undefined,
    keepLines: look.keepLines || undefined,
    widowControl: offOnly(look.widowControl),
    suppressLineNumbers: look.suppressLineNumbers || undefined,
    tabStops: tabStops.length > 0 ? tabStops : undefined,
    snapToGrid: offOnly(look.snapToGrid),
    adjustRightInd: offOnly(look.adjustRightInd),
    overflowPunct: offOnly(look.overflowPunct),
    wordWrap: offOnly(look.wordWrap),
    kinsoku: offOnly(look.kinsoku),
    autoSpaceDE: offOnly(look.autoSpaceDE),
    autoSpaceDN: offOnly(look.autoSpaceDN),
    framePr: readFrame(look),
    shading: look.shading?.color,
    borders: borders && Object.keys(borders).length > 0 ? borders : undefined,
  };
}

/**
 * Levels count from 0, so these are nine depths of heading. A 9 stands for body text in the file
 * format.
 */
const DEEPEST_HEADING = 8;

function isHeading({ outlineLevel }: ParagraphLook): boolean {
  return outlineLevel !== undefined && outlineLevel >= 0 && outlineLevel <= DEEPEST_HEADING;
}

/** Single lines are twelve points in the file, whatever the font. */
const SINGLE_LINE = 12;

/**
 * With the rule "auto" the value is a multiple of single lines: 18 becomes 18 / 12 = 1.5. Under
 * any other rule 18 stays a height in points. Without a height there is no spacing at all, even if
 * a rule is stated.
 */
function readLineSpacing(look: ParagraphLook): Paragraph["lineSpacing"] {
  const { lineHeight: height, lineRule: rule = "auto", isLineHeightStated } = look;
  if (height === undefined) return undefined;
  return {
    rule,
    value: rule === "auto" ? roundPoints(height / SINGLE_LINE) : height,
    ...(isLineHeightStated && { explicit: true }),
  };
}

/** Whether the runs leave any ink. */
export function hasInk(runs: readonly Run[]): boolean {
  // Breaks, tabs, fields and equations count, and so does a text of mere spaces. Only empty texts
  // and the hosts of anchors don't, and no runs at all give false.
  return runs.some((run) => run.type !== "anchorHost" && (run.type !== "text" || run.text !== ""));
}
