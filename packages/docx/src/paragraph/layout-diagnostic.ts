// What a document asks for and does not get. Reported beside the pages, never thrown.

import type { AnchorProblem } from "../text/floats/anchor-problem.ts";
import type { StorySource } from "./story-source.ts";

export interface LayoutDiagnostic {
  readonly code: "UNSUPPORTED_FEATURE" | "MISSING_RESOURCE";
  readonly severity: "warning" | "error";
  readonly message: string;
  readonly source?: StorySource;
  /** What is wrong with the place of an object. */
  readonly problem?: AnchorProblem;
}
