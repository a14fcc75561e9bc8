/*
 * Runs scheduleText with the real desktop catalogs, so rewording a translation can break a row as
 * surely as changing the parser.
 */
import { expect, test } from "vitest";
import { desktopCatalogs } from "./i18n/desktop/catalogs.ts";
import { translate } from "./i18n/messages.ts";
import { scheduleText } from "./schedule-text.ts";

// Rows that come back unchanged show the fallback: "5-1" counts 1 - 5 + 1 = -3 days, which becomes
// none, so the schedule is returned as written.
test.each([
  ["0 9,17 * * *", "en", "Every day at 9:00 and at 17:00"],
  ["30 1,13 * * 1", "es", "Cada lunes a la 1:30 y a las 13:30"],
  ["0 9 1,15 * *", "pt", "Nos dias 1 e 15 de cada mês às 9:00"],
  ["0 17,9 05 * *", "en", "Monthly on day 5 at 9:00 and at 17:00"],
  ["0 9 1,15 * *", "ja", "毎月1、15日 9:00"],
  ["0 9 1,15 2 *", "en", "0 9 1,15 2 *"],
  ["0  9 * * MON-FRI", "en", "Every weekday at 9:00"],
  ["0 9 * * sat,7", "en", "Every Saturday and Sunday at 9:00"],
  ["0 9 * * 1-3", "en", "Every Monday, Tuesday, and Wednesday at 9:00"],
  ["0 9 * * 0-7", "en", "Every day at 9:00"],
  ["0 9 * * 5-1", "en", "0 9 * * 5-1"],
  ["0 9 * * MON#1", "en", "0 9 * * MON#1"],
])("%s in %s", (schedule, locale, words) => {
  const text = scheduleText(schedule, locale, (key, values) =>
    translate(desktopCatalogs, locale, key, values),
  );
  expect(text).toBe(words);
});
