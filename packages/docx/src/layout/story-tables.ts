// The tables of the body and of all stories, as their pages ask for them. Widths are measured
// once, in short steps, and hold for all pages; rows are laid out anew on each.

import type { Block } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { FlowCursor, FlowPart, FlowRoom } from "../flow/flow-cursor.ts";
import { finish, type Steps } from "../flow/steps.ts";
import { type IntrinsicWidths, measureIntrinsicWidths } from "../paragraph/intrinsic-widths.ts";
import type { ParagraphLineContext } from "../paragraph/line-context.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { paragraphAcquisitionInput } from "../prepare/acquire-paragraph-input.ts";
import type { AlikeParagraphs } from "../prepare/alike-paragraphs.ts";
import type { TurnedLines } from "../prepare/line-direction.ts";
import type { StoryContainer, StoryContext } from "../prepare/section-layout.ts";
import {
  type AcquiredTable,
  acquireTable,
  type CellBox,
  type TableGeometry,
  type TableHost,
  tableGeometry,
} from "../tables/acquire-table.ts";
import { reachesPage } from "../tables/reaches-page.ts";
import { isSamePoint, type PointPt } from "../text/rects.ts";
import type { CellPlaces } from "./cell-places.ts";
import type { PageScene } from "./layout-session.ts";
import type { LayoutSource } from "./layout-source.ts";
import { resolveParagraphLineContext } from "./resolve-line-context.ts";
import type { StoryContexts } from "./story-contexts.ts";

export interface AskedTable {
  readonly table: Table;
  readonly source: StorySource;
  readonly widthPt: number;
  readonly scene: PageScene;
  /** The text that the table stands in. */
  readonly context: StoryContext;
  /** Where the header or footer around the table begins on the page. */
  readonly originPt?: PointPt | undefined;
  readonly lines?: TurnedLines | undefined;
}

export interface CellFlow extends Pick<AskedTable, "scene" | "context" | "originPt" | "lines"> {
  readonly blocks: readonly Block[];
  readonly at: CellBox;
}

export interface StoryTablesParts {
  readonly source: LayoutSource;
  readonly alike: AlikeParagraphs;
  readonly contexts: StoryContexts;
  readonly cellPlaces: CellPlaces;
  readonly environmentOf: (scene: PageScene) => LayoutEnvironment;
  readonly fillCell: (cell: CellFlow, start: FlowCursor, room: FlowRoom) => FlowPart;
}

/** By the widths of column and page: a table may go on in another column. */
type Geometries = Map<string, TableGeometry>;

/** Of a paragraph, between lines that are set like these. */
interface KnownWidths extends IntrinsicWidths {
  readonly lines: ParagraphLineContext;
  readonly availablePt: number;
}

/** A table with the text that its page has laid out in it. */
interface FilledTable {
  readonly asked: AskedTable;
  readonly acquired: AcquiredTable;
  /** How often cells had found or changed their place. */
  readonly cellMoves: number;
}

interface PageTables {
  readonly pageIndex: number;
  readonly tables: Map<Table, FilledTable>;
}

/** While one page is tried, the next may be asked about, too. */
const MOST_PAGES = 3;

export class StoryTables {
  readonly #parts: StoryTablesParts;
  readonly #geometries = new WeakMap<Table, Geometries>();
  readonly #widths = new WeakMap<Paragraph, KnownWidths>();
  /** The latest first. */
  #pages: readonly PageTables[] = [];

  constructor(parts: StoryTablesParts) {
    this.#parts = parts;
  }

  acquire(asked: AskedTable): AcquiredTable {
    return finish(this.acquireInSteps(asked));
  }

  *acquireInSteps(all: AskedTable): Steps<AcquiredTable> {
    const { table, source, widthPt } = all;
    const asked = reachesPage(table) ? all : { ...all, originPt: undefined };
    const { tables } = this.#page(asked.scene);
    const known = tables.get(table);
    const cellMoves = reachesPage(table) ? this.#parts.cellPlaces.moves : 0;
    if (known?.cellMoves === cellMoves && isSamePlace(known.asked, asked)) return known.acquired;
    const host = this.#host(asked);
    const { pageWidthPt, besidePt } = host;
    const geometries: Geometries = this.#geometries.get(table) ?? new Map();
    const key = [widthPt, pageWidthPt, besidePt?.left, besidePt?.right].join();
    const geometry = geometries.get(key) ?? (yield* tableGeometry(table, source, widthPt, host));
    geometries.set(key, geometry);
    this.#geometries.set(table, geometries);
    const acquired = acquireTable(table, source, geometry, host);
    tables.set(table, { asked, acquired, cellMoves });
    return acquired;
  }

  #page({ pageIndex }: PageScene): PageTables {
    const known = this.#pages.find((page) => page.pageIndex === pageIndex);
    if (known) return known;
    const page: PageTables = { pageIndex, tables: new Map() };
    this.#pages = [page, ...this.#pages].slice(0, MOST_PAGES);
    return page;
  }

  #host({
    source,
    widthPt,
    scene,
    context: outer,
    originPt,
    lines: around,
  }: AskedTable): TableHost {
    const {
      alike,
      contexts,
      environmentOf,
      fillCell,
      source: { options },
    } = this.#parts;
    const { section } = scene;
    const context = contexts.of(source, [...outer.containers, { kind: "tableCell" }]);
    const { pageWidth, marginLeft, marginRight } = section.geometry;
    const isBesideMargins = outer.containers.length === 0 && section.columns.length === 1;
    return {
      compat: options.compat,
      // Cells and notes have others beside them, so that the page around is no wider than they are.
      pageWidthPt: outer.containers.some(isNarrow) ? widthPt : pageWidth,
      ...(isBesideMargins && { besidePt: { left: marginLeft, right: marginRight } }),
      isNested: outer.containers.some(({ kind }) => kind === "tableCell"),
      fillCell: (blocks, at, start, room) =>
        fillCell({ blocks, at, scene, context, originPt, lines: at.lines ?? around }, start, room),
      measureParagraph: (paragraph, own, availablePt) => {
        const first = alike.firstOf(paragraph);
        const lines = resolveParagraphLineContext(first, options, section, context);
        const known = this.#widths.get(first);
        if (known?.lines === lines && known.availablePt === availablePt) return known;
        const input = paragraphAcquisitionInput(first, own);
        const widths = measureIntrinsicWidths(input, lines, environmentOf(scene), availablePt);
        this.#widths.set(first, { ...widths, lines, availablePt });
        return widths;
      },
    };
  }
}

function isSamePlace(one: AskedTable, other: AskedTable): boolean {
  return (
    one.scene.section === other.scene.section &&
    one.widthPt === other.widthPt &&
    one.lines === other.lines &&
    isSamePoint(one.originPt, other.originPt)
  );
}

function isNarrow({ kind }: StoryContainer): boolean {
  return kind === "tableCell" || kind === "note";
}
