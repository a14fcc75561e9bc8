/** One face. Lengths are in the face's font units, upwards from the baseline. */
export interface FontMetricProfile {
  /** Where such a face is found. */
  readonly source: "office-mac" | "macos-system" | "macos-supplemental" | "published-open-font";
  readonly family: string;
  /** Every name under which the face is asked for. */
  readonly aliases: readonly string[];
  readonly weight: number;
  readonly style: FaceStyle;
  readonly unitsPerEm: number;
  /** 0 where it is not known. */
  readonly xAvgCharWidth: number;
  /** Ascender, descender (negative) and line gap. */
  readonly hhea: readonly [number, number, number];
  /** Ascent and descent, both positive. */
  readonly win?: readonly [number, number];
  /** Ascender, descender (negative) and line gap; goes before `win`. */
  readonly typoMetrics?: readonly [number, number, number];
  /** The face declares a Japanese, Chinese or Korean code page. */
  readonly farEastCodePage: boolean;
  readonly panose?: readonly [number, number];
  /** Underline position and thickness, strikeout position and thickness. */
  readonly decoration?: readonly [number, number, number, number];
  /** Characters with vertical forms of their own in upright vertical text. */
  readonly stackedVerticalGlyphs?: string;
  /** Characters whose vertical forms only the vrt2 feature offers. */
  readonly stackedVrt2OnlyGlyphs?: string;
  /** The document formats that may use the record; absent means all. */
  readonly evidencedFormats?: readonly string[];
}

export type FaceStyle = "normal" | "italic";

/** Where a face has its lines under and through the text: parts of the em, down from the baseline. */
export interface FaceDecoration {
  readonly underlineTopEm: number;
  readonly underlineThicknessEm: number;
  readonly strikeTopEm: number;
  readonly strikeThicknessEm: number;
}

export function decorationOf({
  decoration,
  unitsPerEm,
}: FontMetricProfile): FaceDecoration | undefined {
  if (!decoration) return undefined;
  const [underline, underlineThickness, strike, strikeThickness] = decoration;
  return {
    underlineTopEm: -underline / unitsPerEm,
    underlineThicknessEm: underlineThickness / unitsPerEm,
    strikeTopEm: -strike / unitsPerEm,
    strikeThicknessEm: strikeThickness / unitsPerEm,
  };
}
