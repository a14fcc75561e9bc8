// How high office applications make a single line of a face, from the values of
// its tables. All results are per em.

export interface FaceHeights {
  readonly unitsPerEm: number;
  readonly hheaAscent: number;
  /** Negative below the baseline, as in the table. */
  readonly hheaDescent: number;
  readonly hheaLineGap: number;
  readonly winAscent?: number | undefined;
  readonly winDescent?: number | undefined;
  /** Absent when nobody can say; then there is no answer either. */
  readonly farEastCodePage?: boolean | null | undefined;
}

export interface LineHeightRatios {
  readonly lineHeightRatio: number;
  readonly designAscentRatio: number;
  readonly designDescentRatio: number;
}

/** What a line of a far-east face gains above its characters, of their height. */
export const FAR_EAST_EXTRA = 0.27;

/**
 * The Windows heights, and as much of the line gap as the ordinary heights do not
 * already hold: the published advice for line spacing.
 */
export function wordLineMetrics(face: FaceHeights): LineHeightRatios | undefined {
  const { unitsPerEm, hheaAscent, hheaDescent, hheaLineGap, farEastCodePage } = face;
  if (farEastCodePage === undefined || farEastCodePage === null || !(unitsPerEm > 0)) {
    return undefined;
  }
  const ascent = face.winAscent || hheaAscent;
  const descent = face.winDescent || -hheaDescent;
  const leading = Math.max(0, hheaLineGap - (ascent + descent - (hheaAscent - hheaDescent)));
  const height = ascent + descent + leading;
  if (!(height > 0)) return undefined;
  const extra = farEastCodePage ? height * FAR_EAST_EXTRA : 0;
  return {
    lineHeightRatio: (height + extra) / unitsPerEm,
    designAscentRatio: (ascent + extra) / unitsPerEm,
    designDescentRatio: (descent + leading) / unitsPerEm,
  };
}

export interface OfficeFace {
  /** The face belongs to the system, or was brought along by the office applications. */
  readonly faceSource: "system" | "office-bundle";
  readonly unitsPerEm: number;
  readonly hhea: readonly [number, number, number];
  readonly win: readonly [number, number];
  readonly typoMetrics?: readonly [number, number, number] | undefined;
  readonly farEastCodePage: boolean;
}

/**
 * The box of a line outside word processing. Faces of the system go by what the system
 * reads, the horizontal header; those of the office applications by their own rule.
 */
export function officeLineMetrics({
  faceSource,
  unitsPerEm,
  hhea: [hheaAscent, hheaDescent, hheaLineGap],
  win: [winAscent, winDescent],
  typoMetrics,
  farEastCodePage,
}: OfficeFace): { readonly ascentRatio: number; readonly descentRatio: number } | undefined {
  if (!(unitsPerEm > 0)) return undefined;
  if (faceSource === "system" || typoMetrics) {
    const [ascender, descender, lineGap] = typoMetrics ?? [hheaAscent, hheaDescent, hheaLineGap];
    if (!(ascender - descender > 0)) return undefined;
    return {
      ascentRatio: (ascender + Math.max(0, lineGap)) / unitsPerEm,
      descentRatio: -descender / unitsPerEm,
    };
  }
  const heights = { hheaAscent, hheaDescent, hheaLineGap, winAscent, winDescent };
  const line = wordLineMetrics({ unitsPerEm, farEastCodePage, ...heights });
  return line && { ascentRatio: line.designAscentRatio, descentRatio: line.designDescentRatio };
}
