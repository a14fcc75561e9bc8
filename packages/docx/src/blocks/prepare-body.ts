// The document as all of its layout reads it: spaces that depend on neighbours settled,
// tables that follow each other directly joined. Blocks keep their identity from here on,
// since what is remembered of them hangs on it.

import type { Block, DocModel, Story, StorySet } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";
import { isHiddenParagraph, noteAnchorCarriers } from "./anchor-carriers.ts";
import { resolveAutoSpacing, type SpacingEdges } from "./auto-spacing.ts";

const flow: SpacingEdges = { start: true, end: false };
const cell: SpacingEdges = { start: true, end: true };
const story: SpacingEdges = { start: false, end: false };

export function prepareBody(document: DocModel): DocModel {
  const isPlain = document.settings?.doNotUseHtmlParagraphAutoSpacing === true;
  const prepareList = (blocks: readonly Block[], edges: SpacingEdges): readonly Block[] => {
    const joined = joinTables(blocks);
    const visible = joined.filter((block) => !isHiddenParagraph(block));
    const places = new Map(visible.map((block, index) => [block, index]));
    const prepared = joined.map((block): Block => {
      const at = places.get(block);
      switch (block.type) {
        case "paragraph": {
          const neighbours = at === undefined ? [] : [visible[at - 1], visible[at + 1]];
          const spaced = resolveAutoSpacing(block, neighbours[0], neighbours[1], edges, isPlain);
          return prepareTextBoxes(spaced);
        }
        case "table":
          return {
            ...block,
            rows: block.rows.map((row) => ({
              ...row,
              cells: row.cells.map((one) => ({
                ...one,
                content: prepareList(one.content, cell) as typeof one.content,
              })),
            })),
          };
        case "sectionBreak":
          return {
            ...block,
            ...(block.headers && { headers: prepareStories(block.headers) }),
            ...(block.footers && { footers: prepareStories(block.footers) }),
          };
        default:
          return block;
      }
    });
    noteAnchorCarriers(prepared);
    return prepared;
  };
  const prepareTextBoxes = (paragraph: Extract<Block, { type: "paragraph" }>) => {
    if (!paragraph.runs.some((run) => run.type === "shape" && run.textBoxContent)) return paragraph;
    const runs = paragraph.runs.map((run) =>
      run.type === "shape" && run.textBoxContent
        ? { ...run, textBoxContent: prepareList(run.textBoxContent, flow) }
        : run,
    );
    return { ...paragraph, runs };
  };
  const prepareStory = (one: Story | null) => one && { body: prepareList(one.body, story) };
  const prepareStories = (set: StorySet): StorySet => ({
    default: prepareStory(set.default),
    first: prepareStory(set.first),
    even: prepareStory(set.even),
  });
  const { headers, footers, footnotes, endnotes } = document;
  const prepareNotes = (notes: NonNullable<typeof footnotes>) =>
    notes.map((note) => ({ ...note, content: prepareList(note.content, story) }));
  return {
    ...document,
    body: prepareList(document.body, flow),
    ...(headers && { headers: prepareStories(headers) }),
    ...(footers && { footers: prepareStories(footers) }),
    ...(footnotes && { footnotes: prepareNotes(footnotes) }),
    ...(endnotes && { endnotes: prepareNotes(endnotes) }),
  };
}

/** Without a paragraph between them, tables of the same make are one. */
function joinTables(blocks: readonly Block[]): readonly Block[] {
  const joined: Block[] = [];
  for (const block of blocks) {
    const previous = joined.at(-1);
    if (block.type === "table" && previous?.type === "table" && isSameMake(previous, block)) {
      joined[joined.length - 1] = { ...previous, rows: [...previous.rows, ...block.rows] };
    } else joined.push(block);
  }
  return joined;
}

function isSameMake(one: Table, other: Table): boolean {
  const make = ({ colWidths, jc, tblInd, bidiVisual, tblpPr, styleId }: Table) =>
    JSON.stringify([colWidths, jc, tblInd, bidiVisual, tblpPr, styleId]);
  return make(one) === make(other);
}
