// Families that stand in for a missing one, best first: fonts of the systems and
// the office applications, then the free fonts that most machines can have.

import type { CjkLanguage } from "./cjk-language.ts";

export type FallbackKind = "sans" | "serif";

const regional: Readonly<Record<CjkLanguage, Readonly<Record<FallbackKind, readonly string[]>>>> = {
  jp: {
    sans: [
      "Noto Sans JP",
      "Noto Sans CJK JP",
      "Hiragino Sans",
      "Yu Gothic",
      "Meiryo",
      "MS PGothic",
    ],
    serif: [
      "Noto Serif JP",
      "Noto Serif CJK JP",
      "Hiragino Mincho ProN",
      "Yu Mincho",
      "MS PMincho",
    ],
  },
  sc: {
    sans: ["Noto Sans SC", "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei", "SimHei"],
    serif: ["Noto Serif SC", "Noto Serif CJK SC", "Songti SC", "SimSun"],
  },
  tc: {
    sans: ["Noto Sans TC", "Noto Sans CJK TC", "PingFang TC", "Microsoft JhengHei"],
    serif: ["Noto Serif TC", "Noto Serif CJK TC", "Songti TC", "PMingLiU"],
  },
  hk: {
    sans: ["Noto Sans HK", "Noto Sans CJK HK", "PingFang HK", "Microsoft JhengHei"],
    serif: ["Noto Serif HK", "Noto Serif CJK HK", "Songti TC", "MingLiU_HKSCS"],
  },
  kr: {
    sans: ["Noto Sans KR", "Noto Sans CJK KR", "Apple SD Gothic Neo", "Malgun Gothic", "Gulim"],
    serif: ["Noto Serif KR", "Noto Serif CJK KR", "AppleMyungjo", "Batang"],
  },
};

export function regionFallbackFamilies(region: CjkLanguage, kind: FallbackKind): readonly string[] {
  return regional[region][kind];
}

export const latinSansFallbacks: readonly string[] = [
  "Arial",
  "Helvetica Neue",
  "Helvetica",
  "Liberation Sans",
  "Noto Sans",
];

export const latinSerifFallbacks: readonly string[] = [
  "Times New Roman",
  "Times",
  "Liberation Serif",
  "Noto Serif",
];

/**
 * Machines have them, but browsers take another for their script: one that has its first letter,
 * and hardly any other. Every list of families has to name them; so does the application's
 * stylesheet.
 */
export const overlookedFamilies: readonly string[] = ["Noto Sans Tamil"];

/** Normalised names of the families made for Arabic; those with serifs follow naskh. */
export const arabicSerifFamilyNames: ReadonlySet<string> = new Set([
  "aldhabi",
  "amiri",
  "arabic typesetting",
  "decotype naskh",
  "noto naskh arabic",
  "sakkal majalla",
  "scheherazade new",
  "simplified arabic",
  "traditional arabic",
  "urdu typesetting",
]);

export const arabicFamilyNames: ReadonlySet<string> = new Set([
  ...arabicSerifFamilyNames,
  "al bayan",
  "al nile",
  "andalus",
  "arabic transparent",
  "baghdad",
  "damascus",
  "dubai",
  "farah",
  "geeza pro",
  "kufistandardgk",
  "noto kufi arabic",
  "noto sans arabic",
  "simplified arabic fixed",
]);
