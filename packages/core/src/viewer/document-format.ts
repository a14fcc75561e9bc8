// What the viewers ask about one kind of documents. Units are its pages or slides, counted
// from 0; lengths are CSS pixels.

import type { PartFailure, PartFailures } from "../errors/part-failure-log.ts";
import type { LayoutPublications } from "../source/layout-publications.ts";
import type { ResourceMetrics } from "../worker/resource-metrics.ts";
import type { SlotRender } from "./canvas-slot-renderer.ts";
import type { ViewerDocument } from "./document-owner.ts";
import type { OutlineRect } from "./element-layer.ts";
import type { FindHighlight, FindHooks } from "./find-controller.ts";
import type { MeasureFactory } from "./find-highlights.ts";
import type { SlotFeatures, UnitSlot } from "./page-slot.ts";
import type { ReadingPart } from "./reading-tree.ts";
import type { RunBox } from "./selection/text-map.ts";
import type { TextReading } from "./selection/unit-text.ts";
import type { TextRun } from "./text-matcher.ts";
import type { CommentFormat } from "./unit-comments.ts";
import type { ContentSize } from "./zoom-steps.ts";

/** A document that may still be on its way. */
export interface ShownDocument extends ViewerDocument {
  readonly publications: LayoutPublications;
  readonly layoutComplete: boolean;
  /** Why the rest will not come. */
  readonly layoutFailure: Error | undefined;
  /** Fails when the rest cannot be had. */
  waitUntilLayoutComplete(): Promise<void>;
  getResourceMetrics(): ResourceMetrics | undefined;
}

export type DocumentLink =
  | { readonly kind: "external"; readonly url: string }
  | { readonly kind: "internal"; readonly ref: string };

export interface LinkTarget<Link> {
  /** The link, with what is known of its target. */
  readonly link: Link;
  /** Where it leads within the document; nowhere, or not yet, without it. */
  readonly unit?: number | undefined;
  /** The part of the unit that lies above the target; by default it is the whole unit. */
  readonly share?: number | undefined;
  /** Where that unit is left out, the one before it is meant. */
  readonly backwards?: boolean | undefined;
}

/** The records of a format. */
export interface FormatTypes {
  readonly failure: PartFailure;
  readonly document: ShownDocument;
  /** A piece of text as it was painted. */
  readonly run: TextRun;
  /** A unit as the viewer's users know it. */
  readonly location: object;
  readonly link: DocumentLink;
  /** An element that the reader has clicked. */
  readonly element: unknown;
  /** What the reader has selected. */
  readonly context: { readonly kind: string };
}

export interface SelectionContextOptions {
  readonly maxTextCharacters?: number | undefined;
}

/** A unit that is on the page, with its size there. */
export interface ShownUnit {
  readonly unit: number;
  readonly width: number;
  readonly height: number;
}

/** What a format knows of a run besides its text. */
export interface RunLooks {
  /** The same for all runs of a paragraph, also where it goes on on another unit. */
  readonly paragraph: string;
  /** What the paragraph stands in, from the outside in, and at last what it is itself. */
  readonly parts: readonly ReadingPart[];
  /** A canvas font. */
  readonly font: string;
  readonly link?: DocumentLink | undefined;
  readonly isRaised?: boolean | undefined;
  /** The number or sign before the paragraph. */
  readonly isLabel?: boolean | undefined;
}

export interface DocumentFormat<Types extends FormatTypes>
  extends Pick<FindHooks<Types["run"], unknown>, "acceptMatch" | "goesOn" | "isApart">,
    TextReading<Types["run"]> {
  /** The message for whoever asks about a document before there is one. */
  readonly missingMessage: string;
  load(source: string | ArrayBuffer, signal: AbortSignal): Promise<Types["document"]>;
  /** No unit comes before all above it, and showing one holds up the next. */
  readonly comesInOrder?: boolean;
  /** Units that are still to come count, too, if their number is known. */
  unitCount(document: Types["document"]): number;
  /** The size at zoom 1. */
  sizeOf(document: Types["document"], unit: number): ContentSize;
  /**
   * What there is to paint: another value when the unit has changed, and nothing while it is
   * still to come. For units that will not come it is the failure.
   */
  contentOf(document: Types["document"], unit: number): unknown;
  paint(
    document: Types["document"],
    render: SlotRender,
    onRun: ((run: Types["run"]) => void) | undefined,
    onError: (error: unknown) => void,
  ): Promise<unknown>;
  /** The text of a unit that is so wide. */
  collectRuns(
    document: Types["document"],
    unit: number,
    width: number,
  ): Promise<readonly Types["run"][]>;
  /** The same with fonts and links, where that takes longer. */
  collectLooks?(document: Types["document"], unit: number): Promise<readonly Types["run"][]>;
  /** What is copied beside the text of a run. */
  looksOf?(document: Types["document"], run: Types["run"], unit: number): RunLooks;
  locationOf(unit: number): Types["location"];
  failuresOf(document: Types["document"]): PartFailures<Types["failure"]>;
  failureKey(failure: Types["failure"]): unknown;
  createLoading?: SlotFeatures["createLoading"];

  /** Where each run of a unit stands, for whoever points at it. */
  locateRuns(
    document: Types["document"],
    shown: ShownUnit,
    runs: readonly Types["run"][],
    measure: MeasureFactory,
  ): readonly RunBox[];
  /**
   * Lays the text of a unit over its picture, to be marked and followed. Every element of text
   * names the first run that it holds as `runIndex`, and what it stands in beside the text
   * proper as `aside`. Ends with a promise when some of it comes later.
   */
  buildTextLayer(
    document: Types["document"],
    layer: HTMLElement,
    shown: ShownUnit,
    runs: readonly Types["run"][],
    measure: MeasureFactory,
    onLink: ((link: Types["link"], words: string) => void) | undefined,
  ): Promise<void> | void;
  /** Marks found text. */
  buildHighlightLayer(
    document: Types["document"],
    layer: HTMLElement,
    shown: ShownUnit,
    runs: readonly Types["run"][],
    highlights: readonly FindHighlight[],
    measure: MeasureFactory,
  ): void;

  /** The link stands on the given unit. */
  findTarget(
    document: Types["document"],
    link: Types["link"],
    unit: number,
  ): LinkTarget<Types["link"]>;

  readonly comments?:
    | ((document: () => Types["document"] | undefined) => CommentFormat)
    | undefined;
  /** Loads what finds elements and links at a point, where this comes apart from the rest. */
  readonly loadHits?: () => Promise<unknown>;
  /** The element at a point that is given in fractions of the slot's unit. */
  hitTest(
    document: Types["document"],
    slot: UnitSlot,
    x: number,
    y: number,
  ): Types["element"] | undefined;
  /** The link of the picture or shape there. The point is given in the same way. */
  linkAt?(
    document: Types["document"],
    slot: UnitSlot,
    x: number,
    y: number,
  ): Types["link"] | undefined;
  /** Nothing when the element lies on another unit. */
  outline(
    document: Types["document"],
    unit: number,
    element: Types["element"],
  ): OutlineRect | undefined;
  elementContext(element: Types["element"], options: SelectionContextOptions): Types["context"];
  /**
   * Nothing unless text inside the root is selected. `text` is all of it, as the document has
   * it; the browser knows only what is on the page.
   */
  textContext(
    root: HTMLElement,
    selection: Selection | null,
    options: SelectionContextOptions,
    text?: string,
  ): Types["context"] | undefined;
}
