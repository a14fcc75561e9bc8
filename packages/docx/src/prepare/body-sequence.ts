// The body as a sequence of what pagination meets: blocks, breaks and new sections.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import type { Steps } from "../flow/steps.ts";
import { buildNoteLayoutSettingsInput } from "../footnotes/note-settings.ts";
import { NotesAtEnd } from "../footnotes/notes-at-end.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { startsPage } from "../tables/kept-rows.ts";
import { deriveCompatSwitches } from "../text/runs/compat-switches.ts";
import { DEFAULT_FONT_SIZE_PT } from "../text/segments/run-format.ts";
import { scopedOccurrenceId } from "./acquire-paragraph-input.ts";
import { isAnchorCarrier, isPassedOver, visibleBlocks } from "./anchor-carriers.ts";
import type { BodyLayoutInput, ParagraphBlockInput, SequenceEntry } from "./body-layout-input.ts";
import { buildBodySections } from "./body-sections.ts";

/**
 * After this many blocks the generator yields, so that a long body does not have to be built in
 * one go.
 */
const STEP_BLOCKS = 1000;

/** The document has to be prepared already. */
export function* buildBodyLayoutInput(document: DocModel): Steps<BodyLayoutInput> {
  const { body, settings, defaultBodyFontSize, __pageBackground: pageBackground } = document;
  // One more section than there are breaks, in the order of the text. The loop below relies on
  // this when it takes `section + 1` at a break.
  const sections = buildBodySections(document);
  const initialSection = sections[0];
  if (!initialSection) throw new Error("A document has at least one section");
  const noteLayoutSettings = buildNoteLayoutSettingsInput(document);
  // Gathers notes while the loop runs. It has to see the blocks in order, and hands out entries
  // when a section or the document ends.
  const notes = new NotesAtEnd(document, noteLayoutSettings);
  const sequence: SequenceEntry[] = [];
  const visibleBehind = visibleBlocks(body);
  let section = 0;
  for (const [index, block] of body.entries()) {
    const source: StorySource = { story: "body", storyInstance: "body", path: [index] };
    // Before the branch for breaks, while `section` still counts the section that the block stands
    // in.
    notes.collect(block, section);
    const next = block.type === "sectionBreak" ? sections[section + 1] : undefined;
    if (next) {
      // Notes kept for the end of a section go ahead of `begin-section`, otherwise they would fall
      // into the next one.
      for (const note of notes.endSection()) sequence.push(note);
      sequence.push({ kind: "begin-section", section: next });
      section += 1;
      continue;
    }
    const following = body[index + 1];
    // The mark of a section gets no line if the next section goes on upon the same page. `section`
    // still counts the section that ends, so the next one is at `section + 1`. Before a section
    // with another start the mark keeps its line.
    const isCollapsed =
      following?.type === "sectionBreak" &&
      sections[section + 1]?.startType === "continuous" &&
      isBareMark(block, body[index - 1]);
    // The paragraph leaves no block, but its source stays in the sequence.
    if (isCollapsed) sequence.push({ kind: "consume-source", source });
    else {
      // The next visible block is looked up only if this one is hidden, hence the function in
      // place of a value.
      const isHidden = isPassedOver(body, index);
      // A page break goes in front of the floats that stand directly before it, so that they move
      // on with their paragraph. With a paragraph, a frame and then a paragraph that starts a
      // page, the order becomes paragraph, break, frame, paragraph.
      for (const entry of entriesOf(block, source, isHidden, () => visibleBehind(index)))
        if (isBreakBefore(entry, block)) sequence.splice(startOfFloats(sequence), 0, entry);
        else sequence.push(entry);
    }
    if (index % STEP_BLOCKS === STEP_BLOCKS - 1) yield;
  }
  // Comes after the last block, since the last section has no break that would hand out its notes.
  for (const note of notes.endDocument()) sequence.push(note);
  return {
    compat: deriveCompatSwitches(settings),
    initialSection,
    sequence,
    noteLayoutSettings,
    outsideBorders: [
      ...(settings?.bordersDoNotSurroundHeader ? (["header"] as const) : []),
      ...(settings?.bordersDoNotSurroundFooter ? (["footer"] as const) : []),
    ],
    defaultBodyFontSizePt: defaultBodyFontSize ?? DEFAULT_FONT_SIZE_PT,
    pageBackground,
  };
}

/**
 * The break of a framed paragraph is left out: it is appended where it stands, and does not move
 * ahead of the frames before it.
 */
function isBreakBefore(entry: SequenceEntry, block: Block): boolean {
  const isFramed = block.type === "paragraph" && block.framePr !== undefined;
  return entry.kind === "authored-break" && entry.break === "pageBreakBefore" && !isFramed;
}

/** Frames and floating tables stand on the page of the paragraph behind them. */
function startOfFloats(sequence: readonly SequenceEntry[]): number {
  // Finds the last entry that is not a float. Passed sources do not count as a stop, so a hidden
  // paragraph between two frames does not part them. If nothing but floats and passed sources
  // stands there, the index is -1 and the result is 0, the start of the sequence.
  const last = sequence.findLastIndex((entry) => {
    if (entry.kind === "consume-source") return false;
    if (entry.kind !== "body-block") return true;
    const { block } = entry;
    return block.kind === "table" ? !block.table.tblpPr : !block.framed;
  });
  return last + 1;
}

/** It only ends its section, whose text the next one goes on with. */
function isBareMark(block: Block, previous: Block | undefined): boolean {
  // A mark that is the only paragraph of its section has to stay, or the section would have no
  // line at all.
  const isAlone = !previous || previous.type === "sectionBreak";
  return !isAlone && block.type === "paragraph" && block.runs.length === 0 && !hasOwnInk(block);
}

/**
 * Turns one block into one or two entries with the same source. Two come about only where a
 * paragraph or table starts a page: first the break, then the block.
 */
function entriesOf(
  block: Block,
  source: StorySource,
  isHidden: boolean,
  nextVisible: () => Block | undefined,
): SequenceEntry[] {
  const passing: SequenceEntry = { kind: "consume-source", source };
  const pageBreak: SequenceEntry = { kind: "authored-break", break: "pageBreakBefore", source };
  switch (block.type) {
    case "paragraph": {
      // A hidden paragraph gives no block, just its page break or its source.
      if (isHidden) return [keepsPageBreak(block, nextVisible()) ? pageBreak : passing];
      const input = buildParagraphBlockInput(block, source);
      const entry: SequenceEntry = { kind: "body-block", block: input };
      // Asks the input and not the block, because a paragraph that only carries anchors loses its
      // page break there.
      return input.pageBreakBefore ? [pageBreak, entry] : [entry];
    }
    case "table": {
      const input = { kind: "table", source, table: block } as const;
      const entry: SequenceEntry = { kind: "body-block", block: input };
      // The first row decides for the table. A floating table takes no break of its own.
      return startsPage(block.rows[0]) && !block.tblpPr ? [pageBreak, entry] : [entry];
    }
    case "pageBreak": {
      const { sameSourceParagraphAsPrevious: isFurther } = block;
      // The key is added only when it is set, so that an ordinary page break does not carry it.
      const further = isFurther && { sameSourceParagraphAsPrevious: isFurther };
      return [{ kind: "authored-break", break: "page", source, ...further }];
    }
    case "columnBreak": {
      // Text that stands before the column break in its line travels with the break, under the
      // same source.
      const { __leadingLine: line } = block;
      const leading = line && { leadingLine: buildParagraphBlockInput(line, source) };
      return [{ kind: "authored-break", break: "column", source, ...leading }];
    }
    // Other blocks leave only their source behind.
    default:
      return [passing];
  }
}

/** A hidden paragraph runs on into the next one, which decides about its page. */
function keepsPageBreak(hidden: Paragraph, next: Block | undefined): boolean {
  // An ordinary paragraph that follows decides with its own setting, and the hidden break is
  // dropped. A table or a frame cannot take the hidden paragraph in, so there the break stays.
  if (!hidden.pageBreakBefore || hidden.framePr) return false;
  return next?.type === "table" || (next?.type === "paragraph" && next.framePr?.framed === "frame");
}

/**
 * Settles the defaults that pagination needs. A paragraph that only carries anchors takes no space
 * before or after, starts no page and stays with the next one. Widow control is on unless it is
 * switched off expressly. A paragraph without runs counts as inkless if it has no ink of its own.
 */
export function buildParagraphBlockInput(
  paragraph: Paragraph,
  source: StorySource,
): ParagraphBlockInput {
  const { framePr, runs, styleId } = paragraph;
  const isCarrier = isAnchorCarrier(paragraph);
  // Drop caps are no text frames here, even if they are anchored to the text.
  const isTextFrame = framePr?.vAnchor === "text" && framePr.dropCap === "none";
  return {
    kind: "paragraph",
    source,
    paragraph,
    pageBreakBefore: paragraph.pageBreakBefore === true && !isCarrier,
    keepLines: paragraph.keepLines === true,
    keepNext: paragraph.keepNext === true || isCarrier,
    widowControl: paragraph.widowControl !== false,
    ...(framePr && { framed: framePr.framed }),
    ...(isTextFrame && { textFrameMember: true }),
    spaceBeforePt: isCarrier ? 0 : (paragraph.spaceBefore ?? 0),
    spaceAfterPt: isCarrier ? 0 : (paragraph.spaceAfter ?? 0),
    contextualSpacing: paragraph.contextualSpacing === true,
    styleId,
    inkless: !hasOwnInk(paragraph) && runs.every(isInkless),
    pageOwnedAnchorOccurrenceIds: [
      ...new Set(runs.flatMap((run) => pageOwnedAnchors(run, source))),
    ],
  };
}

/**
 * A paragraph can show something without any text. The sides are checked one by one, because a
 * `borders` object may be there with none of them set.
 */
function hasOwnInk({ numbering, shading, borders, commentMarks }: Paragraph): boolean {
  const hasBorder = Object.values(borders ?? {}).some((border) => border);
  return !!numbering || !!shading || hasBorder || !!commentMarks?.length;
}

function isInkless(run: Run): boolean {
  // Spaces show nothing by themselves, but an underline or a highlight makes them visible.
  if (run.type === "text") return run.text.trim() === "" && !run.underline && !run.highlight;
  return run.type === "break" || run.type === "anchorHost";
}

/** Objects whose place does not depend on their line, and that text flows around. */
function pageOwnedAnchors(run: Run, source: StorySource): string[] {
  const anchor = "__anchorAcquisition" in run ? run.__anchorAcquisition : undefined;
  // An object without wrapping does not push text aside, so it is left out whatever its place.
  if (!anchor || anchor.wrap.kind === "none") return [];
  // Both directions have to be free of the paragraph. An object placed across by the page but down
  // by its paragraph still moves with the text.
  const isPageOwned = isPageFrame(anchor.horizontal) && isPageFrame(anchor.vertical);
  return isPageOwned ? [scopedOccurrenceId(source, anchor.occurrenceId)] : [];
}

function isPageFrame({ relativeFrom, relativeFromStatus }: AnchorAcquisition["horizontal"]) {
  const isOwn =
    relativeFrom === "paragraph" || relativeFrom === "line" || relativeFrom === "character";
  // A frame of reference that is missing or was not read as valid does not count as the page's.
  return relativeFromStatus === "valid" && relativeFrom !== null && !isOwn;
}
