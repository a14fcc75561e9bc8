// Formats that every workbook has without naming them.

import type { CjkLanguage } from "../fonts/cjk-language.ts";

/**
 * Numbers whose code does not depend on the workbook's language. Those missing here, such as 0 or
 * 27 to 36, are left to the lookup below. 14 and 22 stand in month-first order, while
 * `formatBuiltinDate` writes the same two numbers in the reader's language.
 */
const codes: Readonly<Record<number, string>> = {
  1: "0",
  2: "0.00",
  3: "#,##0",
  4: "#,##0.00",
  5: '"$"#,##0_);("$"#,##0)',
  6: '"$"#,##0_);[Red]("$"#,##0)',
  7: '"$"#,##0.00_);("$"#,##0.00)',
  8: '"$"#,##0.00_);[Red]("$"#,##0.00)',
  9: "0%",
  10: "0.00%",
  11: "0.00E+00",
  12: "# ?/?",
  13: "# ??/??",
  14: "m/d/yyyy",
  15: "d-mmm-yy",
  16: "d-mmm",
  17: "mmm-yy",
  18: "h:mm AM/PM",
  19: "h:mm:ss AM/PM",
  20: "h:mm",
  21: "h:mm:ss",
  22: "m/d/yyyy h:mm",
  37: "#,##0_);(#,##0)",
  38: "#,##0_);[Red](#,##0)",
  39: "#,##0.00_);(#,##0.00)",
  40: "#,##0.00_);[Red](#,##0.00)",
  41: '_(* #,##0_);_(* (#,##0);_(* "-"_);_(@_)',
  42: '_("$"* #,##0_);_("$"* (#,##0);_("$"* "-"_);_(@_)',
  43: '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)',
  44: '_("$"* #,##0.00_);_("$"* (#,##0.00);_("$"* "-"??_);_(@_)',
  45: "mm:ss",
  46: "[h]:mm:ss",
  47: "mm:ss.0",
  48: "##0.0E+0",
  49: "@",
};

/**
 * One row holds a code and then all numbers that share it. Within a language a number should stand
 * in one row only, since the search stops at the first match.
 */
type Numbered = readonly (readonly [code: string, ...numbers: number[]])[];

const taiwanese: Numbered = [
  ["[$-404]e/m/d", 27, 36, 50, 57],
  ['[$-404]e"年"m"月"d"日"', 28, 29, 51, 54, 58],
  ["m/d/yy", 30],
  ['yyyy"年"m"月"d"日"', 31],
  ['hh"時"mm"分"', 32],
  ['hh"時"mm"分"ss"秒"', 33],
  ['上午/下午hh"時"mm"分"', 34, 52, 55],
  ['上午/下午hh"時"mm"分"ss"秒"', 35, 53, 56],
];

/** These numbers mean other dates and times in each language. */
const eastAsianCodes: Readonly<Record<CjkLanguage | "none", Numbered>> = {
  sc: [
    ['yyyy"年"m"月"', 27, 36, 50, 52, 57],
    ['m"月"d"日"', 28, 29, 51, 53, 54, 58],
    ["m/d/yy", 30],
    ['yyyy"年"m"月"d"日"', 31],
    ['h"时"mm"分"', 32],
    ['h"时"mm"分"ss"秒"', 33],
    ['上午/下午h"时"mm"分"', 34, 55],
    ['上午/下午h"时"mm"分"ss"秒"', 35, 56],
  ],
  tc: taiwanese,
  hk: taiwanese,
  jp: [
    ["[$-411]ge.m.d", 27, 36, 50, 57],
    ['[$-411]ggge"年"m"月"d"日"', 28, 29, 51, 54, 58],
    ["m/d/yy", 30],
    ['yyyy"年"m"月"d"日"', 31],
    ['h"時"mm"分"', 32],
    ['h"時"mm"分"ss"秒"', 33],
    ['yyyy"年"m"月"', 34, 52, 55],
    ['m"月"d"日"', 35, 53, 56],
  ],
  kr: [
    ['yyyy"年" mm"月" dd"日"', 27, 36, 50, 57],
    ["mm-dd", 28, 29, 51, 54, 58],
    ["mm-dd-yy", 30],
    ['yyyy"년" mm"월" dd"일"', 31],
    ['h"시" mm"분"', 32],
    ['h"시" mm"분" ss"초"', 33],
    ["yyyy-mm-dd", 34, 35, 52, 53, 55, 56],
  ],
  // Nobody knows the workbook's language: a day is a day, and a time a time.
  none: [
    ["m/d/yyyy", 27, 28, 29, 30, 31, 34, 35, 36, 50, 51, 52, 53, 54, 55, 56, 57, 58],
    ["h:mm", 32],
    ["h:mm:ss", 33],
  ],
};

/**
 * The common table wins, so the language matters only for numbers it lacks: 14 is "m/d/yyyy" even
 * for "jp". 31 gives the year-month-day code with 年, 月 and 日 for "jp", but "m/d/yyyy" when no
 * language is passed. A number found in neither table, such as 0 or 200, gives "General".
 */
export function builtInFormat(id: number, language: CjkLanguage | "none" = "none"): string {
  // Kept as a function so that the rows are searched only after the common table has no entry.
  // Without a matching row it yields undefined, which leads on to "General".
  const eastAsian = () =>
    eastAsianCodes[language].find(([, ...numbers]) => numbers.includes(id))?.[0];
  return codes[id] ?? eastAsian() ?? "General";
}
