// A deck as Markdown: a heading for each slide, its texts and tables in the order of the
// slide, and the speaker's notes as a quotation.

import type {
  Slide,
  SlideElement,
  SlideParagraph,
  TableElement,
  TextBody,
} from "@orvane/core/models/slide";
import { escapeMarkdown, markdownLink, markdownTable } from "../markdown/markdown-text.ts";
import type { DeckFile } from "./deck-file.ts";
import { readSlide } from "./slide.ts";

export function writeMarkdown(deck: DeckFile): string {
  return deck.slides
    .map((_slide, index) => {
      const slide = readSlide(deck, index);
      const notes = slide.notes === undefined ? [] : [quotation(slide.notes)];
      return [...slideBlocks(slide), ...notes].join("\n\n");
    })
    .join("\n\n")
    .concat("\n");
}

function slideBlocks({ slideNumber, elements, elementSources, parseError }: Slide): string[] {
  const own = elements.filter((_element, index) => elementSources[index]?.origin === "slide");
  const texts = own.flatMap(elementBlocks);
  return [`## Slide ${slideNumber}`, ...(parseError ? [parseError] : texts)];
}

function elementBlocks(element: SlideElement): string[] {
  if (element.type === "table") return [tableBlock(element)];
  const text = element.type === "shape" && element.textBody ? bodyBlock(element.textBody) : "";
  return text === "" ? [] : [text];
}

function bodyBlock({ paragraphs }: TextBody): string {
  const lines = paragraphs.flatMap((paragraph) => {
    const text = paragraphText(paragraph, "  \n").trim();
    const indent = "  ".repeat(paragraph.lvl ?? 0);
    if (text === "") return [];
    switch (paragraph.bullet.type) {
      case "char":
      case "blip":
        return [`${indent}- ${text}`];
      case "autoNum":
        return [`${indent}1. ${text}`];
      default:
        return [text];
    }
  });
  return lines.join("\n");
}

function paragraphText({ runs }: SlideParagraph, lineBreak: string): string {
  return runs
    .map((run) => {
      switch (run.type) {
        case "text":
          return run.hyperlink?.kind === "external"
            ? markdownLink(run.text, run.hyperlink.url)
            : escapeMarkdown(run.text);
        case "break":
          return lineBreak;
        default:
          return run.fallbackText ?? "";
      }
    })
    .join("");
}

function tableBlock({ rows, cols }: TableElement): string {
  const texts = rows.map(({ cells }) =>
    cells.map(
      ({ textBody }) =>
        textBody?.paragraphs.map((paragraph) => paragraphText(paragraph, " ")).join(" ") ?? "",
    ),
  );
  return markdownTable(texts, cols.length);
}

function quotation(text: string): string {
  return text.replace(/^/gm, "> ");
}
