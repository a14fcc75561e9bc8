import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { bench } from "vitest";
import { layoutPages, openDocument } from "./laid-out-pages.fixture.ts";

const words = "the quick brown fox jumps over a lazy dog while seven wizards mix potions".split(
  " ",
);
const paragraphs = Array.from({ length: 1000 }, (_, paragraph) =>
  Array.from({ length: 100 }, (_, at) => words[(paragraph * 7 + at * 5) % words.length]).join(" "),
);
const document = readDocument(paragraphs.map((text) => paragraph(run(text))).join(""));

bench("lays out 1,000 paragraphs of 100 words", () => {
  layoutPages(openDocument(document));
});

const opened = openDocument(document);
layoutPages(opened);
bench("lays the same document out again", () => {
  layoutPages(opened);
});
