/*
 * Checks date sections from serial number to printed text, then the serial arithmetic beneath
 * them. Most cases go through one helper that compiles and formats a section with the locale and
 * date system pinned; the system-format test also covers built-in formats, and the last test
 * compares the conversions with JavaScript's own UTC dates. Expected names such as "März" or
 * "марта" come from the runtime's language data, so a runtime without that data fails here though
 * the code has not changed.
 */
import { describe, expect, test } from "vitest";
import { formatBuiltinDate } from "./built-in-dates.ts";
import { formatDateWithCode } from "./date-section.ts";
import { datePartsOf, dateToSerial, serialToDate } from "./date-serials.ts";

/**
 * The default locale matters: without one, formatDateWithCode resolves a regional format, and the
 * results could depend on more than the section.
 */
const shown = (serial: number, section: string, locale = "en-US", date1904 = false) =>
  formatDateWithCode(serial, section, date1904, locale);

describe("dates and times", () => {
  // Serial 60 prints 28 February just as 59 does: below 60 one day is added, 59 + 1 = 60, and 60
  // itself stays as it is. 0.50000579 is 500 ms past noon, cut to "12:00:00" but shown as
  // "12:00:00.5" with a fraction, while 1234.567 ends in 28.8 s and rounds to 29 as a duration.
  test.each([
    [45000, "yyyy-mm-dd", "2023-03-15"],
    [61, "yyyy-mm-dd", "1900-03-01"],
    [60, "yyyy-mm-dd", "1900-02-28"],
    [1, "yyyy-mm-dd", "1900-01-01"],
    [0, "yyyy-mm-dd", "1899-12-31"],
    [2958465.9999, "yyyy-mm-dd hh:mm:ss", "9999-12-31 23:59:51"],
    [2958466, "yyyy-mm-dd", "#"],
    [-1, "yyyy", "#"],
    [1.5, "[h]:mm", "36:00"],
    [-0.25, "[h]:mm", "-6:00"],
    [-0.25, "h:mm", "#"],
    [1.5, "[mm]:ss", "2160:00"],
    [1234.567, "[h]:mm:ss", "29629:36:29"],
    [0.5, "h:mm AM/PM", "12:00 PM"],
    [0, "h AM/PM", "12 AM"],
    [45000.75, "yyyy/m/d_ AM/PM h:mm_)", "2023/3/15 PM 6:00"],
    [0.75, "hh:mm a/p", "06:00 P"],
    [45000.75, "mm/dd/yyyy hh:mm", "03/15/2023 18:00"],
    [45000.75, "m:ss", "0:00"],
    [45000.75, 'h"h"mm', "18h00"],
    [45000.01, 'm "min" s "s"', "14 min 24 s"],
    [45000.75, 'h"時"mm"分"ss"秒"', "18時00分00秒"],
    [0.50000579, "hh:mm:ss", "12:00:00"],
    [0.50000579, "hh:mm:ss.0", "12:00:00.5"],
    [45000, "mmm mmmm mmmmm ddd dddd", "Mar March M Wed Wednesday"],
    [45000, "[Q] [QQ] [WW] [WW:1,4]", "Q1 1st quarter 11 11"],
    [44196, "[WW]", "1"],
    [44197, "[WW:1,4]", "53"],
    [45000, '[$-411]ggge"年"m"月"d"日"', "令和5年3月15日"],
    [45000, "[$-411]gee", "R05"],
    [45000, "[$-411]rr", "令和05"],
    [45000, "[$-411]mmmm", "March"],
    [45000, "[$-411][QQ]", "第１四半期"],
    [32515, "[$-411]ge", "S64"],
    [32516, "[$-411]ge", "H1"],
    [45000, "aaa", "水"],
    [45000, "ggg", ""],
    [45000, "[$-407]mmmm", "März"],
    [45000, "[$-419]mmmm yyyy", "март 2023"],
    [45000, "[$-FC19]d mmmm yyyy", "15 марта 2023"],
    [45000, "[$-804]aaa aaaa", "三 星期三"],
    [45000.75, '上午/下午h"时"', "下午6时"],
    [45000.25, "[$-412]AM/PM h:mm", "오전 6:00"],
    [45000, "[$-404]e/m/d", "112/3/15"],
    [45000, "[$-107041E]d/m/yyyy", "15/3/2566"],
    [45000, "d/m/bbbb", "15/3/2566"],
    [45000, "[$-170000]B2dd/mm/yy", "23/08/44"],
    [45000, "B1dd/mm/yy", "15/03/23"],
    [45000, '[DBNum1][$-804]yyyy"年"m"月"d"日"', "二〇二三年三月十五日"],
    [45000, "[$-D07041E]d/m/yyyy", "๑๕/๓/๒๕๖๖"],
    [45000, "[$-th-TH,D07]d/m/yyyy", "๑๕/๓/๒๕๖๖"],
    [45000, "[$-,107]d/m/yyyy", "15/3/2566"],
    [45000, '[$-ja-JP-x-gannen]ggge"年"m"月"d"日"', "令和5年3月15日"],
    [43586, '[$-ja-JP-x-gannen,80]gge"年"m"月"d"日"', "令元年5月1日"],
    [45000, "[$-ru-RU-x-genlower]d mmmm yyyy", "15 марта 2023"],
    [45000, "[$-F800]dddd, mmmm dd, yyyy", "Wednesday, March 15, 2023"],
  ])("%d as %s is %j", (serial, section, text) => {
    expect(shown(serial, section)).toBe(text);
  });

  test("the 1904 system counts back from its first day", () => {
    // Minus 1.25 days is formatted as 1.25 with a sign in front, hence 6:00 and 2 January 1904;
    // "[h]" counts the full 30 hours.
    const texts = ["h:mm", "[h]:mm", "d/m/yyyy"].map((code) => shown(-1.25, code, "en-US", true));
    expect(texts).toEqual(["-6:00", "-30:00", "-2/1/1904"]);
  });

  // A bare slash follows the section's language tag first and the locale second; an escaped or
  // quoted one stays a slash.
  test.each([
    ["[$-407]d/\\ mmmm\\ yyyy", "en-US", "15. März 2023"],
    ["[$-40E]yyyy/mm/dd/", "en-US", "2023.03.15."],
    ["[$-409]m/d/yyyy", "de-DE", "3/15/2023"],
    ["dd/mm/yyyy", "de-DE", "15.03.2023"],
    ["dd/mm/yyyy", "nl-NL", "15-03-2023"],
    ["yyyy/mm/dd", "ko-KR", "2023-03-15"],
    ['dd\\/mm"/"yyyy', "de-DE", "15/03/2023"],
  ])("%s separates dates in %s as %j", (section, locale, text) => {
    expect(shown(45000, section, locale)).toBe(text);
  });

  test("a system format is the platform's own outside en-US", () => {
    expect(shown(45000, "[$-F800]dddd", "de-DE")).toBe("Mittwoch, 15. März 2023");
    expect(formatBuiltinDate(14, 45000, false, "en-US")).toBe("3/15/2023");
    expect(formatBuiltinDate(22, 45000.75, false, "en-US")).toBe("3/15/2023 18:00");
    expect(formatBuiltinDate(15, 45000)).toBeUndefined();
  });

  test("the days of both date systems go to a date and back", () => {
    // The calendar repeats every 146,097 days: behind them, samples tell as much.
    const everyDay = 150_000;
    // Each limit is the first serial that isValidDateSerial refuses, so the loops stay inside the
    // date system.
    for (const [date1904, days] of [
      [false, 2_958_466],
      [true, 2_957_004],
    ] as const) {
      let wrong = 0;
      // 97 shares no factor with 7, so the later samples still meet each weekday.
      for (let serial = 0; serial < days; serial += serial < everyDay ? 1 : 97) {
        const date = serialToDate(serial, date1904);
        const { year, month, day } = datePartsOf(date.getTime());
        const sameDay =
          year === date.getUTCFullYear() &&
          month === date.getUTCMonth() + 1 &&
          day === date.getUTCDate();
        // Day 60 of the 1900 system never was; it falls on the day before.
        const back = serial === 60 && !date1904 ? 59 : serial;
        if (!sameDay || dateToSerial(date, date1904) !== back) wrong += 1;
      }
      expect(wrong).toBe(0);
    }
  });
});
