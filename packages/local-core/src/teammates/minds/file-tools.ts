// How models ask for documents, sheets and slides.

import type { Tool } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import type { Owner } from "@orvane/protocol/fair-turns";
import { unescaped } from "@orvane/protocol/unescaped";
import type { WritingTask } from "../../office/office-task.ts";
import { DOCUMENT_TYPE, SLIDES_TYPE, WORKBOOK_TYPE } from "../../office/office-types.ts";
import { writeFile } from "../../office/office-work.ts";
import { picturesNamedIn } from "../../office/picture-names.ts";
import { listed } from "../../office/remarks.ts";
import type { AskedCell, AskedColumn } from "../../office/sheets/asked-cells.ts";
import type { CellValue } from "../../office/sheets/sheet.ts";
import { checked, listOf, record, text } from "./tool-schema.ts";

/**
 * What the tools need from the conversation around them. They look up pictures and keep finished
 * files through this, and so know nothing of the store.
 */
export interface Writer {
  /** The teammate's name. */
  readonly author: string;
  /** The person whom the teammate answers, and where. */
  readonly owner: Owner;
  readonly personLanguages: readonly string[];
  /** One that was attached in this conversation. */
  pictureNamed(name: string): Promise<Uint8Array | undefined>;
  /** Attaches the file, and says under which name. */
  keep(title: string, extension: string, mimeType: string, bytes: Uint8Array): string;
}

/**
 * Serves twice: as the `enum` that models see for columns, and as the check of single cells in
 * `cellFrom`. A format that is added here reaches both.
 */
const formats = ["text", "number", "percent", "money", "date", "time"] as const;

interface Common {
  readonly title: string;
  readonly subtitle?: string;
  readonly language: string;
}

interface DocumentInput extends Common {
  readonly markdown: string;
  readonly letter?: boolean;
}

interface SheetInput extends Common {
  readonly columns: readonly AskedColumn[];
  readonly rows: readonly (readonly unknown[])[];
  readonly chart?: { readonly title: string; readonly column: string };
}

interface SlidesInput extends Common {
  readonly slides: readonly {
    readonly title: string;
    readonly points: readonly string[];
    readonly notes?: string;
  }[];
}

/**
 * The three tools differ in what they ask for and check. Each then merges its part with `common`
 * and hands it to `write`, which makes the file and keeps it.
 */
export function fileTools(writer: Writer): Tool[] {
  const { author, personLanguages } = writer;
  const title = text("Also its file name. The same title replaces an earlier file");
  const language = text('Of the text, as in "en-US" or "de": decides paper, direction and numbers');
  // The file is kept after it is written: if `writeFile` throws, nothing is attached, and an
  // earlier file with this title isn't touched.
  const write = async (task: WritingTask, extension: string, mimeType: string) => {
    const { bytes, leftOut } = await writeFile(writer.owner, task);
    const kept = writer.keep(task.asked.title, extension, mimeType, bytes);
    // The file exists even if parts were left out, so this is told as an addition and not thrown.
    // The set names a repeated remark once.
    return leftOut.length === 0
      ? kept
      : `${kept} But not all of it is as you asked:\n${listed([...new Set(leftOut)])}`;
  };
  // `keep` gets the extension separately, so an ending in the title would stand there twice:
  // "Budget.xlsx" becomes "Budget". Spaces go first, or the ending in "Budget.xlsx " wouldn't be
  // found. A title of nothing but ".docx" ends up as "Untitled".
  const common = ({ title, subtitle = "", language }: Common) => ({
    author,
    personLanguages,
    title: title.trim().replace(/\.(?:docx|xlsx|pptx)$/i, "") || "Untitled",
    subtitle,
    language,
  });
  const tools: Tool[] = [
    {
      name: "make_document",
      description:
        "Writes a text document (.docx) from Markdown: headings, lists, tables, links, quotations and code. Pictures that were attached here can stand in it: ![Logo](logo.png).",
      parameters: record(
        {
          title,
          subtitle: text(),
          language,
          markdown: text("The whole text, without the title"),
          letter: {
            type: "boolean",
            description: "True for letters and the like: the title only names the file",
          },
        },
        "title",
        "language",
        "markdown",
      ),
      run: async (input) => {
        // A cast for the compiler, which checks nothing when the code runs.
        const asked = input as unknown as DocumentInput;
        const { markdown, letter: isLetter = false } = asked;
        // Text of nothing but spaces and line breaks counts as empty too. The error names the
        // field, so that the model can call again with it.
        if (markdown.trim() === "") throw new Error('"markdown" is empty: it holds the whole text');
        // Looked up before the writing begins, since the task carries the bytes of its pictures
        // with it.
        const pictures = await picturesIn(markdown, writer);
        const whole = { ...common(asked), markdown, pictures, isLetter };
        return write({ kind: "document", asked: whole }, ".docx", DOCUMENT_TYPE);
      },
    },
    {
      name: "make_sheet",
      description:
        'Writes a spreadsheet (.xlsx) of one sheet. Its first row is the header, so the rows that you give begin with row 2. Cells are numbers, texts, "2026-01-15", "7:30", "12%", links, and formulas like "=B2*1.2" with English names of functions; their results are computed. A cell that differs from its column says so: {"value": "=B2/B3", "format": "percent"}. Totals are the last rows.',
      parameters: record(
        {
          title,
          language,
          columns: listOf(
            record(
              {
                title: text(),
                format: {
                  type: "string",
                  enum: formats,
                  description:
                    "Of its numbers and results. Hours to be paid are numbers: =MOD(C2-B2,1)*24",
                },
                currency: text('Of money, as in "EUR"'),
              },
              "title",
            ),
          ),
          rows: listOf(listOf({})),
          chart: record(
            { title: text(), column: text("Title of the column that it draws over the first") },
            "title",
            "column",
          ),
        },
        "title",
        "language",
        "columns",
        "rows",
      ),
      run: async (input) => {
        const asked = input as unknown as SheetInput;
        // `sheetFrom` throws on rows, charts or cells that don't fit, and so before any file is
        // written.
        const whole = { ...common(asked), ...sheetFrom(asked) };
        return write({ kind: "sheet", asked: whole }, ".xlsx", WORKBOOK_TYPE);
      },
    },
    {
      name: "make_slides",
      description:
        "Writes a presentation (.pptx): a cover, and slides of a title and a few points. Points are Markdown and may hold lists; notes are for whoever speaks.",
      parameters: record(
        {
          title,
          subtitle: text(),
          language,
          slides: listOf(
            record({ title: text(), points: listOf(text()), notes: text() }, "title", "points"),
          ),
        },
        "title",
        "language",
        "slides",
      ),
      run: async (input) => {
        const asked = input as unknown as SlidesInput;
        if (asked.slides.length === 0) throw new Error('"slides" is empty: it is a list of slides');
        // Each point becomes an item of one Markdown list, and missing notes become an empty text.
        const slides = asked.slides.map(({ title, points, notes = "" }) => ({
          title,
          markdown: points.map(listedPoint).join("\n"),
          notes,
        }));
        const whole = { ...common(asked), slides };
        return write({ kind: "slides", asked: whole }, ".pptx", SLIDES_TYPE);
      },
    },
  ];
  return tools.map(checked);
}

/**
 * Limits the addresses that are looked up, whether or not a picture is found for them. The 21st
 * isn't tried.
 */
const MOST_PICTURES = 20;

/** Pictures by the addresses that the text gives them. */
async function picturesIn(
  markdown: string,
  { pictureNamed }: Writer,
): Promise<Readonly<Record<string, Uint8Array>>> {
  // `pictureNamed` was taken out of its object and is called without it, so a `Writer` can't use
  // `this` in there.
  const pictures: Record<string, Uint8Array> = {};
  for (const address of picturesNamedIn(markdown).slice(0, MOST_PICTURES)) {
    // Some write names as addresses, with "%20" for a space.
    const bytes = (await pictureNamed(address)) ?? (await pictureNamed(unescaped(address)));
    // The key is the address as the text has it, even when the unescaped name found the file:
    // "my%20logo.png" may bring the bytes of "my logo.png", but stays the key. Addresses without a
    // picture get no entry.
    if (bytes) pictures[address] = bytes;
  }
  return pictures;
}

function sheetFrom({ columns, rows, chart }: SheetInput) {
  if (rows.length === 0) throw new Error('"rows" is empty: it is a list of rows');
  // The longest row decides. Shorter ones are let through as they are and not filled up.
  const width = rows.reduce((most, { length }) => Math.max(most, length), 0);
  if (width > columns.length)
    throw new Error(`Rows have up to ${width} cells, and there are ${columns.length} columns`);
  const titles = columns.map(({ title }) => title);
  // Models tend to repeat the header as data. The first row has to match the titles as a whole:
  // "Name" and "Hours" in both places give the same joined text, while a single equal cell does no
  // harm.
  if (rows[0]?.join("\n") === titles.join("\n"))
    throw new Error(
      "The header is there already: leave it out of the rows, which begin with row 2",
    );
  // A position from 0, and the first one where titles repeat. Without a chart the result doesn't
  // matter, since both uses below ask for `chart` first.
  const column = titles.indexOf(chart?.column ?? "");
  if (chart && column < 0)
    throw new Error(`The chart names no column. There are: ${titles.join(", ")}`);
  return {
    columns,
    rows: rows.map((cells) => cells.map(cellFrom)),
    ...(chart && { chart: { title: chart.title, column } }),
  };
}

/** Models are told of cells in words, as a schema of every kind would be longer than all the rest. */
function cellFrom(cell: unknown): CellValue | AskedCell {
  // Plain values go on unchanged, null included, which `typeof` would call an object.
  if (typeof cell !== "object" || cell === null) return cell as CellValue;
  // A cell may have a format and no value, and is then empty: {"format": "percent"} gets the value
  // null. What isn't known lands in `others`.
  const { value = null, format, currency = "", ...others } = cell as Partial<AskedCell>;
  // An unknown key makes the whole cell invalid instead of being ignored. {"value": 3, "bold":
  // true} leaves "bold" in `others` and is refused, so the model learns that it had no effect.
  const isCell =
    (typeof value !== "object" || value === null) &&
    (format === undefined || formats.includes(format)) &&
    typeof currency === "string" &&
    Object.keys(others).length === 0;
  if (isCell) return { ...cell, value };
  // Quotes at most the beginning of the cell, as it could be of any size, and names the formats
  // for the next try.
  throw new Error(
    `A cell is a value or {"value", "format", "currency"}, and no ${cutText(JSON.stringify(cell), 100)}. There are the formats ${formats.join(", ")}`,
  );
}

/** Points hold lists of their own, and some have a mark already. */
function listedPoint(point: string): string {
  // Takes away signs that look like bullets but are no list marks in Markdown, or they would stand
  // behind the real one. The end is trimmed so that a last line break doesn't become an indented
  // empty line.
  const words = point.replace(/^\s*[•▪‣●◦・]\s*/, "").trimEnd();
  // A mark needs a space behind it: "1. Rent" is listed already, while "-5 degrees" is not and
  // becomes "- -5 degrees".
  const isListed = /^\s*(?:[-*+]|\d+[.)])\s/.test(words);
  // Further lines are indented by two spaces to stay inside the point: "Costs" with "- rent" on
  // its second line becomes "- Costs" with "  - rent" below it.
  return `${isListed ? "" : "- "}${words.replaceAll("\n", "\n  ")}`;
}
