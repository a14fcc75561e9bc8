// How models ask for documents, sheets and slides. They send what they like: whatever can be
// understood is taken as it was meant, and they hear of the rest.

import type { Tool } from "@orvane/model-servers";
import { unescaped } from "@orvane/protocol/unescaped";
import type { WritingTask } from "../../office/office-task.ts";
import { DOCUMENT_TYPE, SLIDES_TYPE, WORKBOOK_TYPE } from "../../office/office-types.ts";
import { writeFile } from "../../office/office-work.ts";
import { picturesNamedIn } from "../../office/picture-names.ts";
import type { AskedColumn } from "../../office/sheets/asked-cells.ts";
import type { AskedSheet } from "../../office/sheets/asked-sheet.ts";
import type { CellValue } from "../../office/sheets/sheet.ts";
import type { AskedSlides } from "../../office/slides/asked-slides.ts";
import { type Input, list, listOf, record, text, unpacked } from "./tool-schema.ts";

export interface Writer {
  /** The teammate's name. */
  readonly author: string;
  /** The person whom the teammate answers. */
  readonly personId: string;
  readonly personLanguages: readonly string[];
  /** One that was attached in this conversation. */
  pictureNamed(name: string): Promise<Uint8Array | undefined>;
  /** Attaches the file, and says under which name. */
  keep(title: string, extension: string, mimeType: string, bytes: Uint8Array): string;
}

const MOST_REMARKS = 10;

export function fileTools(writer: Writer): Tool[] {
  const { author, personLanguages } = writer;
  const title = text("Also its file name. The same title replaces an earlier file");
  const language = text('Of the text, as in "en-US" or "de": decides paper, direction and numbers');
  const write = async (
    task: WritingTask,
    extension: string,
    mimeType: string,
    remarks: readonly string[] = [],
  ) => {
    const { bytes, leftOut } = await writeFile(writer.personId, task);
    const kept = writer.keep(task.asked.title, extension, mimeType, bytes);
    const all = [...new Set([...remarks, ...leftOut])];
    if (all.length === 0) return kept;
    const rest = all.length > MOST_REMARKS ? [`And ${all.length - MOST_REMARKS} more.`] : [];
    const told = [...all.slice(0, MOST_REMARKS), ...rest].map((remark) => `- ${remark}`);
    return `${kept} But not all of it is as you asked:\n${told.join("\n")}`;
  };
  const common = (input: Input) => ({
    author,
    personLanguages,
    title:
      wordsFrom(input.title)
        .trim()
        .replace(/\.(?:docx|xlsx|pptx)$/i, "") || "Untitled",
    subtitle: wordsFrom(input.subtitle),
    language: wordsFrom(input.language),
  });
  return [
    {
      name: "make_document",
      description:
        "Writes a text document (.docx) from Markdown: headings, lists, tables, links, quotations and code. Pictures that were attached here can stand in it: ![Logo](logo.png).",
      parameters: record(
        { title, subtitle: text(), language, markdown: text("The whole text, without the title") },
        "title",
        "language",
        "markdown",
      ),
      run: async (input) => {
        const markdown = wordsFrom(input.markdown);
        if (markdown.trim() === "") throw new Error('"markdown" is empty: it holds the whole text');
        const pictures = await picturesIn(markdown, writer);
        const asked = { ...common(input), markdown, pictures };
        const remarks = unknownParts(input, ["title", "subtitle", "language", "markdown"]);
        return write({ kind: "document", asked }, ".docx", DOCUMENT_TYPE, remarks);
      },
    },
    {
      name: "make_sheet",
      description:
        'Writes a spreadsheet (.xlsx) of one sheet. Its first row is the header, so the rows that you give begin with row 2. Cells are numbers, texts, dates like "2026-01-15", links, and formulas like "=B2*1.2" with English names of functions; their results are computed. Totals are the last rows.',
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
                    'Of its numbers. percent: 0.12 or "12%"; time: "7:30"; hours to be paid are of the format number',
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
        if (list(input.sheets).length > 0)
          throw new Error(
            'There is one sheet only, in "columns" and "rows": put the tables below each other, or make several files',
          );
        const remarks = unknownParts(input, ["title", "language", "columns", "rows", "chart"]);
        const asked = { ...common(input), ...sheetFrom(input, remarks) };
        if (asked.rows.length === 0) throw new Error('"rows" is empty: it is a list of rows');
        return write({ kind: "sheet", asked }, ".xlsx", WORKBOOK_TYPE, remarks);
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
        const remarks = unknownParts(input, ["title", "subtitle", "language", "slides"]);
        const asked = { ...common(input), slides: slidesFrom(input.slides, remarks) };
        if (asked.slides.length === 0) throw new Error('"slides" is empty: it is a list of slides');
        return write({ kind: "slides", asked }, ".pptx", SLIDES_TYPE, remarks);
      },
    },
  ];
}

const MOST_PICTURES = 20;

/** Pictures by the addresses that the text gives them. */
async function picturesIn(
  markdown: string,
  { pictureNamed }: Writer,
): Promise<Readonly<Record<string, Uint8Array>>> {
  const pictures: Record<string, Uint8Array> = {};
  for (const address of picturesNamedIn(markdown).slice(0, MOST_PICTURES)) {
    // Some write names as addresses, with "%20" for a space.
    const bytes = (await pictureNamed(address)) ?? (await pictureNamed(unescaped(address)));
    if (bytes) pictures[address] = bytes;
  }
  return pictures;
}

/** Lists of texts are paragraphs. */
function wordsFrom(value: unknown): string {
  if (typeof value === "string") return value;
  if (Array.isArray(value)) return value.map(wordsFrom).join("\n\n");
  if (typeof value === "object" && value !== null)
    return Object.values(value).map(wordsFrom).join("\n\n");
  return value === undefined || value === null ? "" : String(value);
}

function unknownParts(input: Input, known: readonly string[], where = "It"): string[] {
  const others = Object.keys(input).filter((key) => !known.includes(key) && input[key] !== null);
  return others.length === 0 ? [] : [`${where} takes no ${others.join(", no ")}: left out.`];
}

const formats = ["text", "number", "percent", "money", "date", "time"] as const;
/** Other names that models give them. */
const otherFormats: Readonly<Record<string, (typeof formats)[number]>> = {
  string: "text",
  integer: "number",
  decimal: "number",
  float: "number",
  percentage: "percent",
  currency: "money",
  duration: "time",
};

function sheetFrom(
  input: Input,
  remarks: string[],
): Pick<AskedSheet, "columns" | "rows"> & Partial<Pick<AskedSheet, "chart">> {
  // If there are no columns, the first row names them, or the rows name their cells.
  const [first, ...others] = list(input.rows);
  const hasColumns = list(input.columns).length > 0;
  const named = hasColumns
    ? list(input.columns)
    : Array.isArray(first)
      ? first
      : [...new Set(list(input.rows).flatMap(namesOfCells))];
  const columns = named.map((column, index): AskedColumn => {
    if (typeof column !== "object" || column === null) return { title: wordsFrom(column) };
    const { title, name, header, format, currency } = column as Input;
    const wanted = typeof format === "string" ? format.toLowerCase() : "";
    const known =
      formats.find((one) => one === wanted) ??
      (Object.hasOwn(otherFormats, wanted) ? otherFormats[wanted] : undefined);
    if (format !== undefined && format !== null && !known)
      remarks.push(
        `There is no format ${JSON.stringify(format)} for column ${index + 1}. There are: ${formats.join(", ")}.`,
      );
    return {
      title: wordsFrom(title ?? name ?? header),
      ...(known && { format: known }),
      ...(typeof currency === "string" && { currency }),
    };
  });
  const titles = columns.map(({ title }) => title);
  const given = hasColumns || !Array.isArray(first) ? list(input.rows) : others;
  const rows = given.map((row) => cellsOf(row, titles));
  // Some write the header once more.
  const isHeader = rows[0] && titles.length > 0 && rows[0].join("\n") === titles.join("\n");
  const width = rows.reduce((most, { length }) => Math.max(most, length), titles.length);
  if (width > titles.length && titles.length > 0)
    remarks.push(
      `Rows have ${width} cells, and there are ${titles.length} columns: the others have no title.`,
    );
  const all = [
    ...columns,
    ...Array.from({ length: width - columns.length }, () => ({ title: "" })),
  ];
  const chart = chartFrom(unpacked(input.chart), titles, remarks);
  return { columns: all, rows: isHeader ? rows.slice(1) : rows, ...(chart && { chart }) };
}

const namesOfCells = (row: unknown) =>
  typeof row === "object" && row !== null && !Array.isArray(row) ? Object.keys(row) : [];

/** Some name the cells of a row by their columns. */
function cellsOf(row: unknown, titles: readonly string[]): CellValue[] {
  if (Array.isArray(row)) return row.map(cellFrom);
  if (typeof row !== "object" || row === null) return [cellFrom(row)];
  const named = row as Input;
  const others = Object.keys(named).filter((key) => !titles.includes(key));
  return [...titles, ...others].map((key) => cellFrom(named[key]));
}

function cellFrom(value: unknown): CellValue {
  if (typeof value !== "object" || value === null)
    return typeof value === "number" || typeof value === "boolean"
      ? value
      : value === undefined || value === null
        ? null
        : String(value);
  const { formula, value: inner, text: words } = value as Input;
  if (typeof formula === "string") return `=${formula.replace(/^\s*=/, "")}`;
  const content = inner ?? words;
  return typeof content === "object" || content === undefined
    ? wordsFrom(value).replaceAll("\n\n", ", ")
    : cellFrom(content);
}

function chartFrom(
  value: unknown,
  titles: readonly string[],
  remarks: string[],
): AskedSheet["chart"] | undefined {
  if (typeof value !== "object" || value === null) return undefined;
  const { title, column } = value as Input;
  const named = titles.findIndex(
    (one) => one.toLowerCase() === String(column).trim().toLowerCase(),
  );
  const index = named >= 0 ? named : typeof column === "number" ? column : -1;
  if (titles[index] !== undefined) return { title: wordsFrom(title), column: index };
  remarks.push(
    `The chart is left out: there is no column ${JSON.stringify(column)}. There are: ${titles.join(", ")}.`,
  );
  return undefined;
}

function slidesFrom(value: unknown, remarks: string[]): AskedSlides["slides"] {
  return list(value).map((slide, index) => {
    if (typeof slide !== "object" || slide === null)
      return { title: wordsFrom(slide), markdown: "", notes: "" };
    const { title, points, notes, speaker_notes, speakerNotes, ...others } = slide as Input;
    // Some names of theirs can only mean points.
    const named = ["bullets", "content", "text", "body"].filter((name) => name in others);
    remarks.push(...unknownParts(others, ["heading", ...named], `Slide ${index + 1}`));
    const texts = [points, ...named.map((name) => others[name])].map((one) => pointsFrom(one, ""));
    return {
      title: wordsFrom(title ?? others.heading),
      markdown: texts.filter((one) => one !== "").join("\n\n"),
      notes: wordsFrom(notes ?? speaker_notes ?? speakerNotes),
    };
  });
}

/** The points become a list in Markdown, with the points below a point inside it. */
function pointsFrom(points: unknown, indent: string): string {
  if (typeof points === "string" && indent === "") return points;
  return list(typeof points === "string" ? [points] : points)
    .map((point) => {
      if (Array.isArray(point)) return pointsFrom(point, `${indent}  `);
      const { below, words: written } = pointParts(point);
      const words = written.replace(/^\s*[•▪‣●◦・]\s*/, "");
      const isListed = /^\s*(?:[-*+]|\d+[.)])\s/.test(words);
      const lines = words.trimEnd().replaceAll("\n", `\n${indent}  `);
      const listed = `${indent}${isListed ? "" : "- "}${lines}`;
      return below === undefined ? listed : `${listed}\n${pointsFrom(below, `${indent}  `)}`;
    })
    .join("\n");
}

function pointParts(point: unknown): { readonly words: string; readonly below?: unknown } {
  if (typeof point !== "object" || point === null) return { words: wordsFrom(point) };
  const entries = Object.entries(point);
  const below = entries.find(([, value]) => Array.isArray(value))?.[1];
  const words = entries.flatMap(([, value]) => (Array.isArray(value) ? [] : [wordsFrom(value)]));
  return { words: words.join(": "), ...(below !== undefined && { below }) };
}
