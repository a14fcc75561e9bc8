// All that viewers ask about a page, besides its picture. It leaves the worker as JSON, which
// pages read several times as quickly as cloned records; what many runs share is written once,
// and the letters, of which there are thousands, are mere numbers.

import type { Affine } from "@orvane/core/canvas/affine";
import type { CommentArea } from "../paint/comment-areas.ts";
import type { ElementArea } from "../paint/page-elements.ts";
import {
  type DescribedPicture,
  type PageRun,
  type RunParagraph,
  unplacedRun,
} from "../paint/page-runs.ts";

export interface PageRecord {
  readonly runs: readonly PageRun[];
  readonly pictures: readonly DescribedPicture[];
  /** The uppermost stands last. */
  readonly elements: readonly ElementArea[];
  /** Comments that are about something on this page, and where that is. */
  readonly comments: ReadonlyMap<string, readonly CommentArea[]>;
}

export interface SentPage {
  /** The text of a `SentRecord`. */
  readonly record: string;
  /** Five numbers for each, in the order of `ClusterBox`. */
  readonly letters: ArrayBuffer;
}

export interface SentRecord {
  readonly paragraphs: readonly (RunParagraph | ReadParagraph)[];
  readonly fonts: readonly string[];
  readonly transforms: readonly Affine[];
  readonly runs: readonly (SentRun | SentWords)[];
  readonly pictures: readonly DescribedPicture[];
  readonly elements: readonly ElementArea[];
  readonly comments: readonly (readonly [id: string, areas: readonly CommentArea[]])[];
}

type Shared = "paragraph" | "font" | "pointToPage" | "clusterBoxes";

type OwnPart = Omit<PageRun, Shared>;
/** What runs share, by its place in the lists of the record. */
export interface SentRun extends OwnPart {
  readonly paragraph: number;
  readonly font: number;
  readonly pointToPage: number;
  /** Their number; those that stand side by side in a vertical line are few, and come here. */
  readonly clusterBoxes: number | PageRun["clusterBoxes"];
}

/** Runs of a paragraph whose places nobody asks for. A line may end after the last. */
export interface SentWords extends Pick<SentRun, "paragraph" | "endsLine"> {
  readonly texts: string[];
}

/** All that searches and copies ask about a paragraph. */
type ReadParagraph = Pick<RunParagraph, "id" | "source" | "layer" | "isRepeated">;

const unplaced: Omit<RunParagraph, keyof ReadParagraph> = {
  continuation: { continuesFromPrevious: false, continuesOnNext: false },
  flowDomainId: "",
  paintOrder: 0,
  flowBounds: { xPt: 0, yPt: 0, widthPt: 0, heightPt: 0 },
  parts: [],
};

export function readSentPage({ record, letters }: SentPage): PageRecord {
  const sent: SentRecord = JSON.parse(record);
  const { fonts, transforms } = sent;
  const paragraphs = sent.paragraphs.map((one) => ("parts" in one ? one : { ...unplaced, ...one }));
  const numbers = new Float32Array(letters);
  let at = 0;
  const next = () => numbers[at++]!;
  const readLetters = (count: number): PageRun["clusterBoxes"] => {
    const boxes: PageRun["clusterBoxes"][number][] = [];
    while (boxes.length < count) {
      const [start, end, xPt, widthPt] = [next(), next(), next(), next()];
      boxes.push({ start, end, xPt, widthPt, rtl: next() === 1 });
    }
    return boxes;
  };
  const runs = sent.runs.flatMap((run): PageRun | readonly PageRun[] => {
    const paragraph = paragraphs[run.paragraph]!;
    if ("texts" in run) {
      const { texts, endsLine } = run;
      const last = texts.length - 1;
      return texts.map((text, at) => unplacedRun(text, paragraph, endsLine && at === last));
    }
    const { clusterBoxes: boxes } = run;
    return Object.assign<OwnPart, Pick<PageRun, Shared>>(run, {
      paragraph,
      font: fonts[run.font]!,
      pointToPage: transforms[run.pointToPage]!,
      clusterBoxes: typeof boxes === "number" ? readLetters(boxes) : boxes,
    });
  });
  const { pictures, elements } = sent;
  return { runs, pictures, elements, comments: new Map(sent.comments) };
}
