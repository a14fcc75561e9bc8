// The document as all of its layout reads it: spaces that depend on neighbours settled,
// tables that follow each other directly joined. Blocks keep their identity from here on,
// since what is remembered of them hangs on it.

import type { Block, DocModel, Note, Story, StorySet } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";
import { isHiddenParagraph, noteAnchorCarriers } from "./anchor-carriers.ts";
import { resolveAutoSpacing, type SpacingNeighbours } from "./auto-spacing.ts";

type SpacingEdges = SpacingNeighbours["edges"];

const flow: SpacingEdges = { start: true, end: false };
const cell: SpacingEdges = { start: true, end: true };
const plain: SpacingEdges = { start: false, end: false };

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
          const [previous, next] = at === undefined ? [] : [visible[at - 1], visible[at + 1]];
          return prepareTextBoxes(resolveAutoSpacing(block, isPlain, { previous, next, edges }));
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
            ...(block.headers && { headers: prepareStories(block.headers, flow) }),
            ...(block.footers && { footers: prepareStories(block.footers, plain) }),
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
  const prepareStories = (set: StorySet, edges: SpacingEdges): StorySet => {
    const prepare = (one: Story | null) => one && { body: prepareList(one.body, edges) };
    return {
      default: prepare(set.default),
      first: prepare(set.first),
      even: prepare(set.even),
    };
  };
  const prepareNotes = (notes: readonly Note[]) =>
    notes.map((note) => ({ ...note, content: prepareList(note.content, plain) }));
  const { headers, footers, footnotes, endnotes } = document;
  return {
    ...document,
    body: prepareList(document.body, flow),
    ...(headers && { headers: prepareStories(headers, flow) }),
    ...(footers && { footers: prepareStories(footers, plain) }),
    ...(footnotes && { footnotes: prepareNotes(footnotes) }),
    ...(endnotes && { endnotes: prepareNotes(endnotes) }),
  };
}

/** Without a paragraph between them, tables of the same make are one. */
function joinTables(blocks: readonly Block[]): readonly Block[] {
  const joined: Block[] = [];
  for (const block of blocks) {
    const previous = joined.at(-1);
    if (block.type === "table" && previous?.type === "table" && isSameMake(previous, block))
      joined[joined.length - 1] = joinTable(previous, block);
    else joined.push(block);
  }
  return joined;
}

function joinTable(first: Table, second: Table): Table {
  const { acquisition: facts } = first;
  const rowFacts = [...(facts?.rows ?? []), ...(second.acquisition?.rows ?? [])];
  return {
    ...first,
    rows: [...first.rows, ...second.rows],
    ...(facts && { acquisition: { ...facts, rows: rowFacts } }),
  };
}

function isSameMake(one: Table, other: Table): boolean {
  const make = ({ colWidths, jc, tblInd, bidiVisual, tblpPr, styleId }: Table) =>
    JSON.stringify([colWidths, jc, tblInd, bidiVisual, tblpPr, styleId]);
  return make(one) === make(other);
}
