// Blocks below each other, as the functions see them that fill a height with them: those of a
// story, a cell, or the text of a shape.

import type { Block } from "@orvane/core/models/word-document";
import type { PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { FloatScene } from "../anchors/float-registry.ts";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import type { FlowCursor, FlowRoom } from "../flow/flow-cursor.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphPlacement } from "../paragraph/paragraph-line-layout.ts";
import { buildFloatWrapExclusions } from "../paragraph/paragraph-wrap.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { ParagraphBlockInput } from "../prepare/body-layout-input.ts";
import type { FrameGroup } from "../prepare/frame-groups.ts";
import { standUpAmong } from "../prepare/line-direction.ts";
import type { StoryContext } from "../prepare/section-layout.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { FloatHints, PlacedNode } from "./early-floats.ts";
import type { FrameContents } from "./frame-contents.ts";
import type { PageScene, ParagraphMeasurement, StoryLayoutRequest } from "./layout-session.ts";
import { anchorFramesFrom, pageAnchorFrames } from "./page-anchor-frames.ts";
import type { ParagraphLayouter } from "./paragraph-layouter.ts";
import type { FlowingParagraph } from "./paragraph-request.ts";
import type { StoryTables } from "./story-tables.ts";
import { measureFrameMember } from "./text-frame.ts";

export interface FlowOptions
  extends Pick<StoryLayoutRequest, "note" | "noWrap" | "lines" | "bandTranslationPt" | "unplaced"> {
  readonly cell?: RectPt;
  /** Where the cell's text begins on the page. */
  readonly cellPt?: PointPt | undefined;
}

export interface Flow {
  readonly blocks: readonly Block[];
  readonly source: StorySource;
  readonly bounds: RectPt;
  readonly flowDomainId: string;
  readonly context: StoryContext;
  readonly scene: PageScene;
  readonly options: FlowOptions;
}

/** What the blocks of a flow leave to those below them. Each of them changes it. */
export interface FlowState {
  yPt: number;
  beside: FloatScene;
  readonly deferredAnchorIds: FloatHints["deferredAnchorIds"];
  previous?: ParagraphBlockInput | undefined;
  readonly environment: LayoutEnvironment;
}

/** What remembers the parts of a document that were laid out before. */
export interface FlowMemory {
  readonly compat: CompatSwitches;
  readonly paragraphs: ParagraphLayouter;
  readonly tables: StoryTables;
  readonly frameContents: FrameContents;
  layoutBox(request: TextBoxStoryRequest, scene: PageScene, originPt?: PointPt): LaidOutStory;
  mayTryAgain(scene: PageScene): boolean;
}

export interface BlockRoom extends FlowRoom {
  /** Floats before the block can have the room without it. */
  readonly isBesideFloats: boolean;
}

/** What became of a block. */
export type FilledBlock =
  /** The object stands beside the text that follows, and on the same page as that. */
  | { readonly kind: "float"; readonly placed: PlacedNode }
  /** Without a node, the block has no room here. `next` is where its rest begins. */
  | { readonly kind: "text"; readonly placed?: PlacedNode; readonly next?: FlowCursor };

export function anchorFramesOf({
  bounds,
  scene,
  options,
}: Pick<Flow, "bounds" | "scene" | "options">): PageAnchorFrames {
  const { bandTranslationPt: originPt, cell, lines } = options;
  const ofPage = pageAnchorFrames(scene);
  if (lines) {
    const room = cell ?? bounds;
    const { pageParity } = ofPage;
    const standUp = standUpAmong(lines);
    return { page: room, margin: room, column: room, pageParity, standUp, isTurnedRoom: true };
  }
  const frames = originPt ? anchorFramesFrom(ofPage, originPt) : ofPage;
  const { xPt, widthPt } = bounds;
  return cell ? frames : { ...frames, column: { ...frames.column, xPt, widthPt } };
}

export function sourceAt({ source }: Pick<Flow, "source">, blockIndex: number): StorySource {
  return { ...source, path: [...source.path, blockIndex] };
}

/** The height that the blocks before it have reached, and what stands there. */
type ReachedPlace = Pick<FlowState, "yPt" | "beside" | "environment">;

interface AskedParagraph extends Pick<FlowingParagraph, "paragraph" | "source" | "cursor"> {
  readonly placement: Pick<ParagraphPlacement, "startYPt" | "neededYPt" | "suppressSpaceBefore">;
}

/** A paragraph of the flow, as its layout is asked for it. */
export function flowingParagraph(
  flow: Omit<Flow, "source">,
  { environment, beside }: Omit<ReachedPlace, "yPt">,
  { placement, ...asked }: AskedParagraph,
  layoutBox: FlowMemory["layoutBox"],
): FlowingParagraph {
  const { blocks, bounds, flowDomainId, context: story, scene, options } = flow;
  const { cell, cellPt, noWrap, note, bandTranslationPt: originPt } = options;
  const unplaced = options.unplaced ?? (note && "down");
  return {
    ...asked,
    blocks,
    story,
    section: scene.section,
    flowDomainId,
    placement: { ...placement, paragraphXPt: bounds.xPt, availableWidthPt: bounds.widthPt, noWrap },
    environment,
    exclusions: buildFloatWrapExclusions(beside.floats),
    anchorCollisions: beside.drawingCollisions,
    anchorFrames: anchorFramesOf(flow),
    frozenAnchorFrames: beside.frozenAnchorFrames,
    cell,
    unplaced,
    cellPt,
    acquireCompleteStory: (box) => layoutBox({ ...box, unplaced }, scene, originPt),
  };
}

/** Undefined for a frame that no page can hold: its paragraphs stand in the text. */
export function framedParagraph(
  { bounds, scene, options }: Omit<Flow, "source">,
  { yPt, beside }: ReachedPlace,
  frame: FrameGroup,
  asked: FlowingParagraph,
  contents: FrameContents,
): ParagraphMeasurement | undefined {
  const { section, pageIndex, textSpan } = scene;
  const { floats, frozenAnchorFrames: frozen } = beside;
  const { bandTranslationPt: originPt } = options;
  const cursorPt = { xPt: bounds.xPt, yPt };
  const place = {
    availableBounds: bounds,
    cursorPt,
    section,
    pageIndex,
    floats,
    frozen,
    textSpan,
    originPt,
  };
  return measureFrameMember(frame, asked, place, contents);
}
