// Lays out stories: headers, notes, text boxes and the cells of tables. Tables of the body are
// measured here too, since their cells are stories.

import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import {
  endless,
  type FlowCursor,
  type FlowPart,
  type FlowRoom,
  flowStart,
} from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { holdsPageObjects } from "../paragraph/translate-nodes.ts";
import { linesInside } from "../prepare/line-direction.ts";
import type { StoryContainer, StoryContext } from "../prepare/section-layout.ts";
import { sheetOf } from "../prepare/vertical-section.ts";
import { mostOf } from "../tables/column-limits.ts";
import { layoutRowsAhead } from "../tables/cut-table.ts";
import { measureTable } from "../tables/measure-table.ts";
import type {
  TableMeasurement,
  TableMeasureRequest,
  TablePreparation,
} from "../tables/table-measurement.ts";
import { measureUprightTable } from "../tables/upright-table.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import { BoxStories } from "./box-stories.ts";
import { CellPlaces } from "./cell-places.ts";
import { fillFlow } from "./fill-flow.ts";
import { FrameContents } from "./frame-contents.ts";
import type { PageScene, StoryCut, StoryLayoutRequest, StoryPart } from "./layout-session.ts";
import type { ParagraphLayouter } from "./paragraph-layouter.ts";
import type { Flow, FlowMemory, FlowOptions } from "./story-flow.ts";
import { isPlacedByPage, objectsEndPt, objectsRisePt } from "./story-objects.ts";
import { type CellFlow, StoryTables, type StoryTablesParts } from "./story-tables.ts";

/**
 * The two members left out are supplied by the layouter itself, which owns the places of the cells
 * and fills them through its own flow.
 */
export interface StoryLayouterParts extends Omit<StoryTablesParts, "cellPlaces" | "fillCell"> {
  readonly paragraphs: ParagraphLayouter;
}

const wholeStory: StoryCut = { start: flowStart, room: endless };

/**
 * One record for all tables of the body, so that what is remembered by the identity of its story
 * can be found again.
 */
const bodyStory: StoryContext = { story: "body", containers: [] };

/** What is lifted by a larger share of the page leaves its note where it is. */
const MOST_RISE = 0.5;

/** The tries that one page may have beyond the first ones. */
const MOST_EXTRA_TRIES = 10_000;

/**
 * Headers, notes, boxes and cells are all filled through #fill, which hands fillFlow the shared
 * #memory. Through that memory a flow can come back here for the shapes and tables in it, whose
 * text is filled the same way, so calls nest as deep as the content does.
 */
export class StoryLayouter {
  readonly #parts: StoryLayouterParts;
  readonly #tables: StoryTables;
  readonly #boxes = new BoxStories();
  readonly #cellPlaces = new CellPlaces();
  readonly #environments = new StoryEnvironments();
  readonly #memory: FlowMemory;
  /** Shapes and tables inside each other, all of them moving, would ask without end. */
  #extraTries = { pageIndex: 0, left: MOST_EXTRA_TRIES };

  constructor(parts: StoryLayouterParts) {
    this.#parts = parts;
    // Filling a cell needs #memory, which is assigned only after this and itself holds the tables.
    // The closures break that circle, as long as no cell is filled before the constructor is done.
    this.#tables = new StoryTables({
      ...parts,
      cellPlaces: this.#cellPlaces,
      environmentOf: (scene) => this.#environments.of(parts.environmentOf(scene)),
      fillCell: (cell, start, room) => this.#fillCell(cell, start, room),
    });
    this.#memory = {
      compat: parts.source.options.compat,
      paragraphs: parts.paragraphs,
      tables: this.#tables,
      frameContents: new FrameContents(parts.paragraphs),
      layoutBox: (request, scene, originPt) => this.layoutBox(request, scene, originPt),
      mayTryAgain: (scene) => this.#mayTryAgain(scene),
    };
  }

  /** A part of it, where it has to be cut. */
  layout(
    request: StoryLayoutRequest,
    scene: PageScene,
    { start, room }: StoryCut = wholeStory,
  ): StoryPart {
    const { source, blocks, bounds, containerId: flowDomainId } = request;
    // A text box goes before a note, and a story that is neither has no container.
    const container: StoryContainer | undefined =
      source.story === "textbox" ? { kind: "textbox" } : request.note && { kind: "note" };
    const context = this.#parts.contexts.of(source, container ? [container] : []);
    const flow = { blocks, source, bounds, flowDomainId, context, scene, options: request };
    // Lowering moves the top and takes the same amount off the room, so the bottom edge stays: at
    // yPt 500 with a height of 100, 12 lower means 512 with 88 left. Each try begins at the same
    // cursor.
    const fill = (lowerPt: number) =>
      this.#cellPlaces.settle(
        () => {
          const lower = { ...flow, bounds: { ...bounds, yPt: bounds.yPt + lowerPt } };
          return this.#fill(lower, start, { ...room, heightPt: room.heightPt - lowerPt });
        },
        ({ blocks: filled }) => filled,
      );
    const first = fill(0);
    // What is lifted above a note would cover the one before it, or the text.
    const risePt = request.note ? objectsRisePt(first.blocks, bounds.yPt) : 0;
    // With a fresh height of 100, a rise of 12 is below the limit of 50, and the note is filled a
    // second time, 12 lower. From 50 on, the rise is ignored and the first result stands.
    const lowerPt = risePt < MOST_RISE * room.freshHeightPt ? risePt : 0;
    const { blocks: laidOut, next, ...part } = lowerPt > 0 ? fill(lowerPt) : first;
    // The lowering counts as height, since flowBounds still begins at the top that was asked for.
    const heightPt = part.heightPt + lowerPt;
    // The next note stands below this one, objects included.
    const advancePt = request.note ? Math.max(heightPt, mostOf(laidOut, objectsEndPt)) : heightPt;
    const flowBounds = { ...bounds, heightPt: advancePt };
    // The first test reads the blocks as given, so a cut part is marked even if the block placed
    // by the page stands in another part.
    const isBandDependent = blocks.some(isPlacedByPage) || laidOut.some(holdsPageObjects);
    return {
      source,
      blocks: laidOut,
      flowBounds,
      inkBounds: flowBounds,
      advancePt,
      ...(isBandDependent && { bandDependent: true }),
      diagnostics: [],
      next,
    };
  }

  /** The text of a shape. */
  layoutBox(request: TextBoxStoryRequest, outer: PageScene, originPt?: PointPt): LaidOutStory {
    // An upright box sees the section of the sheet. Its environment is asked for with this scene,
    // not with the outer one.
    const scene = request.isUpright ? { ...outer, section: sheetOf(outer.section) } : outer;
    const environment = this.#parts.environmentOf(scene);
    const own = { ...request, bandTranslationPt: originPt };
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
    const { earlierRooms, linkedText = "", bounds } = request;
    if (!earlierRooms) return this.layout(request, scene);
    const fill = (room: Pick<RectPt, "widthPt" | "heightPt">, start: FlowCursor) => {
      const { heightPt } = room;
      const cut = { start, room: { heightPt, freshHeightPt: heightPt, mustTake: true } };
      return this.layout({ ...request, bounds: { ...bounds, ...room } }, scene, cut);
    };
    // The earlier boxes are filled again only to learn where the text goes on from each of them.
    // Their blocks are dropped.
    let start = flowStart;
    for (const room of earlierRooms) {
      const { next } = fill(room, start);
      // The text ended in an earlier box, so this one is laid out without blocks.
      if (!next) return this.layout({ ...request, blocks: [] }, scene);
      start = next;
    }
    // What is left over is cut at the edge of the last box, as it is where a box stands alone.
    const isLast = this.#parts.source.lastBoxes.get(linkedText) === earlierRooms.length;
    // The number of earlier rooms is the index of this box. With two of them and a recorded last
    // box of 2, this is the last and takes all the rest. With 3, it is filled to its own height.
    return isLast ? this.layout(request, scene, { start, room: endless }) : fill(bounds, start);
  }

  *prepareTable({ input, location, cursor }: TablePreparation, scene: PageScene): Steps<void> {
    // In a vertical section nothing is done ahead, and the work is left to measureTable.
    if (scene.section.vertical) return;
    const { widthPt, heightPt } = location.availableBounds;
    const { table, source } = input;
    const asked = { table, source, widthPt, scene, context: bodyStory };
    // The request matches the one in measureTable. Change both together, or the rows laid out
    // ahead belong to another width or story than those measured.
    const acquired = yield* this.#tables.acquireInSteps(asked);
    const room = { heightPt, freshHeightPt: heightPt, mustTake: false };
    yield* layoutRowsAhead(acquired, room, cursor);
  }

  measureTable(request: TableMeasureRequest, scene: PageScene): TableMeasurement {
    const { input, location } = request;
    const { vertical } = scene.section;
    // In a vertical section, a table without a position of its own is measured against the sheet,
    // with no floats around it. The callback comes back to this method with that scene. A
    // positioned table goes straight on below.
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

  /**
   * Asking spends a try, so ask only where another one would follow. Boxes and flows of a page
   * draw on one allowance: the 10,000th call is still granted, the next is not. A call for a
   * different page starts afresh, also when it goes back to an earlier one.
   */
  #mayTryAgain({ pageIndex }: PageScene): boolean {
    if (this.#extraTries.pageIndex !== pageIndex)
      this.#extraTries = { pageIndex, left: MOST_EXTRA_TRIES };
    this.#extraTries.left -= 1;
    return this.#extraTries.left >= 0;
  }

  #fill(flow: Flow, start: FlowCursor, room: FlowRoom): FlowPart {
    const page = this.#parts.environmentOf(flow.scene);
    const environment = this.#environments.of(page, flow.options);
    return fillFlow(flow, environment, start, room, this.#memory);
  }

  #fillCell(cell: CellFlow, start: FlowCursor, room: FlowRoom) {
    const { blocks, at, context, scene, originPt, lines } = cell;
    const { source, widthPt, heightPt } = at;
    // A cell's text is laid out from 0, 0. The bounds have no height of their own; the height of
    // the cell is told through `cell` in the options.
    const bounds = { xPt: 0, yPt: 0, widthPt, heightPt: 0 };
    const flowDomainId = sourceKey(source);
    const options: FlowOptions = {
      unplaced: "anywhere",
      lines,
      cell: { ...bounds, heightPt },
      cellPt: this.#cellPlaces.of(flowDomainId),
      bandTranslationPt: originPt,
    };
    const flow = { blocks, source, bounds, flowDomainId, context, scene, options };
    const part = this.#fill(flow, start, room);
    // An object that ends at 80 beside text that ends at 50 makes the part 80 high. Ends can be
    // taken as heights because the bounds begin at 0.
    return { ...part, heightPt: Math.max(part.heightPt, mostOf(part.blocks, objectsEndPt)) };
  }
}

/** The environment of a page, as the text of its stories sees it. */
class StoryEnvironments {
  /** One record for each page, so that what was laid out there is found again. */
  readonly #known = new WeakMap<LayoutEnvironment, LayoutEnvironment>();

  /**
   * Without a note or lines, the same page gives the same record each time. With either, each call
   * builds a new one.
   */
  of(page: LayoutEnvironment, options: FlowOptions = {}): LayoutEnvironment {
    return insideFlow(this.#outsideBody(page), options);
  }

  #outsideBody(page: LayoutEnvironment): LayoutEnvironment {
    const known = this.#known.get(page);
    if (known) return known;
    // The record of the page keeps this key; only the copy for stories goes without it.
    const { closingPairRootSource: _body, ...own } = page;
    this.#known.set(page, own);
    return own;
  }
}

function insideFlow(
  environment: LayoutEnvironment,
  { note, lines }: FlowOptions,
): LayoutEnvironment {
  // Lines go first: a flow that has both gets their direction, and nothing about the note is added
  // here.
  if (lines) return { ...environment, ...linesInside(lines) };
  if (!note) return environment;
  const { kind, id } = note;
  const { noteNumbers, noteNumbering } = environment;
  const key = `${kind}:${id}`;
  const number = noteNumbers.get(key);
  // A format kept for this one note replaces the numbering of its whole kind, starting at 1, but
  // only in the environment that this note sees.
  const format = noteNumbering?.formats?.get(key);
  return {
    ...environment,
    noteReferenceNumber: number,
    ...(noteNumbering &&
      format && { noteNumbering: { ...noteNumbering, [kind]: { format, start: 1 } } }),
  };
}
