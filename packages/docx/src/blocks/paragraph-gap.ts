/** What the gap between two paragraphs depends on. */
export interface ParagraphSpaces {
  readonly spacing: { readonly beforePt: number; readonly afterPt: number };
  readonly contextualSpacing: boolean;
  readonly styleId?: string;
}

/** The space between two neighbours: the larger of both, or in old documents their sum. */
export function paragraphGap(
  previous: ParagraphSpaces | undefined,
  current: ParagraphSpaces,
  additive: boolean,
): number {
  if (!previous) return current.spacing.beforePt;
  const sameStyle = previous.styleId === current.styleId;
  const afterPt = sameStyle && previous.contextualSpacing ? 0 : previous.spacing.afterPt;
  const beforePt = sameStyle && current.contextualSpacing ? 0 : current.spacing.beforePt;
  return additive ? afterPt + beforePt : Math.max(afterPt, beforePt);
}
