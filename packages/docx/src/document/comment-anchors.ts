// What the comments of a document are about: ranges of runs, paragraph by paragraph.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import { sourceKey } from "../blocks/resource-keys.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { visitParagraphs } from "../blocks/walk-document.ts";
import { finish } from "../flow/steps.ts";

/** `end` is the first run behind the range. */
export interface CommentedRuns {
  readonly commentId: string;
  readonly start: number;
  readonly end: number;
}

/** By the key of the paragraph's source. */
export type CommentAnchors = ReadonlyMap<string, readonly CommentedRuns[]>;

interface Mark {
  /** Of the paragraph. */
  readonly place: number;
  readonly runIndex: number;
}

type MarkKind = NonNullable<Paragraph["commentMarks"]>[number]["kind"];
type Marks = Record<MarkKind, Mark[]>;

export function resolveCommentAnchors(document: DocModel): CommentAnchors {
  const anchors = new Map<string, CommentedRuns[]>();
  if (!document.comments?.length) return anchors;
  const paragraphs: [Paragraph, StorySource][] = [];
  const walk = visitParagraphs(document, (paragraph, sourceOf) =>
    paragraphs.push([paragraph, sourceOf()]),
  );
  finish(walk);
  for (const [commentId, marks] of collectMarks(paragraphs)) {
    for (const [place, { start, end }] of commentedRuns(paragraphs, marks)) {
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

type RunRange = Pick<CommentedRuns, "start" | "end">;

/** Nothing for marks that contradict each other. */
function commentedRuns(
  paragraphs: Paragraphs,
  { rangeStart, rangeEnd, reference }: Marks,
): readonly (readonly [place: number, range: RunRange])[] {
  const [mark] = reference;
  if (!mark || reference.length > 1 || rangeStart.length > 1 || rangeEnd.length > 1) return [];
  const first = rangeStart[0] ?? rangeEnd[0] ?? mark;
  const last = rangeEnd[0] ?? first;
  if (isBefore(last, first)) return [];
  const ranges: [number, RunRange][] = [];
  for (let { place } = first; place <= last.place; place++) {
    const { runs } = paragraphs[place]![0];
    const start = place === first.place ? first.runIndex : 0;
    const end = place === last.place ? last.runIndex : runs.length;
    if (runs.slice(start, end).some(isSeen)) ranges.push([place, { start, end }]);
  }
  if (ranges.length > 0) return ranges;
  // About nothing that is seen: what stands nearest to the mark has to do.
  const { runs } = paragraphs[mark.place]![0];
  const before = runs.findLastIndex((run, index) => index < mark.runIndex && isSeen(run));
  const nearest = before < 0 ? runs.findIndex(isSeen) : before;
  return nearest < 0 ? [] : [[mark.place, { start: nearest, end: nearest + 1 }]];
}

function isBefore(one: Mark, other: Mark): boolean {
  return one.place < other.place || (one.place === other.place && one.runIndex < other.runIndex);
}

function isSeen(run: Run): boolean {
  return run.type === "text" ? run.text !== "" : run.type !== "break";
}
