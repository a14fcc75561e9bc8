// What the page and whoever lays out and paints its document ask of each other. That one runs in
// a worker, or on the page itself.

import type { UnitArea } from "@orvane/core/canvas/canvas-size";
import type { WorkerErrorPayload } from "@orvane/core/errors/error-details";
import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { FaceNames } from "@orvane/core/fonts/face-names";
import type { FaceFollower, SharedFace } from "@orvane/core/fonts/face-registry";
import type { FontNeed } from "@orvane/core/fonts/stand-in-fonts";
import type { ImageResourceOptions } from "@orvane/core/image/image-targets";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import type { Comment, Note } from "@orvane/core/models/word-document";
import type { PaintedWords } from "@orvane/core/painted-words";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { SourceCalls } from "@orvane/parsers/source/serve-source";
import type { LaidOutPage, PageBookmark } from "../layout/laid-out-page.ts";
import type { DocumentView } from "../layout/layout-source.ts";
import type { LineRequest } from "../text/shaping/face-line-probes.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type { FontQuery, FoundFonts } from "./page-fonts.ts";
import type { SentPage } from "./page-record.ts";
import type { RevisedRuns } from "./revised-runs.ts";
import type { SentText } from "./send-page.ts";

export interface DocumentSettings {
  readonly regionalFormat: string;
  readonly words: PaintedWords | undefined;
  /**
   * Text that names no language shows its ideographs as this one does. Without it, the
   * document's own counts.
   */
  readonly cjkFallback: CjkLanguage | undefined;
  readonly keepsFootnotesWhole: boolean;
  /** Without this, tracked changes are shown where the author left them visible. */
  readonly showTrackedChanges: boolean | undefined;
  readonly internalLimitScale: number;
  /** Turned off, the layout answers nobody before it is done. */
  readonly restsInLayout: boolean;
  /** Somebody waits for its first page, and not for all of it. */
  readonly isSeenEarly: boolean;
}

/** What viewers know of a document from the beginning. */
export interface DocumentFacts {
  readonly hasRevisions: boolean;
  /** They are shown from the beginning. */
  readonly showsRevisions: boolean;
  readonly comments: readonly Comment[];
  /** Why there is nothing to lay out. */
  readonly parseError: string | undefined;
}

export interface LayoutOrder {
  /** Its pages come under the same number. */
  readonly layout: number;
  readonly view: DocumentView;
  /** The number of pages that is told first. */
  readonly announceFrom: number;
}

/** What is known of a page that nobody looks at. */
export interface PageFacts extends Pick<LaidOutPage, "widthPt" | "heightPt"> {
  readonly bookmarks: readonly PageBookmark[];
  /** Comments that are about something on this page. */
  readonly comments: readonly string[];
}

export interface PageNews extends Pick<LayoutOrder, "layout"> {
  /** The pages before are as they were. */
  readonly from: number;
  readonly pages: readonly PageFacts[];
  readonly isComplete: boolean;
  /** The places of comments, if they have changed. */
  readonly commentAnchors?: CommentAnchors;
}

/** Lengths are CSS pixels. */
export interface PaintRequest {
  readonly width: number;
  readonly height: number;
  /** Device pixels to a CSS pixel. */
  readonly dpr: number;
  /** What the picture shows. */
  readonly area: UnitArea;
  /** A CSS colour; by default black, or white on a dark ground. */
  readonly defaultTextColor?: string | undefined;
  readonly imageResources?: ImageResourceOptions | undefined;
}

export interface PaintOrder extends PaintRequest {
  readonly id: number;
  readonly page: number;
}

export interface PaintedPage {
  readonly picture: ImageBitmap;
  /** What the page is painted without. */
  readonly failures: readonly WorkerErrorPayload[];
}

export interface DocumentNotes {
  readonly footnotes: readonly Note[];
  readonly endnotes: readonly Note[];
}

/** What can be asked of an open document. */
export type DocumentCalls = {
  /** Ends with the layout, or when another begins. */
  layOut(order: LayoutOrder): Promise<void>;
  /** Nothing when it was given up, or there is no such page. */
  paint(order: PaintOrder): Promise<PaintedPage | undefined>;
  giveUp(paint: number): void;
  readPage(page: number): Promise<SentPage | undefined>;
  /** Only what a search looks at. */
  readText(page: number): Promise<SentText | undefined>;
  readNotes(): Promise<DocumentNotes>;
  /** The runs that tracked changes concern, by the key of their paragraph's source. */
  readRevisions(): Promise<ReadonlyMap<string, readonly RevisedRuns[]>>;
};

export interface OpenOrder {
  readonly file: ArrayBuffer | Blob;
  readonly limits: ResourcePolicy;
  readonly settings: DocumentSettings;
  readonly hasMath: boolean;
  readonly hasTiff: boolean;
}

/** What a worker is asked that reads a document, and may do all the rest for it as well. */
export type WorkerCalls = SourceCalls<void, ResourcePolicy> &
  DocumentCalls & {
    openDocument(order: OpenOrder): Promise<DocumentFacts>;
    addFace(face: SharedFace): ReturnType<FaceFollower["add"]>;
    removeFace(id: number): ReturnType<FaceFollower["remove"]>;
  };

/** What the worker asks of the page. */
export type PageCalls = {
  onUsage(usage: ResourceUsage): void;
  onPages(news: PageNews): void;
  findFonts(query: FontQuery): Promise<FoundFonts>;
  findFaceNames(needs: readonly FontNeed[]): Promise<FaceNames>;
};

/** What the page is asked by a worker that has none of its own. */
export type WorkerHelp = {
  /** Tells the page that long work still goes on. */
  onSignOfLife(): void;
  /** How far apart they stand, per em; nothing where nobody can tell. */
  measureLines(lines: readonly LineRequest[]): Promise<readonly (number | undefined)[]>;
  decodeSvg(picture: {
    readonly part: Blob;
    readonly target: Parameters<SvgDecoder>[1];
  }): Promise<ImageBitmap>;
};
