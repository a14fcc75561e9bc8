// Stacks the blocks of a story below each other: headers, notes, text boxes and the cells
// of tables. Tables of the body are measured here too, since their cells are stories.

import type { Block } from "@orvane/core/models/word-document";
import type { TablePosition } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import { isHiddenParagraph } from "../blocks/anchor-carriers.ts";
import type { ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import { buildParagraphBlockInput } from "../blocks/body-sequence.ts";
import { type FrameGroup, groupFrameParagraphs } from "../blocks/frame-groups.ts";
import { joinBoxes } from "../blocks/joined-boxes.ts";
import { paragraphGap } from "../blocks/paragraph-gap.ts";
import type {
  LayoutEnvironment,
  ParagraphLayoutRequest,
} from "../blocks/paragraph-layout-request.ts";
import type { BlockNode, ParagraphNode } from "../blocks/paragraph-node.ts";
import { spacesOf } from "../blocks/paragraph-spaces.ts";
import { buildFloatWrapExclusions } from "../blocks/paragraph-wrap.ts";
import { resolveParagraphLineContext } from "../blocks/resolve-line-context.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import type { StoryContainer, StoryContext } from "../blocks/section-layout.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { holdsPageObjects } from "../blocks/translate-nodes.ts";
import { sheetOf } from "../blocks/vertical-section.ts";
import { fits, lineEndPt } from "../flow/fit-lines.ts";
import {
  endless,
  type FlowCursor,
  type FlowPart,
  type FlowRoom,
  flowStart,
  type TableCursor,
} from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { AcquiredTable } from "../tables/acquire-table.ts";
import { assembleFragment } from "../tables/assemble-fragment.ts";
import { mostOf } from "../tables/column-limits.ts";
import { cutTable, layoutRowsAhead, type TableCut } from "../tables/cut-table.ts";
import { clearOf } from "../tables/keep-clear.ts";
import { measureTable } from "../tables/measure-table.ts";
import { floatInStory, type StoryFloat } from "../tables/story-floats.ts";
import type {
  TableMeasurement,
  TableMeasureRequest,
  TablePreparation,
} from "../tables/table-measurement.ts";
import { measureUprightTable } from "../tables/upright-table.ts";
import type { Point, Rect } from "../text/rects.ts";
import { paragraphBorderEdgesOf } from "./border-edges.ts";
import { BoxStories } from "./box-stories.ts";
import { CellPlaces } from "./cell-places.ts";
import { fitParagraph } from "./fit-paragraph.ts";
import { FrameContents, type LayoutMember } from "./frame-contents.ts";
import type { PageScene, StoryCut, StoryLayoutRequest, StoryPart } from "./layout-session.ts";
import type { LayoutSource } from "./layout-source.ts";
import { anchorFramesFrom, pageAnchorFrames } from "./page-anchor-frames.ts";
import { type ParagraphLayouter, paragraphAcquisitionInput } from "./paragraph-layouter.ts";
import type { StoryContexts } from "./story-contexts.ts";
import {
  type EarlyObjects,
  isPlacedByPage,
  noEarlyObjects,
  objectsEndPt,
  placeInStory,
  withObjectsOverText,
} from "./story-objects.ts";
import { type CellFlow, StoryTables } from "./story-tables.ts";
import { type FrameBlocker, measureFrameMember } from "./text-frame.ts";

export interface StoryLayouterParts {
  readonly source: LayoutSource;
  readonly paragraphs: ParagraphLayouter;
  readonly contexts: StoryContexts;
  readonly environmentOf: (scene: PageScene) => LayoutEnvironment;
}

interface FlowOptions
  extends Pick<
    StoryLayoutRequest,
    "note" | "noWrap" | "verticalFrameLines" | "bandTranslationPt" | "unplaced"
  > {
  /** East Asian characters stand upright in lines that run downwards. */
  readonly isUpright?: boolean;
  readonly cell?: Rect;
  /** Where the cell's text begins on the page. */
  readonly cellPt?: Point | undefined;
}

/** What the blocks of a flow leave to those below them. */
interface FlowState {
  yPt: number;
  exclusions: ParagraphLayoutRequest["exclusions"];
  collisions: ParagraphLayoutRequest["anchorCollisions"];
  /** Frames and tables that no frame may cover. */
  floats: readonly FrameBlocker[];
  previous?: ParagraphBlockInput | undefined;
  readonly environment: LayoutEnvironment;
}

const wholeStory: StoryCut = { start: flowStart, room: endless };

const bodyStory: StoryContext = { story: "body", containers: [] };

/** Blocks below each other: a story, a cell, the text of a shape. */
interface Flow {
  readonly blocks: readonly Block[];
  readonly source: StorySource;
  readonly bounds: Rect;
  readonly flowDomainId: string;
  readonly context: StoryContext;
  readonly scene: PageScene;
  readonly options: FlowOptions;
  readonly early: EarlyObjects;
}

/**
 * Objects and text can push each other on for ever. After so many tries, the last result is
 * kept.
 */
const MOST_FILLS = 4;
/** The tries that one page may have beyond the first ones. */
const MOST_EXTRA_TRIES = 10_000;
const LEAST_ROW_PT = 0.1;

export class StoryLayouter {
  readonly #parts: StoryLayouterParts;
  readonly #tables: StoryTables;
  readonly #frameContents = new FrameContents();
  readonly #boxes = new BoxStories();
  readonly #cellPlaces = new CellPlaces();
  readonly #environments = new WeakMap<LayoutEnvironment, LayoutEnvironment>();
  /** Shapes and tables inside each other, all of them moving, would ask without end. */
  #extraTries = { pageIndex: 0, left: MOST_EXTRA_TRIES };

  constructor(parts: StoryLayouterParts) {
    this.#parts = parts;
    this.#tables = new StoryTables({
      source: parts.source,
      contexts: parts.contexts,
      cellPlaces: this.#cellPlaces,
      environmentOf: (scene) => this.#environment(scene, {}),
      fillCell: (cell, start, room) => this.#fillCell(cell, start, room),
    });
  }

  /** A part of it, where it has to be cut. */
  layout(
    request: StoryLayoutRequest,
    scene: PageScene,
    { start, room }: StoryCut = wholeStory,
  ): StoryPart {
    const { source, blocks, bounds, containerId: flowDomainId } = request;
    const container: StoryContainer | undefined =
      source.story === "textbox" ? { kind: "textbox" } : request.note && { kind: "note" };
    const context = this.#parts.contexts.of(source, container ? [container] : []);
    const flow = { blocks, source, bounds, flowDomainId, context, scene, options: request };
    const fill = () => this.#fillClear(flow, start, room);
    const part = this.#cellPlaces.settle(fill, (filled) => filled.blocks);
    const { blocks: laidOut, heightPt, next } = part;
    // The next note stands below this one, objects included.
    const advancePt = request.note ? Math.max(heightPt, mostOf(laidOut, objectsEndPt)) : heightPt;
    const flowBounds = { ...bounds, heightPt: advancePt };
    const isBandDependent = blocks.some(isPlacedByPage) || laidOut.some(holdsPageObjects);
    return {
      source,
      blocks: laidOut,
      flowBounds,
      inkBounds: flowBounds,
      advancePt,
      ...(isBandDependent && { bandDependent: true }),
      diagnostics: [],
      ...(next && { next }),
    };
  }

  /** The text of a shape. */
  layoutBox(request: TextBoxStoryRequest, outer: PageScene, originPt?: Point): LaidOutStory {
    const scene = request.isUpright ? { ...outer, section: sheetOf(outer.section) } : outer;
    const environment = this.#parts.environmentOf(scene);
    const own = { ...request, ...(originPt && { bandTranslationPt: originPt }) };
    return this.#boxes.of(
      { request, scene, environment, originPt },
      {
        layOut: () => this.#layoutLinked(own, scene),
        mayTryAgain: () => this.#mayTryAgain(scene),
      },
    );
  }

  /** A text can run through several boxes. This lays out the part that stands in one of them. */
  #layoutLinked(request: StoryLayoutRequest, scene: PageScene): LaidOutStory {
    const { earlierRooms, bounds } = request;
    if (!earlierRooms) return this.layout(request, scene);
    const fill = (room: Pick<Rect, "widthPt" | "heightPt">, start: FlowCursor) => {
      const { heightPt } = room;
      const cut = { start, room: { heightPt, freshHeightPt: heightPt, mustTake: true } };
      return this.layout({ ...request, bounds: { ...bounds, ...room } }, scene, cut);
    };
    let start = flowStart;
    for (const room of earlierRooms) {
      const { next } = fill(room, start);
      if (!next) return this.layout({ ...request, blocks: [] }, scene);
      start = next;
    }
    return fill(bounds, start);
  }

  *prepareTable({ input, location, cursor }: TablePreparation, scene: PageScene): Steps<void> {
    if (scene.section.vertical) return;
    const { widthPt, heightPt } = location.availableBounds;
    const { table, source } = input;
    const asked = { table, source, widthPt, scene, context: bodyStory };
    const acquired = yield* this.#tables.acquireInSteps(asked);
    const room = { heightPt, freshHeightPt: heightPt, mustTake: false };
    yield* layoutRowsAhead(acquired, room, cursor);
  }

  measureTable(request: TableMeasureRequest, scene: PageScene): TableMeasurement {
    const { input, location } = request;
    const { vertical } = scene.section;
    if (vertical && !input.table.tblpPr) {
      const alone = {
        ...scene,
        section: vertical.sheet,
        floats: [],
        frozenAnchorFrames: new Map(),
      };
      return measureUprightTable(request, (upright) => this.measureTable(upright, alone));
    }
    const { table, source } = input;
    const { widthPt } = location.availableBounds;
    const measure = () => {
      const asked = { table, source, widthPt, scene, context: bodyStory };
      const acquired = this.#tables.acquire(asked);
      return measureTable(acquired, request, scene);
    };
    return this.#cellPlaces.settle(measure, ({ layout }) => [layout]);
  }

  #mayTryAgain({ pageIndex }: PageScene): boolean {
    if (this.#extraTries.pageIndex !== pageIndex)
      this.#extraTries = { pageIndex, left: MOST_EXTRA_TRIES };
    this.#extraTries.left -= 1;
    return this.#extraTries.left >= 0;
  }

  /** Text also flows around objects that hang on later text. */
  #fillClear(flow: Omit<Flow, "early">, start: FlowCursor, room: FlowRoom): FlowPart {
    let early = noEarlyObjects;
    for (let tries = 1; ; tries += 1) {
      const part = this.#fill({ ...flow, early }, start, room);
      const found = withObjectsOverText(early, part.blocks);
      if (found === early || tries === MOST_FILLS || !this.#mayTryAgain(flow.scene)) return part;
      early = found;
    }
  }

  /** The one way to fill a height with blocks; tables cut their cells by it. */
  #fill(flow: Flow, start: FlowCursor, room: FlowRoom): FlowPart {
    const { blocks, bounds, scene } = flow;
    const laidOut: BlockNode[] = [];
    const state: FlowState = {
      yPt: bounds.yPt,
      exclusions: flow.early.exclusions,
      collisions: [],
      floats: [],
      environment: this.#own(flow),
    };
    const frames = framesOf(flow);
    const part = (next?: FlowCursor): FlowPart => ({
      blocks: joinBoxes(laidOut),
      heightPt: Math.max(0, state.yPt - bounds.yPt),
      ...(next && { next }),
    });
    // Floats stand on the page of the text behind them.
    let settledCount = 0;
    let firstFloat: FlowCursor | undefined;
    const settle = (node: BlockNode) => {
      laidOut.push(node);
      settledCount = laidOut.length;
      firstFloat = undefined;
    };
    const goOnWith = (cursor: FlowCursor): FlowPart => {
      // Those that leave no room for any text have the page to themselves.
      if (room.mustTake && settledCount === 0) return part(cursor);
      laidOut.length = settledCount;
      return part(firstFloat ?? cursor);
    };
    for (let blockIndex = start.blockIndex; blockIndex < blocks.length; blockIndex += 1) {
      const block = blocks[blockIndex]!;
      const cursor = blockIndex === start.blockIndex ? start : { blockIndex };
      const left: FlowRoom = {
        heightPt: room.heightPt - (state.yPt - bounds.yPt),
        freshHeightPt: room.freshHeightPt,
        mustTake: room.mustTake && settledCount === 0,
      };
      if (block.type === "table") {
        const source = { ...flow.source, path: [...flow.source.path, blockIndex] };
        const { bandTranslationPt: originPt } = flow.options;
        const { context } = flow;
        const { widthPt } = bounds;
        const asked = { table: block, source, widthPt, scene, context, originPt };
        const acquired = this.#tables.acquire(asked);
        const position = cursor.table ? undefined : placeInStory(block, context);
        const float = position && floatTable(flow, state, acquired, position, room);
        if (float) {
          firstFloat ??= cursor;
          state.exclusions = [...state.exclusions, ...float.exclusions];
          const { id: occurrenceId, flowBounds } = float.node;
          state.floats = [...state.floats, { kind: "table", occurrenceId, bounds: flowBounds }];
          const hasRoom = fits(objectsEndPt(float.node) - bounds.yPt, room.heightPt);
          if (!hasRoom && !left.mustTake) return goOnWith(cursor);
          laidOut.push(float.node);
          continue;
        }
        const { fragment, next } = this.#cutClearOfFloats(
          flow,
          state,
          acquired,
          { ...left, mustTake: left.mustTake && laidOut.length === 0 },
          cursor.table,
        );
        if (next && fragment.rows.length === 0) return goOnWith(cursor);
        settle(fragment);
        state.yPt += fragment.advancePt;
        state.previous = undefined;
        if (next) return part({ blockIndex, table: next });
      } else if (block.type === "paragraph") {
        if (isHiddenParagraph(block) && blockIndex < blocks.length - 1) continue;
        const frame = frames?.get(block);
        const framed = frame && this.#fillFrame(flow, state, frame, blockIndex);
        if (framed) {
          firstFloat ??= cursor;
          const hasRoom = fits(objectsEndPt(framed) - bounds.yPt, room.heightPt);
          if (!hasRoom && !left.mustTake) return goOnWith(cursor);
          laidOut.push(framed);
          continue;
        }
        const isBesideFloats = laidOut.length > settledCount;
        const { node, next } = this.#fillParagraph(
          flow,
          state,
          cursor,
          block,
          left,
          isBesideFloats,
        );
        if (node) settle(node);
        if (next) return node ? part(next) : goOnWith(next);
      }
    }
    return part();
  }

  /** Tables stand beside floats or begin below them, and are cut where they then end. */
  #cutClearOfFloats(
    { bounds, flowDomainId, scene }: Flow,
    state: FlowState,
    acquired: AcquiredTable,
    room: FlowRoom,
    cursor: TableCursor | undefined,
  ): TableCut {
    const { exclusions } = state;
    const endPt = state.yPt + room.heightPt;
    const place = () => ({ flowDomainId, origin: { xPt: bounds.xPt, yPt: state.yPt } });
    if (exclusions.length > 0) {
      const { flowBounds: start } = assembleFragment(acquired, [], [], place());
      state.yPt += clearOf({ ...start, heightPt: LEAST_ROW_PT }, exclusions) - start.yPt;
    }
    for (;;) {
      const cut = cutTable(acquired, { ...room, ...place(), heightPt: endPt - state.yPt }, cursor);
      const { flowBounds } = cut.fragment;
      const downPt = clearOf(flowBounds, exclusions) - flowBounds.yPt;
      if (!(downPt > 0) || !this.#mayTryAgain(scene)) return cut;
      state.yPt += downPt;
    }
  }

  /** It stands at its place, with the text that follows around it. */
  #fillFrame(
    flow: Flow,
    state: FlowState,
    frame: FrameGroup,
    index: number,
  ): ParagraphNode | undefined {
    const { bounds, scene, options } = flow;
    const { bandTranslationPt: originPt } = options;
    const { section, pageIndex } = scene;
    const cursorPt = { ...bounds, yPt: state.yPt };
    const { floats } = state;
    const place = { availableBounds: bounds, cursorPt, section, pageIndex, floats };
    const layoutMember: LayoutMember = ({ index: blockIndex, paragraph }, widthPt) => {
      const bounds = { xPt: 0, yPt: 0, widthPt, heightPt: 0 };
      const alone = { ...flow, bounds, early: noEarlyObjects };
      const { environment } = state;
      const own: FlowState = { yPt: 0, exclusions: [], collisions: [], floats: [], environment };
      return this.#fillParagraph(alone, own, { blockIndex }, paragraph, endless).node!;
    };
    const within = [state.environment, section, flow.flowDomainId];
    const framed = measureFrameMember(
      frame,
      index,
      { ...place, ...(originPt && { originPt }) },
      (widthPt) => this.#frameContents.of(frame, widthPt, within, layoutMember),
    );
    const added = framed?.flowRegistryDelta?.floats ?? [];
    state.floats = [...floats, ...added];
    const { wrap, vAnchor } = frame.framePr;
    // Text of a footer ignores what its page holds, unless it is asked to flow around it.
    const isIgnored = flow.source.story === "footer" && wrap === "none" && vAnchor !== "text";
    if (!isIgnored) state.exclusions = [...state.exclusions, ...buildFloatWrapExclusions(added)];
    if (!framed) return undefined;
    const { layout, placement } = framed;
    return {
      ...layout,
      ...(placement && { sectionFlowOwnership: placement.sectionFlowOwnership }),
    };
  }

  #fillParagraph(
    flow: Flow,
    state: FlowState,
    cursor: FlowCursor,
    block: Paragraph,
    room: FlowRoom,
    isBesideFloats = false,
  ): { readonly node?: ParagraphNode; readonly next?: FlowCursor } {
    const { blocks, source, bounds, flowDomainId, context, scene, options, early } = flow;
    const { blockIndex, text } = cursor;
    const { options: settings } = this.#parts.source;
    const own = { ...source, path: [...source.path, blockIndex] };
    const input = buildParagraphBlockInput(block, own);
    const { previous } = state;
    let startYPt = state.yPt;
    if (previous) {
      const { additiveParagraphGap } = settings.compat;
      const gapPt = paragraphGap(spacesOf(previous), spacesOf(input), additiveParagraphGap);
      startYPt -= previous.spaceAfterPt + input.spaceBeforePt - gapPt;
    }
    const { cell, cellPt, noWrap, bandTranslationPt: originPt } = options;
    const unplaced = options.unplaced ?? (options.note && "down");
    const request: ParagraphLayoutRequest = {
      id: sourceKey(own),
      source: own,
      flowDomainId,
      ordinaryFlow: true,
      context: resolveParagraphLineContext(block, settings, scene.section, context),
      placement: {
        startYPt,
        paragraphXPt: bounds.xPt,
        availableWidthPt: bounds.widthPt,
        neededYPt: startYPt + neededHeight(room, input),
        suppressSpaceBefore: text !== undefined,
        ...(noWrap && { noWrap: true }),
      },
      environment: state.environment,
      exclusions: state.exclusions,
      anchorCollisions: state.collisions,
      anchorFrames: anchorFramesOf(flow),
      ...(early.places.size > 0 && { frozenAnchorFrames: early.places }),
      ...(cell && { cell }),
      ...(unplaced && { unplaced }),
      ...(cellPt && { cellPt }),
      acquireCompleteStory: (story: TextBoxStoryRequest) =>
        this.layoutBox({ ...story, unplaced }, scene, originPt),
      paragraphBorderEdges: paragraphBorderEdgesOf(
        blocks[blockIndex - 1],
        block,
        blocks[blockIndex + 1],
        false,
      ),
      ...(text && { continuesFromPrevious: true, sourceRangeStart: text.sourceRangeStart }),
    };
    const acquired = paragraphAcquisitionInput(block, own);
    const endPt = state.yPt + room.heightPt;
    const { node, next } = fitParagraph(
      cursor,
      input,
      { ...room, endPt, isBesideFloats },
      ({ suppressSpaceBefore, absentIds }) => {
        const placement = {
          ...request.placement,
          ...(suppressSpaceBefore && { suppressSpaceBefore }),
        };
        const changed = { ...request, placement, deferredAnchorIds: absentIds };
        return this.#parts.paragraphs.layout(acquired, changed, text);
      },
    );
    if (!node) return next ? { next } : {};
    const last = node.lines.at(-1);
    // The space below the last line ends with the room.
    const blockEndPt = startYPt + node.advancePt;
    state.yPt = Math.max(last ? lineEndPt(last) : startYPt, Math.min(blockEndPt, endPt));
    state.exclusions = node.exclusions;
    state.collisions = [...state.collisions, ...node.anchorCollisions];
    state.previous = input;
    return { node, ...(next && { next }) };
  }

  #own({ scene, options }: Flow): LayoutEnvironment {
    const environment = this.#environment(scene, options);
    return options.isUpright ? { ...environment, verticalCJK: true } : environment;
  }

  #environment(
    scene: PageScene,
    { note, verticalFrameLines }: Pick<StoryLayoutRequest, "note" | "verticalFrameLines">,
  ): LayoutEnvironment {
    const environment = this.#outsideBody(this.#parts.environmentOf(scene));
    if (verticalFrameLines)
      return { ...environment, verticalFrameLines, nonHorizontalContainerFlow: true };
    if (!note) return environment;
    const { noteNumbers, noteNumbering } = environment;
    const key = `${note.kind}:${note.id}`;
    const number = noteNumbers.get(key);
    const format = noteNumbering?.formats?.get(key);
    return {
      ...environment,
      ...(number !== undefined && { noteReferenceNumber: number }),
      ...(noteNumbering &&
        format && { noteNumbering: { ...noteNumbering, [note.kind]: { format, start: 1 } } }),
    };
  }

  /** One record for each page, so that what was laid out there is found again. */
  #outsideBody(environment: LayoutEnvironment): LayoutEnvironment {
    const known = this.#environments.get(environment);
    if (known) return known;
    const { closingPairRootSource: _body, ...own } = environment;
    this.#environments.set(environment, own);
    return own;
  }

  #fillCell({ blocks, at, context, scene, originPt }: CellFlow, start: FlowCursor, room: FlowRoom) {
    const { source, widthPt, heightPt, isUpright } = at;
    const bounds = { xPt: 0, yPt: 0, widthPt, heightPt: 0 };
    const flowDomainId = sourceKey(source);
    const options: FlowOptions = {
      unplaced: "anywhere",
      isUpright,
      cell: { ...bounds, heightPt },
      cellPt: this.#cellPlaces.of(flowDomainId),
      ...(originPt && { bandTranslationPt: originPt }),
    };
    const flow = { blocks, source, bounds, flowDomainId, context, scene, options };
    const part = this.#fillClear(flow, start, room);
    return { ...part, heightPt: Math.max(part.heightPt, mostOf(part.blocks, objectsEndPt)) };
  }
}

/** Whether a paragraph is kept together also depends on what an empty page offers. */
function neededHeight(room: FlowRoom, { keepLines }: ParagraphBlockInput): number {
  return keepLines ? Math.max(room.heightPt, room.freshHeightPt) : room.heightPt;
}

/** A cell is no place for frames. */
function framesOf({ blocks, options }: Flow): ReadonlyMap<Paragraph, FrameGroup> | undefined {
  const isShown = (paragraph: Paragraph, index: number) =>
    !isHiddenParagraph(paragraph) || index === blocks.length - 1;
  return options.cell ? undefined : groupFrameParagraphs(blocks, isShown);
}

function anchorFramesOf({ bounds, scene, options }: Flow): PageAnchorFrames {
  const { bandTranslationPt: originPt, cell } = options;
  const ofPage = pageAnchorFrames(scene.section, undefined, scene.pageIndex);
  const frames = originPt ? anchorFramesFrom(ofPage, originPt) : ofPage;
  const { xPt, widthPt } = bounds;
  return cell ? frames : { ...frames, column: { ...frames.column, xPt, widthPt } };
}

/** Undefined for one that no page can hold: it has to be cut, and stands in the text. */
function floatTable(
  flow: Flow,
  { yPt }: FlowState,
  acquired: AcquiredTable,
  position: TablePosition,
  { freshHeightPt }: FlowRoom,
): StoryFloat | undefined {
  const { bounds, flowDomainId, options } = flow;
  const room = { heightPt: freshHeightPt, freshHeightPt, mustTake: true };
  const place = { flowDomainId, origin: { ...bounds, yPt } };
  const { fragment, next } = cutTable(acquired, { ...room, ...place });
  if (next) return undefined;
  const frames = anchorFramesOf(flow);
  const { unplaced, cellPt } = options;
  const column = { ...bounds, yPt };
  const text = { column, frames, unplaced, cellPt };
  const float = floatInStory(acquired.table, position, fragment, text);
  const neededPt = Math.max(float.node.flowBounds.heightPt, objectsEndPt(float.node) - yPt);
  return fits(neededPt, freshHeightPt) ? float : undefined;
}
