// Lays single paragraphs out, wherever they stand, and remembers them: pagination asks for
// the same paragraph again on every try of a page. What nobody will ask about again is let go
// soon: it would fill the memory with the layout of the whole document.

import { reflowParagraphAnchors } from "../anchors/reflow-paragraph.ts";
import { areSameExclusions, type WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { DocumentLayoutOptions } from "../paragraph/line-context.ts";
import { showsSameContent } from "../paragraph/long-text.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import type {
  LayoutEnvironment,
  ParagraphLayoutRequest,
  ReflowedParagraph,
} from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { sliceParagraph } from "../paragraph/slice-paragraph.ts";
import { translateBlock } from "../paragraph/translate-nodes.ts";
import { paragraphAcquisitionInput } from "../prepare/acquire-paragraph-input.ts";
import type { AlikeParagraphs } from "../prepare/alike-paragraphs.ts";
import type { SourceBoundary } from "../text/segments/segment-records.ts";
import { type FlowingParagraph, paragraphRequest } from "./paragraph-request.ts";

interface Remembered {
  readonly request: ParagraphLayoutRequest;
  readonly continuation?: ParagraphContinuation;
  readonly result: ReflowedParagraph;
}

interface KnownParagraph {
  /** Where it was asked about last. */
  readonly pageIndex: number;
  /** The latest first. */
  readonly layouts: readonly Remembered[];
}

/** While a page settles, one paragraph is asked about in as many places. */
const REMEMBERED = 2;
/** Short ones may stand for others, in columns of other widths. */
const REMEMBERED_OF_SHORT = 12;
const SHORT_LINES = 6;
/** A page may ask ahead of itself, and leave to the next what doesn't fit. */
const PAGES_IN_WORK = 2;

export class ParagraphLayouter {
  readonly #options: DocumentLayoutOptions;
  readonly #mostKept: number;
  readonly #alike: AlikeParagraphs;
  /** The latest last. */
  readonly #known = new Map<ParagraphAcquisitionInput, KnownParagraph>();

  constructor(options: DocumentLayoutOptions, mostKept: number, alike: AlikeParagraphs) {
    this.#options = options;
    this.#alike = alike;
    this.#mostKept = mostKept;
  }

  layout(asked: FlowingParagraph): ReflowedParagraph {
    const first = this.#alike.firstOf(asked.paragraph);
    const result = this.#layoutFirst({ ...asked, paragraph: first });
    return called(result, asked);
  }

  #layoutFirst(asked: FlowingParagraph): ReflowedParagraph {
    const paragraph = paragraphAcquisitionInput(asked.paragraph, asked.source);
    const request = withoutFloatsAbove(paragraphRequest(asked, this.#options));
    const { cursor: continuation } = asked;
    const { pageIndex } = request.environment;
    const known = this.#known.get(paragraph);
    const layouts = known?.layouts ?? [];
    const same =
      layouts.find((one) => isSamePlace(paragraph, one, request, continuation)) ??
      (continuation && restBehind(paragraph, layouts, request, continuation));
    if (same) {
      if (known?.pageIndex !== pageIndex) this.#remember(paragraph, { pageIndex, layouts });
      return moved(same, request);
    }
    const result = reflowParagraphAnchors(paragraph, request, continuation);
    const entry = { request, result, continuation };
    const isShort = result.layout.lines.length <= SHORT_LINES;
    const most = isShort ? REMEMBERED_OF_SHORT : REMEMBERED;
    this.#remember(paragraph, { pageIndex, layouts: [entry, ...layouts].slice(0, most) });
    return result;
  }

  #remember(paragraph: ParagraphAcquisitionInput, latest: KnownParagraph): void {
    this.#known.delete(paragraph);
    this.#known.set(paragraph, latest);
    for (const [oldest, { pageIndex }] of this.#known) {
      const isNear = Math.abs(latest.pageIndex - pageIndex) <= PAGES_IN_WORK;
      if (this.#known.size <= this.#mostKept && isNear) break;
      this.#known.delete(oldest);
    }
  }
}

/** What ends where the paragraph begins is in nobody's way. */
function withoutFloatsAbove(request: ParagraphLayoutRequest): ParagraphLayoutRequest {
  const { startYPt } = request.placement;
  const isBeside = ({ bounds }: WrapExclusion) => bounds.yPt + bounds.heightPt > startYPt;
  if (request.exclusions.every(isBeside)) return request;
  return { ...request, exclusions: request.exclusions.filter(isBeside) };
}

function isSamePlace(
  paragraph: ParagraphAcquisitionInput,
  { request: before, continuation: begun, result }: Remembered,
  request: ParagraphLayoutRequest,
  continuation: ParagraphContinuation | undefined,
): boolean {
  const [one, other] = [before.placement, request.placement];
  const { boundary } = continuation ?? {};
  const opensAlike =
    one.suppressSpaceBefore === other.suppressSpaceBefore || request.context.spaceBeforePt === 0;
  const reachPt = (place: typeof one) => place.neededYPt - place.startYPt;
  const isLongEnough =
    !result.layout.continuation.continuesOnNext || reachPt(other) <= reachPt(one);
  return (
    isLongEnough &&
    before.context === request.context &&
    one.availableWidthPt === other.availableWidthPt &&
    one.noWrap === other.noWrap &&
    runsAlike(before.environment, request.environment) &&
    opensAlike &&
    before.paragraphBorderEdges.top === request.paragraphBorderEdges.top &&
    before.paragraphBorderEdges.bottom === request.paragraphBorderEdges.bottom &&
    isSameBoundary(begun?.boundary, boundary) &&
    showsSameContent(paragraph, before.environment, request.environment) &&
    hasSameObjects(paragraph, before, request)
  );
}

/** One paragraph may stand for another, in a cell or box whose lines run another way. */
function runsAlike(one: LayoutEnvironment, other: LayoutEnvironment): boolean {
  return (
    one === other ||
    (one.closingPairRootSource === other.closingPairRootSource &&
      one.verticalCJK === other.verticalCJK &&
      one.verticalFrameLines === other.verticalFrameLines &&
      one.formulasStand === other.formulasStand &&
      one.uprightResourceOrientation === other.uprightResourceOrientation)
  );
}

function isSameBoundary(one: SourceBoundary | undefined, other: SourceBoundary | undefined) {
  return one?.segIndex === other?.segIndex && one?.charOffset === other?.charOffset;
}

/** The lines behind those that an earlier page had room for: it has laid them out, too. */
function restBehind(
  paragraph: ParagraphAcquisitionInput,
  layouts: readonly Remembered[],
  request: ParagraphLayoutRequest,
  { boundary }: ParagraphContinuation,
): Remembered | undefined {
  for (const { request: before, result } of layouts) {
    const { layout, lineEnds } = result;
    const start = lineEnds.findIndex((end) => isSameBoundary(end.boundary, boundary)) + 1;
    const isWhole = !layout.continuation.continuesOnNext && lineEnds.length === layout.lines.length;
    if (start === 0 || start === lineEnds.length || !isWhole || !isPlain(layout)) continue;
    const rest = sliceParagraph(layout, start, lineEnds.length);
    const { paragraphXPt, availableWidthPt } = before.placement;
    const startYPt = rest.flowBounds.yPt;
    const placement = { ...request.placement, paragraphXPt, availableWidthPt, startYPt };
    const found: Remembered = {
      request: { ...before, placement },
      result: { layout: rest, lineEnds: lineEnds.slice(start) },
    };
    if (isSamePlace(paragraph, found, request, undefined)) return found;
  }
  return undefined;
}

/** Nothing but lines: no box around them, and no objects. */
function isPlain({ shading, borders, joinsBoxAbove, drawings }: ParagraphNode): boolean {
  return !shading && !joinsBoxAbove && borders.length + drawings.length === 0;
}

/** A paragraph without floats around it and objects of its own is the same at any height. */
function hasSameObjects(
  { runs }: ParagraphAcquisitionInput,
  before: ParagraphLayoutRequest,
  request: ParagraphLayoutRequest,
): boolean {
  const ownIds = runs.flatMap((run) => (run.type === "anchorHost" ? run.anchorOccurrenceId : []));
  if (before.exclusions.length + request.exclusions.length + ownIds.length === 0) return true;
  const [one, other] = [before.placement, request.placement];
  const stands =
    one.startYPt === other.startYPt &&
    one.paragraphXPt === other.paragraphXPt &&
    areSameExclusions(before.exclusions, request.exclusions);
  if (!stands || ownIds.length === 0) return stands;
  const surroundings = ({
    anchorFrames,
    anchorCollisions,
    frozenAnchorFrames: frozen,
    deferredAnchorIds: deferred,
    cell,
    cellPt,
  }: ParagraphLayoutRequest) => {
    const places = ownIds.map((id) => (deferred?.has(id) ? "deferred" : frozen?.get(id)));
    return JSON.stringify([anchorFrames, anchorCollisions, cell, cellPt, places]);
  };
  return surroundings(before) === surroundings(request);
}

function moved({ request: before, result }: Remembered, request: ParagraphLayoutRequest) {
  const [from, to] = [before.placement, request.placement];
  const dx = to.paragraphXPt - from.paragraphXPt;
  const dy = to.startYPt - from.startYPt;
  return { ...result, layout: translateBlock(result.layout, dx, dy) };
}

/** Another paragraph may have been laid out for it, or the same one somewhere else. */
function called(
  result: ReflowedParagraph,
  { source, flowDomainId, paragraph: { paragraphId } }: FlowingParagraph,
): ReflowedParagraph {
  const { layout } = result;
  const id = sourceKey(source);
  const isSame = layout.id === id && layout.flowDomainId === flowDomainId;
  if (isSame && layout.paragraphId === paragraphId) return result;
  const names = { id, source, flowDomainId, paragraphId };
  return { ...result, layout: { ...layout, ...names } };
}
