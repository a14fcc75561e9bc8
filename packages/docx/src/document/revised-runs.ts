// Which runs of a document its authors have inserted, deleted or moved.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Revision } from "@orvane/core/models/word-text";
import { finish } from "../flow/steps.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { visitParagraphs } from "../prepare/walk-document.ts";
import type { RunRange } from "./comment-anchors.ts";

export interface RevisedRuns extends RunRange {
  readonly revision: Revision;
}

/** The answer goes by the key of each paragraph's source. */
export function findRevisedRuns(document: DocModel): ReadonlyMap<string, readonly RevisedRuns[]> {
  const revised = new Map<string, readonly RevisedRuns[]>();
  const walk = visitParagraphs(document, ({ runs }, sourceOf) => {
    const own = runs.flatMap((run, start) => {
      const revision = "revision" in run ? run.revision : undefined;
      return revision ? [{ revision, start, end: start + 1 }] : [];
    });
    if (own.length > 0) revised.set(sourceKey(sourceOf()), own);
  });
  finish(walk);
  return revised;
}
