// A viewer over units that are painted in a few strokes: all that a format has to say, and
// nothing else.

import { frameCanvas, paintCanvas } from "../canvas/canvas-size.ts";
import { beginPaint } from "../canvas/paint-turns.ts";
import { type PartFailure, PartFailureLog } from "../errors/part-failure-log.ts";
import { LayoutPublications } from "../source/layout-publications.ts";
import type { SlotRender } from "./canvas-slot-renderer.ts";
import type {
  DocumentFormat,
  DocumentLink,
  FormatTypes,
  ShownDocument,
  ShownUnit,
} from "./document-format.ts";
import type { FindHighlight } from "./find-controller.ts";
import type { MeasureFactory } from "./find-highlights.ts";
import { measureTextSlice, percentOf } from "./layer-measures.ts";
import type { UnitSlot } from "./page-slot.ts";
import { UnitListViewer, type UnitListViewerOptions } from "./unit-list-viewer.ts";

/**
 * Units are drawn in a space of 960 by 540, which is also their size in CSS pixels at a zoom of 1.
 */
const unitWidth = 960;
const unitHeight = 540;

/**
 * A document that a test steers by writing to its fields. Writing alone tells nobody: a
 * publication or a relayout has to follow.
 */
export class PaintedDocument implements ShownDocument {
  readonly publications = new LayoutPublications();
  isLaidOut = true;
  /** Set when the last units will not come. */
  layoutFailure: Error | undefined;
  readonly failures = new PartFailureLog<PartFailure>(
    () => "",
    () => 0,
  );
  /** What there is to see of a unit. Another value has it painted again. */
  contents: readonly object[];
  isDestroyed = false;
  /** Awaited before every paint; throws to make it fail. */
  beforePaint: (unit: number, width: number) => Promise<void> | undefined = () => undefined;

  /**
   * Contents are told apart by identity, so each unit gets an object of its own.
   */
  constructor(count: number) {
    this.contents = Array.from({ length: count }, () => ({}));
  }

  /**
   * A failure outweighs `isLaidOut`, so a document that broke off is not complete, though
   * `hasEnded` holds for it.
   */
  get layoutComplete(): boolean {
    return this.isLaidOut && this.layoutFailure === undefined;
  }

  /**
   * It settles at once, whatever `isLaidOut` says. A layout failure rejects it, which `whenEnded`
   * swallows because the document carries the same failure.
   */
  async waitUntilLayoutComplete(): Promise<void> {
    if (this.layoutFailure) throw this.layoutFailure;
  }

  getResourceMetrics(): undefined {}

  destroy(): void {
    this.isDestroyed = true;
  }
}

interface PaintedRun {
  readonly text: string;
  readonly font: string;
}

interface PaintedTypes extends FormatTypes {
  readonly failure: PartFailure;
  readonly document: PaintedDocument;
  readonly run: PaintedRun;
  readonly location: { readonly unit: number };
  readonly link: DocumentLink;
  /** The unit that was clicked. */
  readonly element: { readonly unit: number };
  readonly context: { readonly kind: "element"; readonly unit: number };
}

/**
 * Units count from 0 and their text from 1: unit 14 reads "Unit 15".
 */
function unitText(unit: number): string {
  return `Unit ${unit + 1}`;
}

class PaintedFormat implements DocumentFormat<PaintedTypes> {
  readonly missingMessage = "";
  readonly comesInOrder = true;
  /** Documents are handed over in advance, by their names. */
  readonly documents = new Map<string, PaintedDocument>();

  load = async (name: string | ArrayBuffer) => this.documents.get(name as string)!;
  unitCount = ({ contents }: PaintedDocument) => contents.length;
  sizeOf = () => ({ contentWidth: unitWidth, contentHeight: unitHeight });
  /**
   * A test may put an Error among the contents. `readUnitRuns` then gives no runs for that unit,
   * and a search passes it by.
   */
  contentOf = ({ contents }: PaintedDocument, unit: number) => contents[unit];
  collectRuns = async (_document: PaintedDocument, unit: number) => [
    { text: unitText(unit), font: "16px sans-serif" },
  ];
  locationOf = (unit: number) => ({ unit });
  failuresOf = ({ failures }: PaintedDocument) => failures;
  failureKey = () => "";
  findTarget = (_document: PaintedDocument, link: DocumentLink) => ({ link });
  hitTest = (_document: PaintedDocument, { unit }: UnitSlot) => ({ unit });
  outline = (_document: PaintedDocument, unit: number, element: { readonly unit: number }) =>
    unit === element.unit ? { x: 0.25, y: 0.5, width: 0.5, height: 0 } : undefined;
  elementContext = ({ unit }: { readonly unit: number }) => ({ kind: "element" as const, unit });
  textContext = () => undefined;
  asideOf = () => undefined;
  textBetween = () => "\n";
  locateRuns = () => [];

  async paint(
    document: PaintedDocument,
    { unit, canvas, width, height, dpr, area }: SlotRender,
    onRun: ((run: PaintedRun) => void) | undefined,
  ): Promise<void> {
    // The turn is taken before the wait, so that a paint which begins on this canvas meanwhile
    // makes this one stale. A stale paint leaves the canvas as it is and reports no run.
    const isCurrent = beginPaint(canvas);
    await document.beforePaint(unit, width);
    if (!isCurrent()) return;
    paintCanvas(canvas, frameCanvas(area, dpr), (context) => {
      // From here on, lengths are those of the 960 by 540 space: a width of 1920 doubles them.
      context.scale(width / unitWidth, height / unitHeight);
      context.fillStyle = "#fff";
      context.fillRect(0, 0, unitWidth, unitHeight);
      context.fillStyle = `hsl(${unit * 47} 60% 45%)`;
      context.fillRect(0, 0, unitWidth, 90);
      for (let line = 0; line < 12; line++) {
        // Bars are 440 to 840 wide, by the remainder of 9. Unit 0 has 7 in its second line, hence
        // 840 - 350 = 490; unit 2 has 0 there, hence 840.
        context.fillRect(60, 150 + line * 28, 840 - ((unit + line * 7) % 9) * 50, 10);
      }
    });
    onRun?.({ text: unitText(unit), font: "44px sans-serif" });
  }

  buildTextLayer(
    _document: PaintedDocument,
    layer: HTMLElement,
    _shown: ShownUnit,
    runs: readonly PaintedRun[],
  ): void {
    // The string becomes a single text node, replacing what the slot's last unit left there.
    layer.replaceChildren(runs.map(({ text }) => text).join("\n"));
  }

  buildHighlightLayer(
    _document: PaintedDocument,
    layer: HTMLElement,
    { width: extent }: ShownUnit,
    runs: readonly PaintedRun[],
    highlights: readonly FindHighlight[],
    measure: MeasureFactory,
  ): void {
    // Emptied first, so that a new search or an empty one leaves no old marks behind.
    layer.replaceChildren();
    for (const { slices, active } of highlights) {
      for (const { runIndex, start, end } of slices) {
        const { text, font } = runs[runIndex]!;
        // The run's own font decides the widths, and these become shares of the unit's width so
        // that marks stretch with it.
        const { x, width } = measureTextSlice(text, start, end, measure(font));
        const mark = document.createElement("mark");
        mark.dataset.active = String(active);
        mark.style.left = percentOf(x, extent);
        mark.style.width = percentOf(width, extent);
        layer.append(mark);
      }
    }
  }
}

export interface PaintedViewerOptions extends UnitListViewerOptions<PaintedTypes> {
  readonly onVisibleUnit?: (topIndex: number, total: number, complete: boolean) => void;
}

export class PaintedUnitsViewer extends UnitListViewer<PaintedTypes, PaintedViewerOptions> {
  /**
   * `declare` changes the type alone. A plain field here could set the inherited one back to
   * undefined after the base constructor has filled it.
   */
  declare readonly list: UnitListViewer<PaintedTypes, PaintedViewerOptions>["list"];
  readonly #painted: PaintedFormat;

  constructor(container: HTMLElement, options: PaintedViewerOptions = {}) {
    // Kept in a local first, since `this` can't be used before `super` returns.
    const format = new PaintedFormat();
    super({
      name: "PaintedUnitsViewer",
      container,
      format,
      options: { enableTextSelection: true, ...options },
      onVisibleUnitChange: options.onVisibleUnit,
      borrowedMessage: "",
      canvasMessage: "",
    });
    this.#painted = format;
  }

  /**
   * The document is filed under a fresh name before `load` is called, because the format looks it
   * up by that name.
   */
  show(document: PaintedDocument): Promise<void> {
    const name = crypto.randomUUID();
    this.#painted.documents.set(name, document);
    return this.load(name);
  }
}
