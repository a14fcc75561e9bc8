// A document as Markdown: headings, lists, tables and notes. What was deleted is left out.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import { escapeMarkdown, markdownLink, markdownTable } from "../markdown/markdown-text.ts";

export function writeMarkdown(
  { footnotes = [], endnotes = [] }: DocModel,
  body: Iterable<Block>,
): string {
  const blocks: string[] = [];
  for (const block of body) blocks.push(...blockText(block));
  for (const [kind, notes] of [["", footnotes] as const, ["e", endnotes] as const]) {
    for (const { id, content } of notes) {
      blocks.push(`[^${kind}${id}]: ${content.flatMap(blockText).join(" ").trim()}`);
    }
  }
  return blocks.join("\n\n").concat("\n");
}

function blockText(block: Block): string[] {
  if (block.type === "table") return [tableText(block)];
  if (block.type !== "paragraph") return [];
  const text = paragraphText(block, "  \n").trim();
  return [...(text === "" ? [] : [framed(block, text)]), ...block.runs.flatMap(boxText)];
}

/** Text boxes follow the paragraph that they stand beside. */
function boxText(run: Run): string[] {
  if (run.type !== "shape" || run.earlierRooms?.length) return [];
  return (run.textBoxContent ?? []).flatMap(blockText);
}

function framed({ styleId, numbering, indentLeft = 0 }: Paragraph, text: string): string {
  const [, level] = /^heading\s*([1-6])$/i.exec(styleId ?? "") ?? [];
  const label = numbering?.text ?? "";
  const isNumber = /[\p{L}\p{N}]/u.test(label) && !/[\ue000-\uf8ff]/.test(label);
  if (level) return `${"#".repeat(Number(level))} ${isNumber ? `${label} ` : ""}${text}`;
  if (!numbering) return text;
  const indent = "  ".repeat(Math.max(0, Math.min(8, Math.round(indentLeft / 36) - 1)));
  return `${indent}- ${isNumber ? `${label} ` : ""}${text}`;
}

function paragraphText({ runs }: Pick<Paragraph, "runs">, lineBreak: string): string {
  return runs.map((run) => runText(run, lineBreak)).join("");
}

function runText(run: Run, lineBreak: string): string {
  if (run.type === "break") return lineBreak;
  if (run.type !== "text" && run.type !== "field") return "";
  if (run.revision?.kind === "deletion" || run.revision?.kind === "moveFrom") return "";
  const text = run.type === "field" ? run.fallbackText : run.text;
  if (run.type === "text" && run.noteRef) {
    const { kind, id } = run.noteRef;
    return id === "" ? "" : `[^${kind === "endnote" ? "e" : ""}${id}]`;
  }
  return run.hyperlink ? markdownLink(text, run.hyperlink) : escapeMarkdown(text);
}

function tableText({ rows }: Table): string {
  const texts = rows.map(({ cells }) =>
    cells.map(({ content }) =>
      content
        .map((block) => {
          if (block.type === "table") return tableText(block).replaceAll("\n", " ");
          return block.type === "paragraph" ? paragraphText(block, " ") : "";
        })
        .join(" ")
        .trim(),
    ),
  );
  return markdownTable(
    texts,
    texts.reduce((most, { length }) => Math.max(most, length), 1),
  );
}
