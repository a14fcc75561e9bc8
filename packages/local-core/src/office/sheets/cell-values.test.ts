/*
 * These tests pin down what written text is taken for: a value, something unclear, or plain text.
 * The same text is read with different habits of language, since "1.200" is 1.2 to one reader and
 * unclear to another.
 */
import { expect, test } from "vitest";
import { numberHabits, readValue } from "./cell-values.ts";

const [english, german] = [numberHabits("en-US"), numberHabits("de-DE")];

// The text, then what it is in English and in German. Fields that an expectation doesn't name go
// unchecked, so { number: 1200 } leaves the kind open.
test.each([
  ["1,200", { number: 1200 }, { kind: "unclear" }],
  ["1.200", { number: 1.2 }, { kind: "unclear" }],
  ["0.125", { number: 0.125 }, { number: 0.125 }],
  ["$1.200", { kind: "unclear" }, { number: 1200 }],
  ["1.200,50 €", { kind: "money", number: 1200.5, currency: "EUR" }, { number: 1200.5 }],
  ["$1,234", { kind: "money", number: 1234 }, { kind: "unclear" }],
  ["-3.5 %", { kind: "percent", number: -0.035 }, { number: -0.035 }],
  ["(500)", { number: -500 }, { number: -500 }],
  ["$(1,250.00)", { kind: "money", number: -1250 }, { kind: "money", number: -1250 }],
  ["5:30 PM", { kind: "time", number: 17.5 / 24 }, { kind: "time" }],
  ["2026-01-15", { kind: "date", number: 46037 }, { kind: "date" }],
  ["1/2/2026", { kind: "unclear" }, { kind: "unclear" }],
  ["1/31/2026", { number: 46053 }, { number: 46053 }],
  ["31/1/2026", { number: 46053 }, { number: 46053 }],
  ["1.2.2026", { number: 46054 }, { number: 46054 }],
  ["17:30", { kind: "time", number: 17.5 / 24 }, { kind: "time" }],
])("%s is a value", (text, inEnglish, inGerman) => {
  expect(readValue(text, english)).toMatchObject(inEnglish);
  expect(readValue(text, german)).toMatchObject(inGerman);
});

// The Thai year 2569 is 2026, as 543 is taken off, and so three ways of writing 5 January 2026
// share the serial 46027.
test.each([
  ["th", "5 มกราคม 2569", { kind: "date", number: 46027 }],
  ["ko", "2026년 1월 5일", { kind: "date", number: 46027 }],
  ["ko", "2026. 1. 5.", { kind: "date", number: 46027 }],
  ["ja", "１，２００円", { kind: "money", number: 1200, currency: "JPY" }],
  ["zh-CN", "¥1,234.50", { kind: "money", number: 1234.5, currency: "CNY" }],
  ["zh-HK", "HK$1,200", { kind: "money", number: 1200, currency: "HKD" }],
])("people who write %s mean a value by %s", (language, text, expected) => {
  expect(readValue(text, numberHabits(language))).toMatchObject(expected);
});

// Near misses: a leading zero, a day that doesn't exist, words that are no currency, and "16:9",
// whose minutes lack a digit.
test.each(["01234", "+49 30 123456", "2026-02-30", "10-12", "3 pcs", "KPI 5", "1.2.3", "16:9"])(
  "%s is a text",
  (text) => {
    expect(readValue(text, english)).toBeUndefined();
  },
);
