// What the comments of a document are about: ranges of runs, paragraph by paragraph.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { DocModel } from "@orvane/core/models/word-document";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import type { Steps } from "../flow/steps.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { STEP_PARAGRAPHS, visitParagraphs } from "../prepare/walk-document.ts";

/** Some runs of a paragraph. */
export interface RunRange {
  readonly start: number;
  /** The first run behind the range. */
  readonly end: number;
}

interface CommentedRuns extends RunRange {
  readonly commentId: string;
}

/** The commented runs of each paragraph, by the key of its source. */
export type CommentAnchors = ReadonlyMap<string, readonly CommentedRuns[]>;

interface Mark {
  /** The place of the paragraph among all. */
  readonly place: number;
  readonly runIndex: number;
}

type MarkKind = NonNullable<Paragraph["commentMarks"]>[number]["kind"];
type Marks = Record<MarkKind, Mark[]>;

/** Deleted text is seen only where tracked changes are. */
export function* resolveCommentAnchors(
  document: DocModel,
  showTrackedChanges: boolean,
): Steps<CommentAnchors> {
  const anchors = new Map<string, CommentedRuns[]>();
  if (!document.comments?.length) return anchors;
  const isSeen = (run: Run) => isVisible(run, showTrackedChanges);
  const ids = new Set<string>();
  const repeated = new Set<string>();
  for (const { id } of document.comments) (ids.has(id) ? repeated : ids).add(id);
  const paragraphs: [Paragraph, StorySource][] = [];
  yield* visitParagraphs(document, (paragraph, sourceOf) =>
    paragraphs.push([paragraph, sourceOf()]),
  );
  for (const [commentId, marks] of collectMarks(paragraphs)) {
    // Nobody knows which of two comments with one name is meant.
    if (repeated.has(commentId)) continue;
    yield;
    const ranges = yield* commentedRuns(paragraphs, marks, isSeen);
    for (const [at, [place, { start, end }]] of ranges.entries()) {
      if (at % STEP_PARAGRAPHS === STEP_PARAGRAPHS - 1) yield;
      const key = sourceKey(paragraphs[place]![1]);
      const known = anchors.get(key) ?? [];
      known.push({ commentId, start, end });
      anchors.set(key, known);
    }
  }
  return anchors;
}

type Paragraphs = readonly (readonly [Paragraph, StorySource])[];

function collectMarks(paragraphs: Paragraphs): ReadonlyMap<string, Marks> {
  const byComment = new Map<string, Marks>();
  for (const [place, [{ commentMarks = [] }]] of paragraphs.entries()) {
    for (const { id, kind, runIndex } of commentMarks) {
      const marks = byComment.get(id) ?? { rangeStart: [], rangeEnd: [], reference: [] };
      marks[kind].push({ place, runIndex });
      byComment.set(id, marks);
    }
  }
  return byComment;
}

/** Nothing for marks that contradict each other. */
function* commentedRuns(
  paragraphs: Paragraphs,
  { rangeStart, rangeEnd, reference }: Marks,
  isSeen: (run: Run) => boolean,
): Steps<readonly (readonly [place: number, range: RunRange])[]> {
  const [mark] = reference;
  if (!mark || reference.length > 1 || rangeStart.length > 1 || rangeEnd.length > 1) return [];
  const first = rangeStart[0] ?? rangeEnd[0] ?? mark;
  const last = rangeEnd[0] ?? first;
  if (isBefore(last, first)) return [];
  const ranges: [number, RunRange][] = [];
  for (let { place } = first; place <= last.place; place++) {
    if (place % STEP_PARAGRAPHS === 0) yield;
    const { runs } = paragraphs[place]![0];
    const start = place === first.place ? first.runIndex : 0;
    const end = place === last.place ? last.runIndex : runs.length;
    if (runs.slice(start, end).some(isSeen)) ranges.push([place, { start, end }]);
  }
  if (ranges.length > 0) return ranges;
  // About nothing that is seen: what stands nearest has to do, after a mere point in the text,
  // or before the mark of a range, and else wherever there is something in its story.
  const isPoint = first.place === last.place && first.runIndex === last.runIndex;
  const at = isPoint ? first : mark;
  const { runs } = paragraphs[at.place]![0];
  const before = runs.findLastIndex((run, index) => index < at.runIndex && isSeen(run));
  const after = runs.findIndex((run, index) => index >= at.runIndex && isSeen(run));
  const beside = (isPoint ? [after, before] : [before, after]).find((index) => index >= 0);
  if (beside !== undefined) return [[at.place, { start: beside, end: beside + 1 }]];
  const { story, storyInstance } = paragraphs[at.place]![1];
  const holds = ([{ runs }, source]: Paragraphs[number]) =>
    source.story === story && source.storyInstance === storyInstance && runs.some(isSeen);
  const earlier = paragraphs.slice(0, at.place).findLastIndex(holds);
  const place = earlier < 0 ? paragraphs.findIndex(holds) : earlier;
  if (place < 0) return [];
  const others = paragraphs[place]![0].runs;
  const run = earlier < 0 ? others.findIndex(isSeen) : others.findLastIndex(isSeen);
  return [[place, { start: run, end: run + 1 }]];
}

function isBefore(one: Mark, other: Mark): boolean {
  return one.place < other.place || (one.place === other.place && one.runIndex < other.runIndex);
}

function isVisible(run: Run, showTrackedChanges: boolean): boolean {
  if (!showTrackedChanges && "revision" in run && isDeletion(run.revision)) return false;
  return run.type === "text" ? run.text !== "" : run.type !== "break";
}
