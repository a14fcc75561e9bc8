// What pagination asks of the layout: measure this block here, lay out that story there.
// All that an answer depends on stands in the question, so that a page can be tried again
// without anything to undo.

import type { Block } from "@orvane/core/models/word-document";
import type { FloatScene, FlowRegistryDelta } from "../anchors/float-registry.ts";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import type { FlowCursor, FlowRoom } from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { NoteKind } from "../footnotes/note-layout-settings.ts";
import type { NotePages } from "../footnotes/note-numbers.ts";
import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { BodyLayoutInput, ParagraphBlockInput } from "../prepare/body-layout-input.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import type {
  BodyAcquisitionLocation,
  TableMeasurement,
  TableMeasureRequest,
  TablePlacement,
  TablePreparation,
} from "../tables/table-measurement.ts";
import type { PointPt } from "../text/rects.ts";
import type { ParagraphFieldRun } from "../text/runs/paragraph-run.ts";
import type { BookmarkPage, StyledTexts } from "../text/runs/text-environment.ts";
import type { PageNumber } from "./laid-out-page.ts";

/** What only a finished pass over the document can tell the next one. */
export interface PassFacts {
  readonly totalPages: number;
  /** How many pages each section has, by its occurrence. */
  readonly sectionPages: ReadonlyMap<string, number>;
  readonly bookmarkPages: ReadonlyMap<string, BookmarkPage>;
  readonly styledTexts: StyledTexts;
}

export interface LayoutSession {
  readonly input: BodyLayoutInput;
  /** The blocks of a header, a footer or a note. */
  blocksOf(source: StorySource): readonly Block[];
  measureParagraph(request: ParagraphMeasureRequest, scene: PageScene): ParagraphMeasurement;
  /** Does the long part of the next question in steps, between which a worker can answer others. */
  prepareTable(request: TablePreparation, scene: PageScene): Steps<void>;
  measureTable(request: TableMeasureRequest, scene: PageScene): TableMeasurement;
  layoutStory(request: StoryLayoutRequest, scene: PageScene, cut?: StoryCut): StoryPart;
}

/**
 * Hears of each field that shows something of all pages, and whether it stands in a header or
 * footer.
 */
export type OnAllPagesShown = (field: ParagraphFieldRun, isInBand: boolean) => void;

/** The page around a block, and what stands on it already. Replaced, never changed. */
export interface PageScene extends FloatScene {
  readonly pageIndex: number;
  readonly pageNumber: PageNumber;
  readonly sectionOccurrenceId: string;
  /** The first section of the document is 1. */
  readonly sectionNumber: number;
  readonly section: SectionLayout;
  /** The text is that of a header or footer. */
  readonly isInBand?: true;
  /**
   * The heights between which the page has room for text, if a header or footer reaches beyond
   * its margin.
   */
  readonly textSpan?: { readonly topPt: number; readonly endPt: number };
  /** The pages on which earlier notes stand. */
  readonly notePages: NotePages;
}

export interface ParagraphMeasureRequest {
  readonly input: ParagraphBlockInput;
  readonly location: BodyAcquisitionLocation;
  /** Lines are wanted down to here. Those below may be left out. */
  readonly depthPt: number;
  readonly suppressSpaceBefore: boolean;
  /** The paragraph goes on from here. What comes before stands on an earlier page. */
  readonly cursor?: ParagraphContinuation;
  /** Objects whose lines belong to the next column or page. */
  readonly deferredAnchorIds?: ReadonlySet<string>;
}
export interface ParagraphMeasurement {
  readonly layout: ParagraphNode;
  readonly blockExtentPt: number;
  /** Where the text goes on behind each line. A paragraph without them can't be cut. */
  readonly lineEnds?: readonly ParagraphContinuation[];
  /** Only text frames have it, since they don't stand in the flow. */
  readonly placement?: TablePlacement;
  /** How far the lower edge of a frame that stands in the text lies below the present place. */
  readonly framePt?: number;
  readonly flowRegistryDelta?: FlowRegistryDelta;
}

/** A story that does not flow: a header, a footer, a note, a separator, a text box. */
export interface StoryLayoutRequest extends TextBoxStoryRequest {
  /** The number of this note stands before its text. */
  readonly note?: { readonly kind: NoteKind; readonly id: string };
  /** The way from the story to the page, for objects that are anchored to the page. */
  readonly bandTranslationPt?: PointPt;
}

/** Where a page takes up a story that an earlier page began, and the room that it has for it. */
export interface StoryCut {
  readonly start: FlowCursor;
  readonly room: FlowRoom;
}
export interface StoryPart extends LaidOutStory {
  readonly next?: FlowCursor;
}
