// What a model makes for its answer: files and pages that open beside the conversation,
// and a card below it.

import { extname } from "node:path";
import type { Tool } from "@orvane/model-servers";
import { hasVisibleUiContent, uiSendsAnswers } from "@orvane/protocol/cards/spec/contents";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { DOCUMENT_TYPE, type DocumentBlock, textDocument } from "../../office/document.ts";
import { presentation, SLIDES_TYPE, type Slide } from "../../office/slides.ts";
import { WORKBOOK_TYPE, workbook } from "../../office/workbook.ts";
import type { MadeFile, Reply } from "../answers/reply.ts";
import { cardGuide } from "./card-guide.ts";
import { sheetFrom } from "./model-sheet.ts";
import { type Input, list, listOf, record, text } from "./tool-schema.ts";

const MOST_FILES = 10;

export class MadeThings {
  readonly #isForGroup: boolean;
  #files: readonly MadeFile[] = [];
  #card: unknown;
  scheduled: Reply["task"];
  /** Whom the work was handed on to. */
  readonly notices: NoticeBlock[] = [];

  /** The cards in a group only show: nobody answers them. */
  constructor(isForGroup: boolean) {
    this.#isForGroup = isForGroup;
  }

  get reply(): Pick<Reply, "files" | "card" | "task"> {
    return {
      ...(this.#files.length > 0 && { files: this.#files }),
      ...(this.#card !== undefined && { card: this.#card }),
      ...(this.scheduled && { task: this.scheduled }),
    };
  }

  /** What comes now belongs to a new message. */
  clear(): void {
    this.#files = [];
    this.#card = undefined;
    this.scheduled = undefined;
    this.notices.length = 0;
  }

  #keep(name: string, extension: string, mimeType: string, bytes: Uint8Array): string {
    const base = name.replace(/[/\\:*?"<>|\p{Cc}]/gu, " ").trim() || "Untitled";
    const file = extname(base) === extension ? base : `${base.slice(0, 120)}${extension}`;
    const others = this.#files.filter((other) => other.name !== file);
    if (others.length >= MOST_FILES) throw new Error("There are ten files already");
    this.#files = [...others, { name: file, mimeType, bytes }];
    return `${file} is attached to your answer.`;
  }

  tools(): Tool[] {
    const title = text("Also its file name");
    return [
      {
        name: "make_document",
        description:
          "Writes a text document (.docx). Blocks are one of {heading}, {text}, {bullets}, {table}; the first row of a table is its header. The same title replaces an earlier one.",
        parameters: record(
          {
            title,
            subtitle: text(),
            blocks: listOf(
              record({
                heading: text(),
                text: text(),
                bullets: listOf(text()),
                table: listOf(listOf(text())),
              }),
            ),
          },
          "title",
          "blocks",
        ),
        run: async ({ title: name, subtitle, blocks }) =>
          this.#keep(
            String(name),
            ".docx",
            DOCUMENT_TYPE,
            textDocument(String(name), String(subtitle ?? ""), list(blocks).flatMap(documentBlock)),
          ),
      },
      {
        name: "make_sheet",
        description:
          'Writes a spreadsheet (.xlsx). Cells are text, numbers, or formulas like "=B2*1.2" with their result: {formula, result}. A chart draws one column over the first.',
        parameters: record(
          {
            title,
            columns: listOf(
              record(
                { title: text(), format: { type: "string", enum: ["number", "percent", "money"] } },
                "title",
              ),
            ),
            rows: listOf(listOf({})),
            chart: record({ title: text(), column: { type: "integer" } }, "title", "column"),
          },
          "title",
          "columns",
          "rows",
        ),
        run: async (input) =>
          this.#keep(String(input.title), ".xlsx", WORKBOOK_TYPE, workbook(sheetFrom(input))),
      },
      {
        name: "make_slides",
        description: "Writes a presentation (.pptx): a cover, and slides of a title and points.",
        parameters: record(
          {
            title,
            subtitle: text(),
            slides: listOf(record({ title: text(), points: listOf(text()) }, "title", "points")),
          },
          "title",
          "slides",
        ),
        run: async ({ title: name, subtitle, slides }) => {
          const cover = { title: String(name), subtitle: String(subtitle ?? "") };
          const pages = list(slides).map((slide): Slide => {
            const { title: heading = "", points } = (slide ?? {}) as Input;
            return { title: String(heading), points: list(points).map(String) };
          });
          return this.#keep(cover.title, ".pptx", SLIDES_TYPE, presentation(cover, pages));
        },
      },
      {
        name: "make_page",
        description:
          "Writes a web page of one file, with its styles and scripts inside. It opens beside the conversation, without a network.",
        parameters: record({ title, html: text() }, "title", "html"),
        run: async ({ title: name, html }) =>
          this.#keep(String(name), ".html", "text/html", Buffer.from(pageAlone(String(html)))),
      },
      {
        name: "show_card",
        description: cardGuide,
        parameters: record({ ui: { type: "object" } }, "ui"),
        run: async ({ ui }) => {
          const { spec, errors } = validateUiSpec(ui);
          if (errors.length > 0 || !spec)
            return `The card is not shown. Mend this and send it whole again:\n${errors.join("\n")}`;
          if (!hasVisibleUiContent(spec))
            return "The card is not shown: nothing of it can be seen.";
          if (this.#isForGroup && uiSendsAnswers(spec.children))
            return "The card is not shown: in a group, nobody can send from it. Leave out what sends, and ask in words.";
          this.#card = spec;
          return "The card is shown below your answer.";
        },
      },
    ];
  }
}

const ALONE =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' blob: data:; style-src 'unsafe-inline'; img-src blob: data:; media-src blob: data:; font-src data:; worker-src blob:; form-action 'none'";

/**
 * Nobody is asked before a page opens, and what the model has read may have told it to write
 * one that sends everything away.
 */
function pageAlone(html: string): string {
  const page = html.replace(/^\s*<!doctype[^>]*>/i, "");
  return `<!doctype html>\n<meta charset="utf-8">\n<meta http-equiv="Content-Security-Policy" content="${ALONE}">\n${page}`;
}

function documentBlock(value: unknown): DocumentBlock[] {
  const { heading, text: words, bullets, table } = (value ?? {}) as Input;
  if (typeof heading === "string") return [{ heading }];
  if (typeof words === "string") return [{ text: words }];
  if (Array.isArray(bullets)) return [{ bullets: bullets.map(String) }];
  if (Array.isArray(table)) return [{ table: table.map((row) => list(row).map(String)) }];
  return [];
}
