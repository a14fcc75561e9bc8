/*
 * Runs single fields and note references through the segment helpers and compares the text they
 * show with fixed expectations. The first two tables and the chapter reference go through one
 * helper, which puts a field on a fixed page at a fixed time, so a row varies only the field and
 * its language. The remaining tests build their own settings, because they need other run
 * properties, many headings or note numbers. An expected "stored" means that nothing could be
 * worked out and the field kept its saved text.
 */
import { expect, test } from "vitest";
import { segmentsOf, textRun, textSegmentsOf } from "../segments/segments-of.fixture.ts";
import { noteNumberFormat, noteReferenceMarkText } from "./note-marks.ts";

function shownBy(
  fieldType: string,
  instruction: string,
  fallbackText = "stored",
  lang = "en-GB",
): string {
  const field = { type: "field", fieldType, instruction, fallbackText, lang };
  // The numbers differ so that a result tells its source: 14 is the page's shown number, 20 the
  // total and 12 the bookmark's. Month 2 is March, and the time is local, as the formatting is.
  const settings = {
    pageIndex: 3,
    displayPageNumber: 14,
    pageNumberFormat: "lowerRoman",
    allPages: () => ({
      totalPages: 20,
      sectionPages: 4,
      bookmarkPages: new Map([
        ["_Toc1", { pageIndex: 11, displayNumber: 12, format: "upperRoman" }],
      ]),
      styledTexts: new Map(),
    }),
    currentDateMs: new Date(2024, 2, 5, 15, 7).getTime(),
  };
  // Joining the segments keeps the expectations independent of how a field's text is cut.
  return textSegmentsOf([field as never], settings)
    .map(({ text }) => text)
    .join("");
}

// In the formulas {page} is 14, so 3*(14-15) - 14 mod 4 is -3 - 2, shown as "-5.0". In "0;(0)" the
// second picture serves numbers below zero and gets 6 without its sign. In "0;;" the third picture
// is empty, so 14 - 14 shows nothing.
test.each([
  ["page", "PAGE", "xiv"],
  ["page", "PAGE \\* Arabic \\* MERGEFORMAT", "14"],
  ["numPages", "NUMPAGES \\* ROMAN", "XX"],
  ["page", "PAGE \\* ARABIC", "14"],
  ["numPages", "NUMPAGES \\* CardText", "twenty"],
  ["numPages", "NUMPAGES \\* CARDTEXT \\* FirstCap", "Twenty"],
  ["numPages", "NUMPAGES \\* Ordinal \\* Upper", "20TH"],
  ["page", "PAGE \\* Ordinal", "14th"],
  ["page", 'PAGE \\# "A-0000" \\* MERGEFORMAT', "A-0014"],
  ["date", 'DATE \\@ "dddd, d MMMM yyyy"', "Tuesday, 5 March 2024"],
  ["date", 'DATE \\@ "dddd, d MMMM" \\* Upper \\* MERGEFORMAT', "TUESDAY, 5 MARCH"],
  ["time", "TIME \\@ \"h:mm AM/PM 'sharp'\"", "3:07 PM sharp"],
  ["date", 'DATE \\@"MMMM\\ d"', "March 5"],
  ["sectionPages", "SECTIONPAGES", "4"],
  ["pageRef", "PAGEREF _Toc1 \\h", "XII"],
  ["pageRef", "PAGEREF _Toc1 \\p", "stored"],
  ["pageRef", "PAGEREF elsewhere", "stored"],
  ["author", "AUTHOR", "stored"],
  ["pageFormula", "= {page} - 1 \\* roman", "xiii"],
  ["pageFormula", "=({numPages}+4*{sectionPages})/8", "4.5"],
  ["pageFormula", "=3*({page}-15)-MOD({page},4) \\# 0.0", "-5.0"],
  ["pageFormula", '= {page} - 1 \\# "0;;"', "13"],
  ["pageFormula", '= {page} - 14 \\# "0;;"', ""],
  ["pageFormula", "= {page} - 20 \\# 0;(0)", "(6)"],
  ["pageFormula", "= {page} - MAX(1, 2)", "stored"],
  ["pageFormula", 'IF {page}<{numPages} "on page {= {page} + 1}{IF 1=2 "a" "!"}"', "on page 15!"],
  ["pageFormula", "IF {page} = 1 “one page” “page {page}”", "page 14"],
  ["pageFormula", 'IF {page} > 1 "{draft}" ""', "stored"],
  [
    "pageFormula",
    'IF {page} < {numPages} "{page} of {numPages}" "end" \\* MERGEFORMAT',
    "14 of 20",
  ],
  ["pageFormula", 'if {page}={numPages} "end" \\* MERGEFORMAT', ""],
  ["pageFormula", 'IF {page} <> "14" "" last', "last"],
])("a field of type %s with %s shows %s", (type, instruction, text) => {
  expect(shownBy(type, instruction)).toBe(text);
});

// Russian has "марта" beside a day but "март" alone. Without a picture the short style is used
// with its year written in full, so German 05.03.24 becomes 05.03.2024.
test.each([
  ["ru-RU", 'DATE \\@ "d MMMM yyyy"', "5 марта 2024"],
  ["ru-RU", 'DATE \\@ "MMMM yyyy"', "март 2024"],
  ["ja-JP", 'DATE \\@ "MMMMd日"', "3月5日"],
  ["ja-JP", 'DATE \\@ "ggge年M月d日"', "令和6年3月5日"],
  ["zh-CN", 'DATE \\@ "EEEE年O月A日"', "二〇二四年三月五日"],
  ["fr-FR", 'DATE \\@ "dddd d MMMM" \\* FirstCap', "Mardi 5 mars"],
  ["fr-FR", 'DATE \\@ "dddd d MMMM" \\* Caps', "Mardi 5 Mars"],
  ["de-DE", "DATE", "05.03.2024"],
  ["de-DE", 'DATE \\@ "dd-MMM-yy"', "05-Mär-24"],
  ["en-US", "DATE", "3/5/2024"],
  ["en-US", "TIME", "3:07 PM"],
])("in %s, %s shows %s", (language, instruction, text) => {
  // DATE and TIME both have four letters, so the start of the instruction gives the field's type.
  // A longer keyword in the table would break this.
  const type = instruction.slice(0, 4).toLowerCase();
  expect(shownBy(type, instruction, "stored", language)).toBe(text);
});

// Right-to-left text takes langBidi but keeps Latin digits. Otherwise the letters of the
// instruction and the stored text decide: "星期一" selects langEastAsia, while "Monday" leaves lang
// in force although zh-CN is named too.
test.each([
  ["Arabic", { rtl: true, langBidi: "ar-SA" }, "الثلاثاء 5 مارس"],
  ["Chinese", { fallbackText: "星期一", langEastAsia: "zh-CN" }, "星期二 5 三月"],
  ["English", { fallbackText: "Monday", langEastAsia: "zh-CN" }, "Tuesday 5 March"],
])("a date among %s words is in their language", (_name, look, text) => {
  const field = { fallbackText: "", lang: "en-GB", instruction: 'DATE \\@ "dddd d MMMM"', ...look };
  const shown = textSegmentsOf([{ type: "field", fieldType: "date", ...field } as never], {
    currentDateMs: new Date(2024, 2, 5).getTime(),
  });
  expect(shown.map((segment) => segment.text).join("")).toBe(text);
});

// The bookmark carries no chapter, so a recomputed number would be a bare XII. Stored text in the
// form "3-12" is therefore kept.
test("a reference to a page that counts within its chapter keeps the chapter's number", () => {
  expect(shownBy("pageRef", "PAGEREF _Toc1 \\h", "3-12")).toBe("3-12");
});

test("the chapter of a page is found without a look at all chapters", () => {
  let looks = 0;
  // Headings come in pairs on every third page: 0 and 1 on page 0, 2 and 3 on page 3, 998 and 999
  // on page 1497. The getter counts each read of a page index.
  const headings = Array.from({ length: 1000 }, (_, index) => ({
    get pageIndex() {
      looks += 1;
      return Math.floor(index / 2) * 3;
    },
    text: "",
    label: `${index}.`,
  }));
  const numberOn = (pageIndex: number) => {
    const allPages = {
      totalPages: 2000,
      bookmarkPages: new Map(),
      styledTexts: new Map([["H", headings]]),
    };
    const pageChapter = { styleId: "H", separator: "-" };
    const field = { type: "field", fieldType: "page", instruction: "PAGE", fallbackText: "" };
    const settings = { pageIndex, displayPageNumber: 7, pageChapter, allPages: () => allPages };
    return textSegmentsOf([field as never], settings)[0]?.text;
  };
  // A page with headings takes its first one, so page 3 gives 2. A page without any takes the last
  // one before it, so page 5 gives 3 and page 1999 gives 999.
  expect([0, 1, 3, 5, 1497, 1999].map(numberOn)).toEqual([
    "0-7",
    "1-7",
    "2-7",
    "3-7",
    "998-7",
    "999-7",
  ]);
  // Halving 1000 headings takes about ten reads, whereas a scan from the front would need about
  // 1000 for each of the last two pages.
  expect(looks).toBeLessThan(500);
});

test("references show the numbers of their notes in the format of their section", () => {
  const reference = textRun("", { noteRef: { kind: "footnote", id: "7" } });
  const noteNumbers = new Map([["footnote:7", 2]]);
  const plain = { format: "upperRoman", start: 3 };
  const noteNumbering = { footnote: plain, endnote: plain };
  const marks = [
    { noteNumbers },
    { noteNumbers, noteNumbering },
    {
      noteNumbers,
      noteNumbering: { ...noteNumbering, formats: new Map([["footnote:7", "chicago"]]) },
    },
  ].map((settings) => segmentsOf([reference], settings));
  // Note 2 in a count that starts at 3 is 3 + 2 - 1 = 4, hence "IV". The format set for the single
  // note gives "†", the second sign of its series, so the start of 3 isn't added there.
  expect(marks).toMatchObject([[{ text: "2" }], [{ text: "IV" }], [{ text: "†" }]]);
  expect(noteReferenceMarkText(2, { format: "custom:(a), (b), ...", start: 1 })).toBe("(b)");
  expect(noteReferenceMarkText(2, { format: "ordinal", start: 1 }, "de-DE")).toBe("2.");
  expect(noteNumberFormat("endnote")).toBe("lowerRoman");
});
