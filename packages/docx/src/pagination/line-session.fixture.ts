// A layout session without fonts: a paragraph of n has n lines of 12 pt, and a page has
// room for ten. Enough to watch pages fill up.

import type { NoteKind, NoteSeparators } from "../footnotes/note-layout-settings.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSession, PassFacts, StoryPart } from "../layout/layout-session.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type {
  BodyLayoutInput,
  BodySectionOwner,
  ParagraphBlockInput,
  SequenceEntry,
} from "../prepare/body-layout-input.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { defaultCompatSwitches } from "../text/runs/compat-switches.ts";
import { paginateDocument } from "./paginate-document.ts";

/**
 * The step for stacking lines and also the divisor that tells how many lines of a note fit in a
 * given room.
 */
const LINE_PT = 12;

/**
 * Options for one paragraph. The two fields below go into the stubbed paragraph, from where
 * measureParagraph hands them to node; all others replace fields of the block.
 */
interface LineParagraph extends Partial<ParagraphBlockInput> {
  /** Lines refer to footnotes: the note's id, by the line's index. */
  readonly notes?: Readonly<Record<number, string>>;
  /** What each line has below its single height. */
  readonly overhangPt?: number;
}

/**
 * The line count travels as the only entry of the source's path, and measureParagraph reads it
 * back from there. A caller that replaces the source must therefore keep a count in path[0], or
 * the paragraph measures as having no lines.
 */
export function lines(name: string, count: number, options: LineParagraph = {}): SequenceEntry {
  const { notes = {}, overhangPt, ...rest } = options;
  const source = { story: "body", storyInstance: name, path: [count] } as const;
  const block: ParagraphBlockInput = {
    kind: "paragraph",
    source,
    paragraph: { type: "paragraph", runs: [], notes, overhangPt } as never,
    pageBreakBefore: false,
    keepLines: false,
    keepNext: false,
    widowControl: false,
    spaceBeforePt: 0,
    spaceAfterPt: 0,
    contextualSpacing: false,
    inkless: false,
    pageOwnedAnchorOccurrenceIds: [],
    ...rest,
  };
  return { kind: "body-block", block };
}

/**
 * The length isn't told here: layoutStory looks it up in noteLines by this id.
 */
export function endnote(id: string, isFirst = false): SequenceEntry {
  return { kind: "note", source: { story: "endnote", storyInstance: id, path: [] }, isFirst };
}

/**
 * Columns are given as a number and share the 200 pt between the margins with no gap. Two columns
 * start at 20 and 120 pt and are 100 pt wide each.
 */
export function section(
  id: string,
  changes: Partial<Omit<BodySectionOwner, "context">> & { readonly columns?: number } = {},
): BodySectionOwner {
  const { columns = 1, ...rest } = changes;
  // The height of 160 less two margins of 20 leaves 120 pt, which is exactly ten lines. Changing
  // the height or a margin changes the line count of full pages.
  const context: SectionLayout = {
    geometry: {
      pageWidth: 240,
      pageHeight: 160,
      marginTop: 20,
      marginRight: 20,
      marginBottom: 20,
      marginLeft: 20,
      headerDistance: 5,
      footerDistance: 5,
    },
    columns: Array.from({ length: columns }, (_, at) => ({
      xPt: 20 + (at * 200) / columns,
      wPt: 200 / columns,
    })),
    columnSeparator: false,
    grid: { kind: "none" },
    textDirection: "lrTb",
    sectionBidi: false,
    verticalAlignment: "top",
  };
  // Without header and footer stories the bands stay at the margins, so nothing takes room from
  // the ten lines.
  const none = { default: undefined, first: undefined, even: undefined };
  return {
    sectionOccurrenceId: id,
    index: 0,
    startType: "nextPage",
    context,
    pageNumbering: {},
    titlePage: false,
    evenAndOddHeaders: false,
    headers: none,
    footers: none,
    ...rest,
  };
}

export function begin(owner: BodySectionOwner): SequenceEntry {
  return { kind: "begin-section", section: owner };
}

/**
 * Whatever is given here besides noteLines replaces the default of the same name in lineSession,
 * as a whole and not merged.
 */
export interface LineDocument extends Partial<BodyLayoutInput> {
  readonly sequence: readonly SequenceEntry[];
  /** Lines of each footnote and endnote, by id. */
  readonly noteLines?: Readonly<Record<string, number>>;
}

/** Each page as the names of its paragraphs with the lines that stand there. */
export function pagesOf(document: LineDocument): string[] {
  const walk = paginateDocument((facts) => lineSession(document, facts), []);
  // The walk also yields steps that carry no page; those add nothing to the result.
  return [...walk].flatMap((fresh) => (fresh && "page" in fresh ? describe(fresh.page) : []));
}

/**
 * A body paragraph from "a" with ten lines reads "a10"; a node of another layer, with two lines
 * from "n", reads "(n2)". The count is that of the piece on this page, not of the whole paragraph.
 */
function describe({ roots }: LaidOutPage): string {
  const parts = roots.map(({ layer, node }) => {
    const { storyInstance } = node.source;
    const count = node.kind === "paragraph" ? node.lines.length : node.rows.length;
    return layer === "body" ? `${storyInstance}${count}` : `(${storyInstance}${count})`;
  });
  return parts.join(" ");
}

/**
 * The facts of a pass are ignored: the same document gives the same measurements in each pass.
 */
export function lineSession(document: LineDocument, _facts: PassFacts): LayoutSession {
  // The lengths of notes are no part of the layout input, so they are taken out before the rest is
  // spread over it.
  const { noteLines = {}, ...rest } = document;
  const numbering = { format: "decimal", start: 1, restart: "continuous" } as const;
  const input: BodyLayoutInput = {
    compat: defaultCompatSwitches,
    defaultBodyFontSizePt: 8,
    initialSection: section("first"),
    noteLayoutSettings: {
      footnotePosition: "pageBottom",
      endnotePosition: "docEnd",
      numbering: { footnote: numbering, endnote: numbering },
      sections: [],
      separators: { footnote: separators("footnote"), endnote: separators("endnote") },
    },
    ...rest,
  };
  return {
    input,
    // Stories have no blocks here, since layoutStory goes by the source alone.
    blocksOf: () => [],
    prepareTable: () => {
      throw new Error("Documents of lines have no tables");
    },
    measureTable: () => {
      throw new Error("Documents of lines have no tables");
    },
    // An offset counts lines, not characters. A paragraph of 12 that resumes at offset 10 has two
    // lines left, whose ends lie at 11 and 12; such an end is what a later call gets as its
    // cursor.
    measureParagraph({ input: block, location, suppressSpaceBefore, cursor }) {
      const from = cursor?.boundary.charOffset ?? 0;
      const total = (block.source.path[0] ?? 0) - from;
      // The space above belongs to the first piece, so a resumed paragraph doesn't repeat it.
      const beforePt = suppressSpaceBefore || from > 0 ? 0 : block.spaceBeforePt;
      const layout = node(block.source, total, location.cursorPt, beforePt, block.spaceAfterPt, {
        flowDomainId: location.flowDomainId,
        ...(block.paragraph as Pick<LineParagraph, "notes" | "overhangPt">),
        from,
      });
      return {
        layout,
        blockExtentPt: layout.advancePt,
        lineEnds: layout.lines.map((_, at) => ({
          boundary: { segIndex: 0, charOffset: from + at + 1 },
          sourceRangeStart: from + at + 1,
        })),
      };
    },
    // Lays out as many lines of a note as the room allows and says where the rest begins. A
    // separator has to be told apart first, or it would be taken for a note of one line.
    layoutStory({ source }, _scene, cut): StoryPart {
      if (source.storyInstance === SEPARATOR) return separatorPart(source);
      const from = cut?.start.text?.sourceRangeStart ?? 0;
      // A note that noteLines doesn't list has one line.
      const left = (noteLines[source.storyInstance] ?? 1) - from;
      // Without a cut, or with one that names no room, the note is laid out to its end.
      const { heightPt = Number.POSITIVE_INFINITY, mustTake = false } = cut?.room ?? {};
      // Only whole lines count: with 30 pt of room and four lines left, two fit. Negative room
      // counts as none.
      const fitting = Math.min(left, Math.floor(Math.max(0, heightPt) / LINE_PT));
      // A caller that must take something gets one line even where none fits, which keeps a long
      // note from standing still.
      const count = Math.max(fitting, mustTake ? 1 : 0);
      const block = node(source, count, { xPt: 0, yPt: 0 }, 0, 0);
      const { flowBounds } = block;
      const at = from + count;
      // The next call reads sourceRangeStart to resume, so it must hold the lines done so far, not
      // those of this piece alone.
      const text = { boundary: { segIndex: 0, charOffset: at }, sourceRangeStart: at };
      // A next is given only while lines remain; its absence means that the note is complete.
      // Where no line fits, there are no blocks, the advance is 0 and next points to the same
      // start.
      return {
        source,
        blocks: count > 0 ? [block] : [],
        flowBounds,
        inkBounds: flowBounds,
        advancePt: flowBounds.heightPt,
        diagnostics: [],
        ...(count < left && { next: { blockIndex: 0, text } }),
      };
    },
  };
}

/**
 * Reserved as a story name: a note with this id would be laid out as a separator.
 */
const SEPARATOR = "separator";

/**
 * Both separators are the same object, so a note that goes on costs as much room as one that
 * begins. No continuation notice is set, so none takes room either.
 */
function separators(story: NoteKind): NoteSeparators {
  const separator = {
    mark: "none",
    source: { story, storyInstance: SEPARATOR, path: [] },
  } as const;
  return { separator, continuationSeparator: separator };
}

/** Half a line's room, without a line. */
function separatorPart(source: StorySource): StoryPart {
  const bounds = { xPt: 0, yPt: 0, widthPt: 100, heightPt: LINE_PT / 2 };
  return {
    source,
    blocks: [],
    flowBounds: bounds,
    inkBounds: bounds,
    advancePt: bounds.heightPt,
    diagnostics: [],
  };
}

/**
 * Builds paragraphs and notes alike. From a top of 20 with 6 pt before, the third line stands at
 * 20 + 6 + 24 = 50 and its baseline at 59.
 */
function node(
  source: ParagraphNode["source"],
  count: number,
  { xPt, yPt }: { readonly xPt: number; readonly yPt: number },
  beforePt: number,
  afterPt: number,
  more: { flowDomainId?: string; from?: number } & Pick<LineParagraph, "notes" | "overhangPt"> = {},
): ParagraphNode {
  const { notes = {}, overhangPt, from = 0, flowDomainId = "story" } = more;
  const range = { start: 0, end: 1 };
  const retained = Array.from({ length: count }, (_, at): RetainedLine => {
    const bounds = { xPt, yPt: yPt + beforePt + at * LINE_PT, widthPt: 100, heightPt: LINE_PT };
    // Notes are keyed by the line's index in the whole paragraph. In a piece that starts at 10,
    // the second line looks up index 11.
    const id = notes[from + at];
    const host = { kind: "anchor-host", range, bounds, baselinePt: 0 } as const;
    const noteReference = id === undefined ? undefined : ({ kind: "footnote", id } as const);
    // The overhang is only recorded on the line; neither its advance nor the paragraph's height
    // grows by it.
    return {
      range,
      bounds,
      baselinePt: bounds.yPt + 9,
      advancePt: LINE_PT,
      ...(overhangPt && { pageEdgeOverhangPt: overhangPt }),
      placements: noteReference ? [{ ...host, noteReference }] : [],
    };
  });
  const heightPt = beforePt + count * LINE_PT + afterPt;
  const flowBounds = { xPt, yPt, widthPt: 100, heightPt };
  return {
    kind: "paragraph",
    id: source.storyInstance,
    source,
    flowDomainId,
    flowBounds,
    inkBounds: flowBounds,
    advancePt: heightPt,
    spacing: { beforePt, afterPt },
    contextualSpacing: false,
    lines: retained,
    continuation: { continuesFromPrevious: from > 0, continuesOnNext: false },
    borders: [],
    drawings: [],
    textBoxes: [],
    exclusions: [],
    anchorCollisions: [],
    anchorFrames: [],
  };
}
