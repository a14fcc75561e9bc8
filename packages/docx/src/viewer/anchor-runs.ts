// What comments and tracked changes are about, as a page shows it: for whoever lists them in
// a place of their own.

import { getOrMake } from "@orvane/core/get-or-make";
import type { Comment } from "@orvane/core/models/word-document";
import type { Revision } from "@orvane/core/models/word-text";
import {
  buildCommentThreads,
  type CommentThread,
} from "@orvane/core/viewer/comments/comment-threads";
import type { RunRange } from "../document/comment-anchors.ts";
import type { DocxDocument } from "../document/docx-document.ts";
import type { PageRun } from "../paint/page-runs.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";

/** Comments come in the order of the document, each with its answers. */
export function resolveDocxCommentThreads({
  comments,
}: Pick<DocxDocument, "comments">): readonly CommentThread<Comment>[] {
  return buildCommentThreads(comments);
}

/** The runs that comments are about, by the comment's id. */
export function resolveCommentAnchorRuns(
  document: DocxDocument,
  pageIndex: number,
): Promise<ReadonlyMap<string, readonly PageRun[]>> {
  const anchors = document.commentAnchorRanges;
  return anchoredRuns(document, pageIndex, anchors, ({ commentId }) => commentId);
}

/** Deleted text is there while the document shows its changes. */
export async function resolveRevisionAnchorRuns(
  document: DocxDocument,
  pageIndex: number,
): Promise<ReadonlyMap<Revision, readonly PageRun[]>> {
  const revised = await document.readRevisions();
  return anchoredRuns(document, pageIndex, revised, ({ revision }) => revision);
}

async function anchoredRuns<Anchor extends RunRange, Subject>(
  document: DocxDocument,
  pageIndex: number,
  anchors: ReadonlyMap<string, readonly Anchor[]>,
  subjectOf: (anchor: Anchor) => Subject,
): Promise<ReadonlyMap<Subject, readonly PageRun[]>> {
  const found = new Map<Subject, PageRun[]>();
  for (const run of await document.collectPageRuns(pageIndex)) {
    const { paragraph, sourceRunIndex = -1 } = run;
    for (const anchor of anchors.get(sourceKey(paragraph.source)) ?? []) {
      if (sourceRunIndex < anchor.start || sourceRunIndex >= anchor.end) continue;
      const subject = subjectOf(anchor);
      getOrMake(found, subject, () => []).push(run);
    }
  }
  return found;
}
