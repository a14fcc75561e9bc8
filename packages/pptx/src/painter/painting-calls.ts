// What the page and the worker that paints slides ask of each other. Large records are posted
// as JSON, which pages read several times as quickly.

import type { WorkerErrorPayload } from "@orvane/core/errors/error-details";
import type { FaceFollower, SharedFace } from "@orvane/core/fonts/face-registry";
import type { OfficeFontRequest } from "@orvane/core/fonts/installed-fonts";
import type { SourceFaceNames } from "@orvane/core/fonts/sources/source-fonts";
import type { FontNeed } from "@orvane/core/fonts/stand-in-fonts";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import type { OfficeFontAnswer } from "@orvane/drawing/fonts/office-fonts";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { TableExtent } from "@orvane/drawing/paint/paint-table";
import type { SheetOptions } from "@orvane/drawing/paint/painted-size";
import type { RenderSlideOptions } from "@orvane/drawing/paint/render-options";

/** What holds for all slides of a deck, and is more than data only on the page. */
export type DeckSettings = Pick<
  RenderSlideOptions,
  | "embeddedFontAliases"
  | "embeddedFontAuthoredFamilies"
  | "embeddedFontTuples"
  | "cjkFallback"
  | "regionalFormat"
  | "words"
  | "tableRowHeightRule"
>;

export interface PaintedDeck {
  readonly slideWidth: number;
  readonly slideHeight: number;
  readonly settings: DeckSettings;
  readonly hasMath: boolean;
  readonly hasTiff: boolean;
  readonly hasFontSources: boolean;
}

export interface PaintOrder
  extends SheetOptions,
    Pick<RenderSlideOptions, "dim" | "imageResources"> {
  readonly id: number;
  readonly index: number;
  /** Only once for each slide; from then on the worker has it. JSON. */
  readonly slide: string | undefined;
  readonly wantsRuns: boolean;
  /** If this is false, the text alone is of use. */
  readonly wantsPicture: boolean;
}

export interface PaintedSlide {
  readonly picture?: ImageBitmap;
  /** JSON; see `readRuns`. */
  readonly runs: string;
  readonly tables: ReadonlyMap<number, TableExtent>;
  readonly pictureFailures: readonly WorkerErrorPayload[];
}

export function readRuns({ runs }: PaintedSlide): readonly SlideTextRunReport[] {
  return JSON.parse(runs);
}

/** What the worker is asked. */
export type PaintingCalls = {
  open(deck: PaintedDeck): void;
  addFace(face: SharedFace): ReturnType<FaceFollower["add"]>;
  removeFace(id: number): ReturnType<FaceFollower["remove"]>;
  /** Nothing when it was given up. */
  paint(order: PaintOrder): Promise<PaintedSlide | undefined>;
  giveUp(id: number): void;
};

/** What the page is asked. */
export type PageCalls = {
  /** Reads a part of the deck's file. */
  readPart(part: { readonly path: string; readonly type: string }): Promise<Blob>;
  decodeSvg(picture: {
    readonly part: Blob;
    readonly target: Parameters<SvgDecoder>[1];
  }): Promise<ImageBitmap>;
  /** Asks the deck's font sources. */
  findFonts(needs: readonly FontNeed[]): Promise<SourceFaceNames>;
  findOfficeFonts(requests: readonly OfficeFontRequest[]): Promise<OfficeFontAnswer>;
};
