/** What a document says wrongly about an object, or does not say. */
export interface AnchorProblem {
  readonly code:
    | "missing-relative-from"
    | "invalid-relative-from"
    | "missing-axis-choice"
    | "invalid-axis-choice"
    | "invalid-axis-value"
    | "invalid-wrap-polygon";
  readonly path: string;
  readonly message: string;
}
