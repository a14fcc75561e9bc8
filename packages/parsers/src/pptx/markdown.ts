// A deck as Markdown: a heading for each slide, its texts and tables in the order of the
// slide after its title, and the speaker's notes as a quotation.

import type {
  Slide,
  SlideElement,
  SlideParagraph,
  SlideTextRun,
  TableElement,
  TextBody,
} from "@orvane/core/models/slide";
import { type AutonumberCounters, nextAutonumber } from "@orvane/core/numerals/autonumber-count";
import { autonumberLabel } from "@orvane/core/numerals/autonumber-label";
import { chartText } from "../markdown/chart-text.ts";
import { equationText } from "../markdown/equation-text.ts";
import {
  escapeMarkdown,
  markdownLink,
  markdownTable,
  pictureText,
  raisedText,
} from "../markdown/markdown-text.ts";
import { readableSigns } from "../markdown/readable-signs.ts";
import type { PptxSource } from "./pptx-source.ts";

/** One slide after the other. */
export function* writeMarkdown(deck: PptxSource): Generator<string> {
  const { slideCount } = deck;
  // A deck of one slide starts with its heading at once.
  if (slideCount > 1) yield `(${slideCount} slides)`;
  // Kept for the whole deck, so a text of the design is written only under the first slide that
  // shows it. A footer shared by slides 1 to 30 appears under slide 1, and a text that first comes
  // with slide 12 appears there.
  const told = new Set<string>();
  for (const slide of deck.readPieces(0)) {
    const notes = slide.notes === undefined ? [] : [quotation(slide.notes)];
    const comments = (slide.comments ?? []).map(
      ({ author, text }) =>
        `[comment${author ? ` by ${escapeMarkdown(author)}` : ""}: ${escapeMarkdown(text.trim())}]`,
    );
    // The set drops repeats within the slide, and `told` those from earlier slides. The filter has
    // to run before the texts are added below, or nothing would be left.
    const design = [...new Set(designTexts(slide))].filter((text) => !told.has(text));
    for (const text of design) told.add(text);
    const common =
      design.length > 0 ? [`[on all slides of this design: ${design.join("; ")}]`] : [];
    // Blank lines keep the blocks apart in Markdown. Each slide is one yielded string.
    yield [...slideBlocks(slide), ...common, ...notes, ...comments].join("\n\n");
  }
}

/** What the layout and the master of the slide say, such as the name of a company. */
const designTexts = ({ elements, elementSources }: Slide): readonly string[] =>
  elements
    .filter(({ type }, index) => type === "shape" && elementSources[index]?.origin !== "slide")
    .flatMap(elementBlocks)
    .map((text) => text.replace(/\s+/g, " "));

function slideBlocks(slide: Slide): string[] {
  const { slideNumber, hidden, elements, elementSources, parseError } = slide;
  // Sources are matched by position, so this has to happen before the sorting below.
  const own = elements.filter((_element, index) => elementSources[index]?.origin === "slide");
  const isTitle = (element: SlideElement) => element.type === "shape" && element.isTitle === true;
  // Titles count as 1 and all else as 0, so titles move to the front. The sort is stable, which
  // leaves the rest in the order of the slide.
  const inOrder = own.toSorted((one, other) => Number(isTitle(other)) - Number(isTitle(one)));
  const texts = inOrder.flatMap(elementBlocks);
  const head = `## Slide ${slideNumber}${hidden ? " (hidden)" : ""}`;
  // An error takes the place of the texts and pictures, but the heading stays, and the caller
  // still adds notes and comments.
  return [head, ...(parseError ? [parseError] : [...texts, ...otherPictures(own)])];
}

/** Many slides have a lot of small ones that nobody describes. */
function otherPictures(elements: readonly SlideElement[]): string[] {
  // Pictures with a description were already written in their place by `elementBlocks`. Three
  // without one become `[3 pictures]` at the end.
  const count = elements.filter(
    ({ type, description }) => type === "picture" && !description,
  ).length;
  if (count === 0) return [];
  return [count === 1 ? pictureText() : `[${count} pictures]`];
}

/**
 * Gives an empty list, not an empty text, when there is nothing to say, since a blank entry would
 * leave a gap between the joined blocks.
 */
function elementBlocks(element: SlideElement): string[] {
  if (element.type === "table") return [tableBlock(element)];
  if (element.type === "chart") return [chartText(element.chart)];
  if (element.type === "media") return [pictureText(element.description, element.mediaKind)];
  if (element.type === "picture")
    return element.description ? [pictureText(element.description)] : [];
  const text = element.type === "shape" && element.textBody ? bodyBlock(element.textBody) : "";
  return text === "" ? [] : [text];
}

function bodyBlock({ paragraphs }: TextBody): string {
  // Made anew for each body, so numbering does not run on from one box to the next.
  const counters: AutonumberCounters = new Map();
  const lines = paragraphs.flatMap((paragraph) => {
    // Asked before blank paragraphs are dropped, so that the counters see each paragraph of the
    // body in order.
    const number = numberText(paragraph, counters);
    // Two spaces before a line end make a hard break in Markdown. Without them the lines would
    // flow together.
    const text = paragraphText(paragraph, "  \n").trim();
    const indent = "  ".repeat(paragraph.lvl ?? 0);
    if (text === "") return [];
    switch (paragraph.bullet.type) {
      case "char":
      case "blip":
        return [`${indent}- ${text}`];
      case "autoNum":
        return [`${indent}${number}${text}`];
      // The indent is left out here: at level 2 it would be four spaces, which Markdown can take
      // for a code block.
      default:
        return [text];
    }
  });
  return lines.join("\n");
}

function numberText(paragraph: SlideParagraph, counters: AutonumberCounters): string {
  // Called for paragraphs of other bullet types too, and only then is the result dropped, because
  // the counters are shared between the calls.
  const number = nextAutonumber(paragraph, counters);
  const { bullet } = paragraph;
  if (number === undefined || bullet.type !== "autoNum") return "";
  return `${autonumberLabel(number, bullet.numType)} `;
}

function paragraphText({ runs }: SlideParagraph, lineBreak: string): string {
  return runs
    .map((run) => {
      switch (run.type) {
        case "text": {
          // The heading has the number already. In a footer it would also make the text differ on
          // each slide, and `told` would no longer catch the repeat.
          if (run.fieldType === "slidenum") return "";
          // Signs are translated from the raw text, before escaping adds backslashes to it. The
          // marks then nest from the inside out: link, raised or lowered, struck.
          const text = readableSigns(run.text, run.fontFamily, run.fontFamilySym);
          return struck(
            run,
            raisedText(
              run.hyperlink?.kind === "external"
                ? markdownLink(text, run.hyperlink.url)
                : escapeMarkdown(text),
              run.baseline ? (run.baseline > 0 ? "raised" : "lowered") : undefined,
            ),
          );
        }
        case "break":
          return lineBreak;
        default:
          // The fallback serves only an equation without nodes.
          return run.nodes.length > 0 ? equationText(run.nodes) : (run.fallbackText ?? "");
      }
    })
    .join("");
}

/**
 * Blank runs stay bare, as tildes around mere spaces do not strike anything in Markdown.
 */
const struck = ({ strikethrough, strikeDouble, text }: SlideTextRun, written: string) =>
  (strikethrough || strikeDouble) && text.trim() !== "" ? `~~${written}~~` : written;

function tableBlock({ rows, cols }: TableElement): string {
  const texts = rows.map(({ cells }) =>
    cells.map(({ textBody }) => {
      // Numbering starts again in each cell. Breaks and paragraph ends become spaces, since a row
      // of a Markdown table must stay on one line.
      const counters: AutonumberCounters = new Map();
      const words = textBody?.paragraphs.map(
        (paragraph) => numberText(paragraph, counters) + paragraphText(paragraph, " "),
      );
      return words?.join(" ") ?? "";
    }),
  );
  return markdownTable(texts, cols.length);
}

function quotation(text: string): string {
  // The `m` flag matches at the start of each line, blank ones included, so notes of several
  // paragraphs stay one quotation.
  return text.replace(/^/gm, "> ");
}
