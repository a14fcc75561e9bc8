// Shows all units of a document in one list that scrolls and zooms.

import type { FormatTypes, LinkTarget } from "./document-format.ts";
import {
  DocumentViewer,
  type DocumentViewerOptions,
  type DocumentViewerSetup,
  type ViewerSurface,
} from "./document-viewer.ts";
import type { UnitSlot } from "./page-slot.ts";
import type { WaitList } from "./slot-pool.ts";
import type { ActiveComment } from "./unit-comments.ts";
import { type TopAnchor, UnitList, type UnitListOptions, type UnitPlaces } from "./unit-list.ts";
import type { ScrollOptions } from "./viewport-navigator.ts";
import { VisibleIndexNotifier } from "./visible-index.ts";
import type { ZoomFit } from "./zoom-steps.ts";

export type UnitListViewerOptions<Types extends FormatTypes> = DocumentViewerOptions<Types> &
  UnitListOptions;

export interface UnitListViewerSetup<
  Types extends FormatTypes,
  Options extends UnitListViewerOptions<Types>,
> extends DocumentViewerSetup<Types, Options> {
  readonly container: HTMLElement;
  /** The message for whoever gives a canvas. */
  readonly canvasMessage: string;
  /** Where some units are left out; by default all have their place. */
  readonly places?: UnitPlaces;
  /** Called when another unit comes in sight, and when more units have come. */
  readonly onVisibleUnitChange?:
    | ((topUnit: number, unitCount: number, layoutComplete: boolean) => void)
    | undefined;
}

/** So much of what stands above the target of a link stays in sight. */
const ABOVE_TARGET_PX = 24;

/** Where a reader is in a document. A later viewer of it can go on there. */
export interface ReadingPlace {
  readonly top: TopAnchor;
  /** In relation to the width of the view. */
  readonly zoom: number;
}

export abstract class UnitListViewer<
  Types extends FormatTypes,
  Options extends UnitListViewerOptions<Types>,
> extends DocumentViewer<Types, Options> {
  protected readonly surface: ViewerSurface;
  protected readonly list: UnitList<Types["run"]>;
  readonly #visible: VisibleIndexNotifier;
  /** Where links were followed, the last one at the end. */
  #trail: TopAnchor[] = [];

  protected constructor(setup: UnitListViewerSetup<Types, Options>) {
    const { container, canvasMessage, onVisibleUnitChange, options, format } = setup;
    if (container.tagName === "CANVAS") throw new Error(canvasMessage);
    super(setup);
    this.#visible = new VisibleIndexNotifier((...notice) => onVisibleUnitChange?.(...notice));
    const document = () => this.document;
    const places = setup.places ?? this.#allPlaces();
    this.list = new UnitList(container, options, {
      ...this.paintHooks,
      errors: this.errors,
      places,
      features: {
        textSelection: options.enableTextSelection,
        elementSelection: options.enableElementSelection,
        ...(format.createLoading && { createLoading: format.createLoading }),
      },
      commentFormat: options.comments ? format.comments?.(document) : undefined,
      sizeOf: (unit) =>
        this.document ? format.sizeOf(this.document, unit) : { contentWidth: 0, contentHeight: 0 },
      isHeldUp: () => format.comesInOrder === true && !this.hasAllUnits,
      onPlaced: (slot) => this.selection.redrawOutline(slot),
      onRecycled: (slot) => this.onRecycled(slot),
      onActiveCommentChange: () => {
        this.selection.clear();
        this.selection.emitChange();
      },
      onMounted: () => this.onMounted(),
    });
    const { viewport, column } = this.list;
    this.surface = {
      wrapper: viewport.wrapper,
      scrollHost: viewport.scrollHost,
      slots: () => this.list.slots,
      width: (unit) => column.width(places.nearestPlace(unit)),
      height: (unit) => column.height(places.nearestPlace(unit)),
      isSearched: (unit) => places.has(unit),
    };
    this.enterPage();
  }

  /** Whether the last unit is in sight to its end. */
  get isAtEnd(): boolean {
    const { scrollTop, clientHeight, scrollHeight } = this.list.viewport.scrollHost;
    return scrollTop + clientHeight > scrollHeight - 1;
  }

  /** The unit that is being read, as people would say. */
  get mainUnit(): number {
    return this.list.mainUnit;
  }

  get readingPlace(): ReadingPlace | undefined {
    const { top, zoom } = this.list;
    return top && { top, zoom: zoom.ratio };
  }

  /** Waits until so much of the document is there. Whoever has scrolled by then stays. */
  async goToPlace({ top, zoom }: ReadingPlace): Promise<void> {
    const { document, list } = this;
    if (!document) return;
    list.zoom.setRatio(zoom);
    const { scrollHost } = list.viewport;
    const { scrollTop } = scrollHost;
    const isThere = await this.whenThere(document, top.unit);
    if (!isThere || document !== this.document || scrollHost.scrollTop !== scrollTop) return;
    list.layOut();
    list.returnTo(top);
  }

  /** Goes to where the last link was followed; false when there is none left. */
  goBack(): boolean {
    const place = this.#trail.pop();
    if (place) this.list.returnTo(place);
    return place !== undefined;
  }

  getScale(): number {
    return this.list.zoom.getScale();
  }

  setScale(scale: number): void {
    this.list.zoom.setScale(scale);
  }

  zoomIn(): void {
    this.list.zoom.zoomIn();
  }

  zoomOut(): void {
    this.list.zoom.zoomOut();
  }

  fitWidth(): void {
    this.#fit("width");
  }

  fitPage(): void {
    this.#fit("page");
  }

  relayout(): void {
    if (this.document) this.list.layOut();
  }

  scrollToUnit(unit: number, options?: ScrollOptions): void {
    this.list.goTo(unit, options);
  }

  protected get topUnit(): number {
    return this.list.topUnit;
  }

  protected get activeComment(): ActiveComment | undefined {
    return this.list.comments?.active;
  }

  protected override leaveByLink(): void {
    const { top } = this.list;
    if (top) this.#trail.push(top);
  }

  protected override revealTarget(unit: number, target: LinkTarget<Types["link"]>): void {
    const { share } = target;
    if (share === undefined) this.reveal(unit, target.backwards);
    else this.list.returnTo({ unit, share, before: ABOVE_TARGET_PX });
  }

  protected reveal(unit: number, backwards?: boolean): void {
    this.list.goTo(unit, undefined, backwards);
  }

  protected open(): Promise<unknown> {
    const paints: WaitList = [];
    // The zoom depends on what stands beside the pages.
    this.list.comments?.refresh();
    this.list.layOut(paints);
    return Promise.all(paints);
  }

  protected clear(): void {
    this.#trail = [];
    this.list.clear();
    this.#visible.resetIndex();
  }

  protected onUnits(): void {
    this.list.layOut();
    this.list.refresh();
    this.#publishTopUnit();
  }

  /** Called after every change of what is in sight. */
  protected onMounted(): void {
    this.refreshMarks();
    this.#publishTopUnit();
  }

  protected onRecycled(_slot: UnitSlot): void {}

  protected leavePage(): void {
    this.list.destroy();
  }

  /** Comments and wider units may have drawn the view aside. */
  #fit(fit: ZoomFit): void {
    const { zoom, viewport, comments } = this.list;
    zoom.fit(fit);
    viewport.scrollHost.scrollLeft = comments?.margin.originPx ?? 0;
  }

  #publishTopUnit(): void {
    this.#visible.publish({ topIndex: this.list.topUnit }, this.unitCount, this.hasAllUnits);
  }

  #allPlaces(): UnitPlaces {
    const viewer = this;
    return {
      get count() {
        return viewer.unitCount;
      },
      unitAt: (place) => place,
      nearestPlace: (unit) => unit,
      has: (unit) => unit < viewer.unitCount,
    };
  }
}
