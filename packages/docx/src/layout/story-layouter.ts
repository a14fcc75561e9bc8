// Stacks the blocks of a story below each other: headers, notes, text boxes and the cells
// of tables. Tables of the body are measured here too, since their cells are stories.

import type { Block } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import { isHiddenParagraph } from "../blocks/anchor-carriers.ts";
import { buildParagraphBlockInput } from "../blocks/body-sequence.ts";
import { groupFrameParagraphs } from "../blocks/frame-groups.ts";
import { measureIntrinsicWidths } from "../blocks/intrinsic-widths.ts";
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
import { translateBlock } from "../blocks/translate-nodes.ts";
import { walkBlocks } from "../blocks/walk-document.ts";
import { type AcquiredTable, acquireTable, type CellContent } from "../tables/acquire-table.ts";
import { cutTable } from "../tables/cut-table.ts";
import { clearOf } from "../tables/keep-clear.ts";
import { measureTable } from "../tables/measure-table.ts";
import { floatInStory, standsOnPage } from "../tables/story-floats.ts";
import type { TableMeasurement, TableMeasureRequest } from "../tables/table-measurement.ts";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import { paragraphBorderEdgesOf } from "./border-edges.ts";
import type { PageScene, StoryLayoutRequest } from "./layout-session.ts";
import type { LayoutSource } from "./layout-source.ts";
import { anchorFramesFrom, pageAnchorFrames } from "./page-anchor-frames.ts";
import { type ParagraphLayouter, paragraphAcquisitionInput } from "./paragraph-layouter.ts";
import { measureFrameMember } from "./text-frame.ts";

export interface StoryLayouterParts {
  readonly source: LayoutSource;
  readonly paragraphs: ParagraphLayouter;
  readonly environmentOf: (scene: PageScene) => LayoutEnvironment;
}

/** Longer than any page. */
const ENDLESS_PT = 1e6;

interface StackOptions
  extends Pick<StoryLayoutRequest, "note" | "noWrap" | "verticalFrameLines" | "bandTranslationPt"> {
  /** East Asian characters stand upright in lines that run downwards. */
  readonly isUpright?: boolean;
  readonly cell?: Rect;
  /** The paragraph of a text frame that is laid out by itself. */
  readonly framed?: number;
}

const bodyStory: StoryContext = { story: "body", containers: [] };

interface AcquiredAt {
  readonly widthPt: number;
  readonly scene: PageScene;
  readonly acquired: AcquiredTable;
  /** Of the header or footer around it. */
  readonly originPt?: Point;
}

export class StoryLayouter {
  readonly #parts: StoryLayouterParts;
  readonly #contexts = new Map<string, StoryContext>();
  readonly #tables = new WeakMap<Table, AcquiredAt>();

  constructor(parts: StoryLayouterParts) {
    this.#parts = parts;
  }

  layout(request: StoryLayoutRequest, scene: PageScene): LaidOutStory {
    const { source, blocks, bounds, containerId } = request;
    const container: StoryContainer | undefined =
      source.story === "textbox" ? { kind: "textbox" } : request.note && { kind: "note" };
    const context = this.#context(source, container ? [container] : []);
    const stack = this.#stack(blocks, source, bounds, containerId, context, scene, request);
    const { blocks: laidOut, heightPt: advancePt } = stack;
    const flowBounds = { ...bounds, heightPt: advancePt };
    const isBandDependent =
      request.bandTranslationPt && (blocks.some(isPlacedByPage) || laidOut.some(hangsOnPage));
    return {
      source,
      blocks: laidOut,
      flowBounds,
      inkBounds: flowBounds,
      advancePt,
      ...(isBandDependent && { bandDependent: true }),
      diagnostics: [],
    };
  }

  measureTable(request: TableMeasureRequest, scene: PageScene): TableMeasurement {
    const { input, location } = request;
    const { widthPt } = location.availableBounds;
    const acquired = this.#acquire(input.table, input.source, widthPt, scene, bodyStory);
    return measureTable(acquired, request, scene.floats);
  }

  #context(source: StorySource, containers: readonly StoryContainer[]): StoryContext {
    const { story } = source;
    const key = `${story}:${containers.map(({ kind }) => kind).join(",")}`;
    const known = this.#contexts.get(key);
    if (known) return known;
    const isHosted = story === "header" || story === "footer";
    const made: StoryContext = { story, containers, ...(isHosted && { headerFooterHosted: true }) };
    this.#contexts.set(key, made);
    return made;
  }

  #stack(
    blocks: readonly Block[],
    source: StorySource,
    bounds: Rect,
    flowDomainId: string,
    context: StoryContext,
    scene: PageScene,
    options: StackOptions = {},
  ): CellContent {
    const { options: settings } = this.#parts.source;
    const laidOut: BlockNode[] = [];
    let yPt = bounds.yPt;
    let previous: ReturnType<typeof buildParagraphBlockInput> | undefined;
    const ownEnvironment = this.#environment(scene, options);
    const environment = options.isUpright
      ? { ...ownEnvironment, verticalCJK: true }
      : ownEnvironment;
    const pageFrames = pageAnchorFrames(scene.section, undefined, scene.pageIndex);
    const originPt = options.bandTranslationPt;
    const anchorFrames = originPt ? anchorFramesFrom(pageFrames, originPt) : pageFrames;
    const isInCell = options.cell !== undefined;
    let exclusions: ParagraphLayoutRequest["exclusions"] = [];
    // A cell is no place for frames.
    const isFlow = options.framed === undefined && !isInCell;
    const isShown = (paragraph: Paragraph, index: number) =>
      !isHiddenParagraph(paragraph) || index === blocks.length - 1;
    const frames = isFlow ? groupFrameParagraphs(blocks, isShown) : undefined;
    for (const [index, block] of blocks.entries()) {
      if (options.framed !== undefined && options.framed !== index) continue;
      const own = { ...source, path: [...source.path, index] };
      const frame = block.type === "paragraph" ? frames?.get(block) : undefined;
      if (frame) {
        const { section, pageIndex } = scene;
        const location = {
          ...{ availableBounds: bounds, cursorPt: { ...bounds, yPt }, section, pageIndex },
          ...(originPt && { originPt }),
        };
        const member = measureFrameMember(frame, index, location, ({ index: framed }, widthPt) => {
          const place = { xPt: 0, yPt: 0, widthPt, heightPt: ENDLESS_PT };
          const alone = { ...options, framed };
          const part = this.#stack(blocks, source, place, flowDomainId, context, scene, alone);
          return part.blocks[0] as ParagraphNode;
        });
        laidOut.push(member.layout);
        const floats = member.flowRegistryDelta?.floats ?? [];
        exclusions = [...exclusions, ...buildFloatWrapExclusions(floats)];
        continue;
      }
      if (block.type === "table") {
        const acquired = this.#acquire(block, own, bounds.widthPt, scene, context, originPt);
        const origin = { xPt: bounds.xPt, yPt };
        const band = { flowDomainId, origin, heightPt: ENDLESS_PT, freshHeightPt: ENDLESS_PT };
        const { fragment } = cutTable(acquired, { ...band, mustTake: true });
        if (block.tblpPr) {
          const place = { column: { ...bounds, yPt }, frames: anchorFrames, isInCell };
          const { node, exclusions: own } = floatInStory(block, block.tblpPr, fragment, place);
          laidOut.push(node);
          exclusions = [...exclusions, ...own];
          continue;
        }
        const downPt = clearOf(fragment.flowBounds, exclusions) - fragment.flowBounds.yPt;
        laidOut.push({ ...translateBlock(fragment, 0, downPt), uncut: acquired });
        yPt += downPt + fragment.advancePt;
        previous = undefined;
        continue;
      }
      if (block.type !== "paragraph") continue;
      if (isHiddenParagraph(block) && index < blocks.length - 1) continue;
      const input = buildParagraphBlockInput(block, own);
      if (previous) {
        const gapPt = paragraphGap(
          spacesOf(previous),
          spacesOf(input),
          settings.compat.additiveParagraphGap,
        );
        yPt -= previous.spaceAfterPt + input.spaceBeforePt - gapPt;
      }
      const request: ParagraphLayoutRequest = {
        id: sourceKey(own),
        source: own,
        flowDomainId,
        ordinaryFlow: true,
        context: resolveParagraphLineContext(block, settings, scene.section, context),
        placement: {
          startYPt: yPt,
          paragraphXPt: bounds.xPt,
          availableWidthPt: bounds.widthPt,
          maximumYPt: ENDLESS_PT,
          suppressSpaceBefore: false,
          ...(options.noWrap && { noWrap: true }),
        },
        environment,
        exclusions,
        anchorCollisions: [],
        anchorFrames,
        ...(options.cell && { cell: options.cell }),
        acquireCompleteStory: (story: TextBoxStoryRequest) =>
          this.layout({ ...story, ...(originPt && { bandTranslationPt: originPt }) }, scene),
        paragraphBorderEdges: paragraphBorderEdgesOf(blocks[index - 1], block, blocks[index + 1]),
      };
      const acquired = paragraphAcquisitionInput(block, own);
      const { layout } = this.#parts.paragraphs.layout(acquired, request);
      laidOut.push(layout);
      exclusions = layout.exclusions;
      yPt += layout.advancePt;
      previous = input;
    }
    return { blocks: joinBoxes(laidOut), heightPt: yPt - bounds.yPt };
  }

  #environment(
    scene: PageScene,
    { note, verticalFrameLines }: Pick<StoryLayoutRequest, "note" | "verticalFrameLines">,
  ): LayoutEnvironment {
    const { closingPairRootSource: _body, ...environment } = this.#parts.environmentOf(scene);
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

  #acquire(
    table: Table,
    source: StorySource,
    widthPt: number,
    scene: PageScene,
    outer: StoryContext,
    originPt?: Point,
  ): AcquiredTable {
    const known = this.#tables.get(table);
    const isSamePage = known?.scene.pageIndex === scene.pageIndex || !hasFields(table, source);
    const isCurrent =
      known?.widthPt === widthPt &&
      known.scene.section === scene.section &&
      known.originPt?.xPt === originPt?.xPt &&
      known.originPt?.yPt === originPt?.yPt;
    if (known && isCurrent && isSamePage) return known.acquired;
    const { options } = this.#parts.source;
    const isNested = outer.containers.some(({ kind }) => kind === "tableCell");
    const { geometry, columns } = scene.section;
    const isBesideMargins = outer.containers.length === 0 && columns.length === 1;
    const context = this.#context(source, [...outer.containers, { kind: "tableCell" }]);
    const acquired = acquireTable(table, source, widthPt, {
      compat: options.compat,
      pageWidthPt: geometry.pageWidth,
      ...(isBesideMargins && {
        besidePt: { left: geometry.marginLeft, right: geometry.marginRight },
      }),
      isNested,
      layoutCell: (blocks, at) => {
        const bounds = { xPt: 0, yPt: 0, widthPt: at.widthPt, heightPt: ENDLESS_PT };
        const key = sourceKey(at.source);
        const { blocks: laidOut } = this.#stack(blocks, at.source, bounds, key, context, scene, {
          isUpright: at.isUpright,
          cell: { ...bounds, heightPt: at.leastHeightPt },
          ...(originPt && { bandTranslationPt: originPt }),
        });
        return { blocks: laidOut, heightPt: Math.max(0, ...laidOut.map(blockEndPt)) };
      },
      measureParagraph: (paragraph, own, availablePt) =>
        measureIntrinsicWidths(
          paragraphAcquisitionInput(paragraph, own),
          resolveParagraphLineContext(paragraph, options, scene.section, context),
          this.#environment(scene, {}),
          availablePt,
        ),
    });
    this.#tables.set(table, { widthPt, scene, acquired, ...(originPt && { originPt }) });
    return acquired;
  }
}

const tablesWithFields = new WeakMap<Table, boolean>();

/** Their text may change from page to page. */
function hasFields(table: Table, source: StorySource): boolean {
  const known = tablesWithFields.get(table);
  if (known !== undefined) return known;
  const found = [...walkBlocks([table], source)].some(([{ runs }]) =>
    runs.some(({ type }) => type === "field"),
  );
  tablesWithFields.set(table, found);
  return found;
}

/** With the objects beside its text, which no cell leaves out. */
function blockEndPt(block: BlockNode): number {
  if (standsOnPage(block)) return 0;
  const { yPt, heightPt } = block.flowBounds;
  const objects = block.kind === "paragraph" ? block.exclusions : [];
  return Math.max(yPt + heightPt, ...objects.map(({ bounds }) => bounds.yPt + bounds.heightPt));
}

function isPlacedByPage(block: Block): boolean {
  if (block.type === "table") return (block.tblpPr?.vertAnchor ?? "text") !== "text";
  return block.type === "paragraph" && (block.framePr?.vAnchor ?? "text") !== "text";
}

function hangsOnPage(block: BlockNode): boolean {
  if (block.kind === "paragraph")
    return block.drawings.some(({ anchorLayer }) => anchorLayer?.verticalOwnership === "page");
  const cells = block.rows.flatMap((row) => row.cells);
  return cells.some(({ blocks }) => blocks.some(({ layout }) => hangsOnPage(layout)));
}
