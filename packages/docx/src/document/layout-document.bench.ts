/*
 * Measures how long it takes to prepare, open and paginate documents of different shapes: many
 * paragraphs, many footnotes, one huge paragraph, a long table and several scripts. Each is read
 * from markup once, outside of its benchmark, so parsing is not timed. openDocument stands inside,
 * so that each run begins with a layout session of its own.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { bench } from "vitest";
import { layoutPages, openDocument } from "./laid-out-pages.fixture.ts";

const words = "the quick brown fox jumps over a lazy dog while seven wizards mix potions".split(
  " ",
);
/**
 * Steps of 5 through 14 words meet all of them before one returns: seed 0 gives the, over, seven,
 * quick. A seed moves the start by 7, so odd seeds begin at lazy and even ones at the.
 */
const textOf = (count: number, seed = 0) =>
  Array.from({ length: count }, (_, at) => words[(seed * 7 + at * 5) % words.length]).join(" ");
const repeat = (count: number, make: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => make(index)).join("");
/**
 * The large documents are laid out a single time, without a warm-up.
 */
const once = { iterations: 1, warmupIterations: 0, time: 0, warmupTime: 0 };

const document = readDocument(repeat(1000, (index) => paragraph(run(textOf(100, index)))));
bench("lays out 1,000 paragraphs of 100 words", () => {
  layoutPages(openDocument(document));
});

const mention = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
/**
 * Mentions and notes both count from index + 2, so each mention finds its note.
 */
const noted = readDocument(
  repeat(9000, (index) => paragraph(run(textOf(100, index)) + mention(index + 2))),
  {
    footnotes: repeat(
      9000,
      (index) => `<w:footnote w:id="${index + 2}">${paragraph(run(textOf(20)))}</w:footnote>`,
    ),
  },
);
bench("lays out 2,000 pages with footnotes", () => void layoutPages(openDocument(noted)), once);

const long = readDocument(paragraph(run(textOf(100_000))));
bench("lays out a paragraph of 100,000 words", () => void layoutPages(openDocument(long)), once);

const cell = (index: number) =>
  `<w:tc><w:tcPr><w:tcW w:w="3000" w:type="dxa"/></w:tcPr>${paragraph(run(textOf(4, index)))}</w:tc>`;
const table = readDocument(
  `<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(3)}</w:tblGrid>${repeat(20_000, (index) => `<w:tr>${cell(index)}${cell(index + 1)}${cell(index + 2)}</w:tr>`)}</w:tbl><w:p/>`,
);
bench("lays out a table of 20,000 rows", () => void layoutPages(openDocument(table)), once);

/** Each letter counts half an em, so that the same number of them fills as many pages. */
const texts = {
  Latin: "The committee met on Tuesday to discuss the annual budget and agreed to wait. ",
  Cyrillic: "Комитет собрался во вторник, чтобы обсудить годовой бюджет, и решил подождать. ",
  Persian: "کمیته روز سه‌شنبه برای بررسی بودجه سالانه تشکیل جلسه داد و تصمیم گرفت صبر کند. ",
  Thai: "คณะกรรมการประชุมกันเมื่อวันอังคารเพื่อหารือเรื่องงบประมาณประจำปี และตกลงว่าจะรอ ",
  Japanese: "委員会は火曜日に集まり、年間予算について話し合いました。そして、待つことに決めた。",
};
for (const [name, text] of Object.entries(texts)) {
  const isRtl = name === "Persian";
  const written = readDocument(
    repeat(400, (index) => {
      // Lengths go from 600 to 606, so neighbours differ. The sentence is repeated until it is
      // long enough, and then cut.
      const length = 600 + (index % 7);
      const own = text.repeat(Math.ceil(length / text.length)).slice(0, length);
      return paragraph(run(own, isRtl ? "<w:rtl/>" : ""), isRtl ? "<w:bidi/>" : "");
    }),
  );
  bench(`lays out 400 paragraphs of ${name} text`, () => void layoutPages(openDocument(written)));
}
