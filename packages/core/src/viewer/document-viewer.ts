// What all viewers of paged documents have in common: the document that they show, and all
// that can be asked about it. How its units are put on the page is the matter of each viewer.

import { PartFailureDispatcher } from "../errors/part-failure-dispatcher.ts";
import {
  type ErrorPlaceholderOption,
  normalizeErrorPlaceholder,
} from "../errors/placeholder-option.ts";
import type { ImageResourceOptions } from "../image/image-targets.ts";
import type { LayoutCallbacks, LayoutPublication } from "../source/layout-publications.ts";
import type { ResourceMetrics } from "../worker/resource-metrics.ts";
import type { SlotRender } from "./canvas-slot-renderer.ts";
import type {
  DocumentFormat,
  FormatTypes,
  LinkTarget,
  SelectionContextOptions,
} from "./document-format.ts";
import { DocumentOwner } from "./document-owner.ts";
import { followDrawingLinks } from "./drawing-links.ts";
import { ElementContextController, type ElementContextOptions } from "./element-context.ts";
import { ErrorRouter } from "./error-router.ts";
import { type MayOpenLink, openExternalHyperlink } from "./external-link.ts";
import type { FindMatch } from "./find-controller.ts";
import { loadForPointer } from "./first-pointer.ts";
import { hasEnded, readUnitRuns, whenEnded } from "./laid-out-units.ts";
import type { UnitSlot } from "./page-slot.ts";
import { SelectionInput } from "./selection/selection-input.ts";
import { TextSelection } from "./selection/text-selection.ts";
import type { FindOptions } from "./text-matcher.ts";
import { UnitFinder } from "./unit-finder.ts";
import { ViewerLoader } from "./viewer-loader.ts";

/** CSS colours. */
export interface FindHighlightColors {
  readonly match?: string;
  /** The colour of the match that the reader has stepped to. */
  readonly active?: string;
}

export interface DocumentViewerOptions<Types extends FormatTypes>
  extends ElementContextOptions<Types["context"]>,
    LayoutCallbacks {
  /** Links can be clicked unless this is false. */
  readonly enableHyperlinks?: boolean | undefined;
  readonly findHighlightColors?: FindHighlightColors | undefined;
  readonly imageResources?: ImageResourceOptions | undefined;
  /** Stands in place of what cannot be read. */
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
  /** Takes the place of what the viewer does with links. */
  readonly onHyperlinkClick?: ((link: Types["link"]) => void) | undefined;
  readonly mayOpenLink?: MayOpenLink | undefined;
  /** Text that was to be copied is read now, but for so long the browser hasn't waited. */
  readonly onLateCopy?: (() => void) | undefined;
  /** Failures that reject no promise. */
  readonly onError?: ((error: Error) => void) | undefined;
  /** Called once for each part that could not be read. */
  readonly onPartFailure?: ((failure: Types["failure"]) => void) | undefined;
}

export interface DocumentViewerSetup<
  Types extends FormatTypes,
  Options extends DocumentViewerOptions<Types>,
> {
  /** The viewer's, for its messages. */
  readonly name: string;
  readonly options: Options;
  readonly format: DocumentFormat<Types>;
  /** A document that is loaded already, and that stays its lender's. */
  readonly borrowed?: Types["document"] | undefined;
  /** What is said to somebody who loads another one. */
  readonly borrowedMessage: string;
}

/** The place of a viewer in the page. */
export interface ViewerSurface {
  /** Holds everything that the viewer adds. */
  readonly wrapper: HTMLElement;
  /** Scrolls through the units, where the viewer does that itself. */
  readonly scrollHost?: HTMLElement;
  /** What is on the page, by unit. */
  slots(): ReadonlyMap<number, UnitSlot>;
  /** The size of a unit as it is shown, in CSS pixels. */
  width(unit: number): number;
  height(unit: number): number;
  /** Whether the unit has a place. */
  isSearched(unit: number): boolean;
}

export abstract class DocumentViewer<
  Types extends FormatTypes,
  Options extends DocumentViewerOptions<Types>,
> {
  protected readonly options: Options;
  protected readonly format: DocumentFormat<Types>;
  protected readonly errors: ErrorRouter;
  readonly #name: string;
  readonly #failures: PartFailureDispatcher<Types["failure"]>;
  readonly #owner: DocumentOwner<Types["document"]>;
  readonly #loader: ViewerLoader<string | ArrayBuffer, Types["document"]>;
  #finder: UnitFinder<Types> | undefined;
  #selection: ElementContextController<Types> | undefined;
  #text: TextSelection<Types["run"]> | undefined;
  #textInput: SelectionInput<Types["run"]> | undefined;
  #stopFollowing = () => {};
  #leaveDrawings = () => {};
  #leavePointer = () => {};
  #latestLink = 0;
  #isDestroyed = false;

  protected constructor(setup: DocumentViewerSetup<Types, Options>) {
    const { name, options, format, borrowed, borrowedMessage } = setup;
    normalizeErrorPlaceholder(options.errorPlaceholder);
    this.#name = name;
    this.options = options;
    this.format = format;
    this.errors = new ErrorRouter(name, options.onError);
    this.#failures = new PartFailureDispatcher(name, options.onPartFailure, (failure) =>
      format.failureKey(failure),
    );
    this.#owner = new DocumentOwner(name, borrowed);
    this.#loader = new ViewerLoader({
      name,
      owner: this.#owner,
      borrowedMessage: borrowed && borrowedMessage,
      destroyed: () => this.#isDestroyed,
      acquire: (source, signal) => format.load(source, signal),
      beforeReplace: () => {
        this.#stopFollowing();
        this.#failures.attach(undefined);
        this.#latestLink++;
        this.selection.clear();
        this.#text?.clear();
        this.finder.clear();
        this.clear();
      },
      afterReplace: (document) => this.#attach(document),
      mountOpeningWindow: () => this.open(),
      selectionChanged: () => this.selection.emitChange(),
    });
  }

  /** Ends when what is in sight is painted. */
  load(source: string | ArrayBuffer): Promise<void> {
    return this.#loader.load(source);
  }

  get layoutComplete(): boolean {
    return this.document?.layoutComplete ?? true;
  }

  async waitUntilLayoutComplete(): Promise<void> {
    const { document } = this;
    if (document)
      await this.errors.ownBackgroundLifecycle(() => document.waitUntilLayoutComplete());
  }

  get partFailures(): readonly Types["failure"][] {
    return this.document ? this.format.failuresOf(this.document).list : [];
  }

  async getResourceMetrics(): Promise<ResourceMetrics | undefined> {
    if (!this.document) throw new Error(this.format.missingMessage);
    return this.document.getResourceMetrics();
  }

  /** Waits for the whole document. */
  findText(query: string, options?: FindOptions): Promise<FindMatch<Types["location"]>[]> {
    return this.finder.find(query, options);
  }

  async findNext(): Promise<FindMatch<Types["location"]> | undefined> {
    return this.finder.next();
  }

  async findPrev(): Promise<FindMatch<Types["location"]> | undefined> {
    return this.finder.prev();
  }

  clearFind(): void {
    this.finder.clear();
  }

  /** The selected text, or else the selected element. */
  getSelectionContext(options: SelectionContextOptions = {}): Types["context"] | undefined {
    this.assertAlive();
    const { wrapper } = this.surface;
    const { element } = this.selection;
    const selected = wrapper.ownerDocument.getSelection();
    return (
      this.format.textContext(wrapper, selected, options, this.#text?.text) ??
      (element && this.format.elementContext(element, options))
    );
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.errors.close();
    this.#failures.close();
    this.#stopFollowing();
    this.finder.clear();
    this.selection.destroy();
    this.#leaveDrawings();
    this.#leavePointer();
    this.#textInput?.destroy();
    this.#text?.destroy();
    this.leavePage();
    this.#owner.close();
  }

  protected get document(): Types["document"] | undefined {
    return this.#owner.current;
  }

  protected get unitCount(): number {
    return this.document ? this.format.unitCount(this.document) : 0;
  }

  /** Whether their number is the last one. */
  protected get hasAllUnits(): boolean {
    return this.document === undefined || hasEnded(this.document);
  }

  protected get finder(): UnitFinder<Types> {
    if (!this.#finder) throw new Error(`${this.#name} is not on the page yet`);
    return this.#finder;
  }

  protected get selection(): ElementContextController<Types> {
    if (!this.#selection) throw new Error(`${this.#name} is not on the page yet`);
    return this.#selection;
  }

  protected assertAlive(): void {
    if (this.#isDestroyed) throw new Error(`${this.#name} is destroyed`);
  }

  /** This has to be called once the viewer has its surface. */
  protected enterPage(): void {
    const { surface, errors, format, options } = this;
    const document = () => this.document;
    if (format.loadHits) {
      const onFailure = (error: unknown) => errors.report(error);
      this.#leavePointer = loadForPointer(surface.wrapper, { load: format.loadHits, onFailure });
    }
    this.#finder = new UnitFinder({
      ...surface,
      errors,
      format,
      document,
      beforeSearch: () => this.onUnits(),
      topUnit: () => this.topUnit,
      reveal: (unit) => this.reveal(unit),
    });
    this.#selection = new ElementContextController({
      ...surface,
      format,
      options,
      document,
      getContext: () => this.getSelectionContext(),
      reportError: (error) => errors.report(error),
    });
    if (options.enableHyperlinks !== false) {
      const onLink = (link: Types["link"], unit: number, words: string) =>
        this.#followLink(link, unit, words);
      this.#leaveDrawings = followDrawingLinks({ ...surface, format, document, onLink });
    }
    if (options.enableTextSelection) this.#enterText();
    if (this.document) this.#attach(this.document);
  }

  /** Other units are on the page. */
  protected refreshMarks(): void {
    this.#text?.refresh();
  }

  /** What painting asks about units. */
  protected get paintHooks() {
    const { format, errors } = this;
    return {
      contentOf: (unit: number) => this.document && format.contentOf(this.document, unit),
      wantsRuns: ({ textLayer }: UnitSlot) => textLayer !== undefined || this.finder.isActive,
      paint: async (render: SlotRender, onRun: ((run: Types["run"]) => void) | undefined) => {
        const { document } = this;
        if (document) await format.paint(document, render, onRun, (error) => errors.report(error));
      },
      onPainted: (slot: UnitSlot, runs: readonly Types["run"][] | undefined) => {
        if (runs) this.#commitText(slot, runs);
      },
    };
  }

  /** Waits for a unit that is still to come; false when it does not come. */
  protected async whenThere(document: Types["document"], unit: number): Promise<boolean> {
    const isThere = () => this.format.contentOf(document, unit) !== undefined;
    if (isThere()) return true;
    const arrival = Promise.withResolvers<void>();
    const stop = document.publications.subscribe(
      () => isThere() && arrival.resolve(),
      arrival.reject,
    );
    const end = document.waitUntilLayoutComplete();
    const wait = () => Promise.race([arrival.promise, end]);
    await this.errors.ownBackgroundLifecycle(wait).finally(stop);
    return isThere();
  }

  protected abstract readonly surface: ViewerSurface;
  /** The unit that is being read. */
  protected abstract readonly topUnit: number;
  /** Shows the beginning of a new document. */
  protected abstract open(): Promise<unknown>;
  /** Lets go of the units that are on the page. */
  protected abstract clear(): void;
  /** More units are there, others have changed, or the rest will not come. */
  protected abstract onUnits(): void;
  /** A unit may be left out. The next one is shown in its place, or the one before it. */
  protected abstract reveal(unit: number, backwards?: boolean): void;
  protected abstract leavePage(): void;
  /** Viewers of one unit show all of it. */
  protected revealTarget(unit: number, { backwards }: LinkTarget<Types["link"]>): void {
    this.reveal(unit, backwards);
  }
  /** A link is about to lead elsewhere in the document. */
  protected leaveByLink(): void {}

  #enterText(): void {
    const { surface, format } = this;
    const { wrapper, scrollHost, slots, isSearched, width } = surface;
    const selection = new TextSelection<Types["run"]>({
      wrapper,
      slots,
      reading: format,
      unitCount: () => this.unitCount,
      hasPlace: isSearched,
      readRuns: async (unit, hasLooks) => {
        const { document } = this;
        if (!document) return [];
        const withLooks = hasLooks ? format.collectLooks?.(document, unit) : undefined;
        return withLooks ?? readUnitRuns(format, document, unit, width(unit));
      },
      looksOf: (run, unit) => this.document && format.looksOf?.(this.document, run, unit),
      whenComplete: async () => {
        if (this.document) await whenEnded(this.document);
      },
      reveal: (unit) => this.reveal(unit),
      onLateCopy: () => this.options.onLateCopy?.(),
      reportError: (error) => this.errors.report(error),
    });
    this.#text = selection;
    this.#textInput = new SelectionInput({ wrapper, scrollHost, selection });
  }

  #attach(document: Types["document"]): void {
    this.#failures.attach(this.format.failuresOf(document));
    this.#stopFollowing = document.publications.subscribe(
      (publication) => this.#onPublication(publication),
      (error) => this.errors.report(error),
    );
    if (document.layoutFailure) this.#reportLayout(document.layoutFailure);
  }

  #reportLayout(failure: Error): void {
    this.errors.reportBackground(failure, this.options.onLayoutComplete !== undefined);
  }

  #onPublication({ error }: LayoutPublication): void {
    if (error) this.#reportLayout(error);
    this.onUnits();
  }

  #commitText(slot: UnitSlot, runs: readonly Types["run"][]): void {
    const { width, height } = this.surface;
    const { unit, textLayer } = slot;
    const { document } = this;
    const shown = { unit, width: width(unit), height: height(unit) };
    const onLink =
      this.options.enableHyperlinks === false
        ? undefined
        : (link: Types["link"], words: string) => this.#followLink(link, unit, words);
    if (textLayer && document) {
      const { format } = this;
      const { measure } = this.finder;
      const built = format.buildTextLayer(document, textLayer, shown, runs, measure, onLink);
      this.#text?.show(slot, runs, () => format.locateRuns(document, shown, runs, measure));
      void built?.then(() => this.refreshMarks());
    }
    this.finder.commitRuns(slot, runs);
  }

  #followLink(link: Types["link"], unit: number, words: string): void {
    this.#follow(link, unit, words).catch((error) => this.errors.report(error));
  }

  async #follow(link: Types["link"], unit: number, words: string): Promise<void> {
    const { document, format } = this;
    if (!document) return;
    const turn = ++this.#latestLink;
    const { onHyperlinkClick, mayOpenLink } = this.options;
    if (onHyperlinkClick) return onHyperlinkClick(format.findTarget(document, link, unit).link);
    if (link.kind === "external") {
      if (mayOpenLink?.(link.url, words) ?? true) openExternalHyperlink(link.url);
      return;
    }
    let target = format.findTarget(document, link, unit);
    if (target.unit === undefined && !document.layoutComplete) {
      await this.errors.ownBackgroundLifecycle(() => document.waitUntilLayoutComplete());
      // Whoever has followed another link meanwhile wants to be there.
      if (turn !== this.#latestLink) return;
      target = format.findTarget(document, link, unit);
    }
    if (target.unit === undefined) return;
    this.leaveByLink();
    this.revealTarget(target.unit, target);
  }
}
