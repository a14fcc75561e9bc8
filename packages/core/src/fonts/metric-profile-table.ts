// The rows behind `findFontMetricProfiles`: faces of the office applications, then
// of macOS, then open ones. Every value is that of the face's own tables, or of the
// font file named beside the row; `scripts/print-metric-profile.mjs` prints a row
// from a font file. What nobody could read stays out (an average width is then 0).

import type { FaceStyle, FontMetricProfile } from "./font-metric-profile.ts";

/**
 * Typographic metrics are not picked, so no row that `compatibleFaces` builds from these heights
 * carries `typoMetrics`.
 */
type Heights = Pick<FontMetricProfile, "unitsPerEm" | "hhea" | "win">;

/**
 * The four faces of a family whose heights a metric-compatible free font tells. Its
 * widths, lines and forms are its own, so they are left out.
 */
function compatibleFaces(
  source: FontMetricProfile["source"],
  family: string,
  heights: Heights,
  postScriptNames: readonly [regular: string, bold: string, italic: string, boldItalic: string],
): FontMetricProfile[] {
  // The order has to match the `postScriptNames` tuple, because the two are joined by index: entry
  // 2 pairs "Arial Italic" with "Arial-ItalicMT". Reordering one side alone would give a face the
  // alias of another.
  const variants: readonly (readonly [number, FaceStyle, string])[] = [
    [400, "normal", family],
    [700, "normal", `${family} Bold`],
    [400, "italic", `${family} Italic`],
    [700, "italic", `${family} Bold Italic`],
  ];
  // Every variant keeps the bare family name as an alias, so that one name reaches all four and
  // weight and style choose among them. For the regular face the full name equals the family, and
  // the set drops the repeat: Arial regular gets "Arial" and "ArialMT", the bold one "Arial",
  // "Arial Bold" and "Arial-BoldMT".
  return variants.map(([weight, style, fullName], index) => ({
    source,
    family,
    aliases: [...new Set([family, fullName, postScriptNames[index]!])],
    weight,
    style,
    xAvgCharWidth: 0,
    farEastCodePage: false,
    ...heights,
  }));
}

/**
 * What the four Calibri rows share; each adds its own aliases, weight, style and width. Without
 * `as const` the source would widen to string and the heights to plain number arrays when spread
 * into a row.
 */
const calibri = {
  source: "office-mac",
  family: "Calibri",
  unitsPerEm: 2048,
  hhea: [1950, -550, 0],
  win: [1950, 550],
  farEastCodePage: false,
} as const;

/**
 * Family and weight are left to the rows, while the upright style is fixed here. With the far-east
 * flag set, `wordLineMetrics` adds 0.27 of the height above the characters: 1802 + 246 = 2048
 * units, so a line is 1.27 em high.
 */
const bizUd = {
  source: "published-open-font",
  style: "normal",
  unitsPerEm: 2048,
  hhea: [1802, -246, 0],
  win: [1802, 246],
  farEastCodePage: true,
  stackedVerticalGlyphs: "…‥‐←→↑↓―∥、。ー～＝＿￣｜（）〔〕［］｛｝〈〉《》「」『』【】〖〗",
  stackedVrt2OnlyGlyphs: "()<>[]{}",
} as const;

/**
 * Because of `evidencedFormats`, `findFontMetricProfiles` gives out these rows only for a query
 * whose format is "docx"; a query with another format, or with none, does not get them.
 */
const notoSansJp = {
  source: "published-open-font",
  family: "Noto Sans JP",
  style: "normal",
  unitsPerEm: 1000,
  hhea: [1160, -288, 0],
  win: [1160, 288],
  farEastCodePage: true,
  evidencedFormats: ["docx"],
} as const;

/**
 * Lookup is exact, so a listed family can still lack a variant: Aptos has only its 300 italic
 * here. That row also shows why `typoMetrics` matters: `officeLineMetrics` takes 1923 + 577 = 2500
 * units from it, whereas `wordLineMetrics` takes the Windows heights, 2068 + 563 = 2631.
 */
const officeFaces: readonly FontMetricProfile[] = [
  {
    source: "office-mac",
    family: "Aptos",
    aliases: ["Aptos", "Aptos Light", "Aptos-LightItalic"],
    weight: 300,
    style: "italic",
    unitsPerEm: 2048,
    xAvgCharWidth: 1122,
    hhea: [1923, -577, 0],
    win: [2068, 563],
    typoMetrics: [1923, -577, 0],
    farEastCodePage: false,
    panose: [2, 11],
    decoration: [-100, 50, 731, 102],
  },
  // LiberationSans-*.ttf
  ...compatibleFaces(
    "office-mac",
    "Arial",
    { unitsPerEm: 2048, hhea: [1854, -434, 67], win: [1854, 434] },
    ["ArialMT", "Arial-BoldMT", "Arial-ItalicMT", "Arial-BoldItalicMT"],
  ),
  {
    ...calibri,
    aliases: ["Calibri"],
    weight: 400,
    style: "normal",
    xAvgCharWidth: 1067,
    panose: [2, 15],
    decoration: [-232, 134, 512, 134],
  },
  // Carlito-Bold.ttf
  {
    ...calibri,
    aliases: ["Calibri", "Calibri-Bold"],
    weight: 700,
    style: "normal",
    xAvgCharWidth: 0,
  },
  // Carlito-Italic.ttf
  {
    ...calibri,
    aliases: ["Calibri", "Calibri-Italic"],
    weight: 400,
    style: "italic",
    xAvgCharWidth: 0,
  },
  {
    ...calibri,
    aliases: ["Calibri", "Calibri-BoldItalic"],
    weight: 700,
    style: "italic",
    xAvgCharWidth: 1099,
    panose: [2, 15],
    decoration: [-232, 134, 512, 186],
  },
  {
    source: "office-mac",
    family: "MS Mincho",
    aliases: ["MS Mincho", "ＭＳ 明朝", "MS-Mincho"],
    weight: 400,
    style: "normal",
    unitsPerEm: 256,
    xAvgCharWidth: 128,
    hhea: [220, -36, 0],
    win: [220, 36],
    farEastCodePage: true,
    panose: [2, 2],
    decoration: [-24, 12, 66, 13],
    stackedVerticalGlyphs: "…‥‐←→↑↓―∥、。ー～＝＿￣｜（）〔〕［］｛｝〈〉《》「」『』【】〖〗",
  },
];

/**
 * Hiragino Sans shows a line gap that is partly used up. Its Windows heights, 1000 + 234, exceed
 * the header's 880 + 120 by 234, so `wordLineMetrics` keeps 500 - 234 = 266 as leading and reaches
 * 1500 units before the far-east extra. The row is filed under weight 300, so a query for 400 does
 * not find it.
 */
const systemFaces: readonly FontMetricProfile[] = [
  {
    source: "macos-system",
    family: "Hiragino Sans",
    aliases: [
      "Hiragino Sans",
      "Hiragino Sans W3",
      "HiraginoSans-W3",
      "ヒラギノ角ゴシック",
      "ヒラギノ角ゴシック W3",
    ],
    weight: 300,
    style: "normal",
    unitsPerEm: 1000,
    xAvgCharWidth: 544,
    hhea: [880, -120, 500],
    win: [1000, 234],
    farEastCodePage: true,
    panose: [2, 11],
    decoration: [-75, 50, 327, 50],
    stackedVerticalGlyphs: "…‥←→↑↓―、。ー～＝＿￣｜（）〔〕［］｛｝〈〉《》「」『』【】〖〗",
    stackedVrt2OnlyGlyphs: "()<>[]{}‐∥",
  },
  // LiberationMono-*.ttf
  ...compatibleFaces(
    "macos-supplemental",
    "Courier New",
    { unitsPerEm: 2048, hhea: [1705, -615, 0], win: [1705, 615] },
    ["CourierNewPSMT", "CourierNewPS-BoldMT", "CourierNewPS-ItalicMT", "CourierNewPS-BoldItalicMT"],
  ),
  // LiberationSerif-*.ttf
  ...compatibleFaces(
    "macos-supplemental",
    "Times New Roman",
    { unitsPerEm: 2048, hhea: [1825, -443, 87], win: [1825, 443] },
    [
      "TimesNewRomanPSMT",
      "TimesNewRomanPS-BoldMT",
      "TimesNewRomanPS-ItalicMT",
      "TimesNewRomanPS-BoldItalicMT",
    ],
  ),
];

/**
 * Style comes from the shared objects and is normal throughout, so an italic query finds none of
 * these. A zero width, as for the bold BIZ UDMincho, means unknown, not narrow.
 */
const openFaces: readonly FontMetricProfile[] = [
  // BIZUDGothic-Regular.ttf
  {
    ...bizUd,
    family: "BIZ UDGothic",
    aliases: ["BIZ UDGothic", "BIZ UDゴシック", "BIZUDGothic-Regular"],
    weight: 400,
    xAvgCharWidth: 1962,
  },
  // BIZUDGothic-Bold.ttf
  {
    ...bizUd,
    family: "BIZ UDGothic",
    aliases: ["BIZ UDGothic", "BIZ UDゴシック", "BIZUDGothic-Bold"],
    weight: 700,
    xAvgCharWidth: 1963,
  },
  // BIZUDMincho-Regular.ttf
  {
    ...bizUd,
    family: "BIZ UDMincho",
    aliases: ["BIZ UDMincho", "BIZ UD明朝", "BIZUDMincho-Regular"],
    weight: 400,
    xAvgCharWidth: 1959,
  },
  {
    ...bizUd,
    family: "BIZ UDMincho",
    aliases: ["BIZ UDMincho", "BIZ UD明朝", "BIZUDMincho-Bold"],
    weight: 700,
    xAvgCharWidth: 0,
  },
  {
    ...notoSansJp,
    aliases: ["Noto Sans JP", "NotoSansJP-Regular"],
    weight: 400,
    xAvgCharWidth: 982,
  },
  {
    ...notoSansJp,
    aliases: ["Noto Sans JP", "NotoSansJP-Bold"],
    weight: 700,
    xAvgCharWidth: 983,
  },
];

/**
 * The order of the three spreads is the order in which lookups return records. Callers receive
 * these very objects, hence the freeze; it covers the row itself, not the arrays inside it.
 */
export const metricProfileTable: readonly FontMetricProfile[] = [
  ...officeFaces,
  ...systemFaces,
  ...openFaces,
].map((profile) => Object.freeze(profile));
