export interface ParagraphCutFacts {
  readonly widowControl: boolean;
  /** The lines from `start` to before `end` stay, the others go on elsewhere. */
  readonly start: number;
  readonly end: number;
  readonly total: number;
  readonly canRelocate: boolean;
}

/** No paragraph leaves a single first line behind, nor carries a single last one over. */
export function widowRule({
  widowControl,
  start,
  end,
  total,
  canRelocate,
}: ParagraphCutFacts): "accept" | "relocate" | "dropLastLine" {
  const [staying, leaving] = [end - start, total - end];
  if (!widowControl || leaving === 0) return "accept";
  const whole = canRelocate ? "relocate" : "accept";
  const isFirstLineAlone = start === 0 && staying === 1;
  if (isFirstLineAlone) return whole;
  if (leaving > 1) return "accept";
  // Two lines go on together; what is left must not be a single first line then.
  const leavesTwo = staying === 1 || (start === 0 && staying === 2);
  return leavesTwo ? whole : "dropLastLine";
}
