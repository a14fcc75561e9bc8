/*
 * Checks usualFormat against exact strings, with one test for each row of a table. The first table
 * asks for "en-US" and the second for "de-DE", as the answer depends on that argument as well as
 * on the code: "0.0%" gives "1033;0.00%" in the one and "1046;0,00%" in the other.
 */
import { expect, test } from "vitest";
import { usualFormat } from "./usual-formats.ts";

test.each([
  ["dd.mm.yyyy", "1031;DD.MM.YYYY"],
  ["d\\.m\\.yy\\ h:mm;@", "1031;DD.MM.YYYY HH:MM"],
  ["[$-407]dd.mm.yyyy hh:mm:ss", "1031;DD.MM.YYYY HH:MM:SS"],
  ["dd/mm/yyyy", "2057;DD/MM/YYYY"],
  ["m/d/yyyy", "1033;MM/DD/YYYY"],
  ["m/d/yy h:mm", "1033;MM/DD/YYYY HH:MM:SS"],
  ["yyyy/m/d", "1041;YYYY/MM/DD"],
  ["d-mmm-yy", "1033;yyyy-mm-dd"],
  ["mmmm", "1033;yyyy-mm-dd"],
  ['yyyy"年"m"月"d"日"', "1033;yyyy-mm-dd"],
  ["h:mm", "1033;hh:mm"],
  ["h:mm:ss AM/PM", "1033;hh:mm:ss AM/PM"],
  ["[h]:mm:ss", "1033;[hh]:mm:ss"],
  ["0.0%", "1033;0.00%"],
  ["0%", "1033;0%"],
  ['#,##0.00 "€"', "1082;€#,##0.00;-€#,##0.00"],
  ["#,##0 [$€-407];[Red]-#,##0 [$€-407]", "1082;€#,##0;-€#,##0"],
  ['_("$"* #,##0_);_("$"* \\(#,##0\\)', "1033;$#,##0;-$#,##0"],
  ["[$¥-411]#,##0", "1041;￥#,##0;-￥#,##0"],
  ["[$R$-416]\\ #,##0.00", "1033;#,##0.00"],
  ['_-* #,##0.00 "kg"_-', "1033;#,##0.00"],
  ["0.0000", ""],
  ["General", ""],
  ["@", "1033;@"],
])("%s becomes %s", (code, expected) => {
  expect(usualFormat(code, "en-US")).toBe(expected);
});

test.each([
  ["#,##0", "1046;#.##0"],
  ["0.0%", "1046;0,00%"],
  ["#,##0.00 [$€-407]", "1134;#.##0,00 €;-#.##0,00 €"],
  ["[$€-2]#,##0", "1134;#.##0 €;-#.##0 €"],
  ["[$R$-416]\\ #,##0.00", "1046;R$ #.##0,00;-R$ #.##0,00"],
  ["a whole amount of elsewhere", "1033;$#,##0.00;-$#,##0.00", '"$"#,##0'],
])("where a comma stands before decimals, %s becomes %s", (name, expected, code = name) => {
  // Only the last row has a third entry, which is the code under test there, while its first is
  // just a title. Elsewhere code falls back to name, which serves as both.
  expect(usualFormat(code, "de-DE")).toBe(expected);
});
