// What people remarked on the cells of a sheet: notes, and talks that have parts of their own.
// For older programs each talk is stored as a note once more.

import { getOrMake } from "@orvane/core/get-or-make";
import type { CellComment } from "@orvane/core/models/workbook";
import { attribute, child, childrenOf, numberAttribute } from "../xml/xml-element.ts";
import { readCellPlace } from "./cell-places.ts";
import { readRichText } from "./rich-text.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/** Such notes begin with an explanation for their readers. */
const explanation = /^\[[^\]]*\][\s\S]*?linkid=870924\s*/;

export function readCellComments(workbook: WorkbookFile, sheetPart: string): CellComment[] {
  const talks = readTalks(workbook, sheetPart);
  const notes = readNotes(workbook, sheetPart).filter(
    ({ row, col }) => !talks.has(`${row} ${col}`),
  );
  return [...notes, ...talks.values()];
}

function readNotes({ file, colors }: WorkbookFile, sheetPart: string): CellComment[] {
  const part = file.relationshipsOf(sheetPart).firstPart("comments");
  if (part === undefined) return [];
  const root = file.readXml(part);
  const authors = childrenOf(child(root, "x:authors"), "x:author").map(({ text }) => text);
  return childrenOf(child(root, "x:commentList"), "x:comment").flatMap((comment) => {
    const place = readCellPlace(attribute(comment, "ref"));
    const written = child(comment, "x:text");
    const author = authors[numberAttribute(comment, "authorId") ?? -1];
    const text = written ? readRichText(written, colors).text.replace(explanation, "") : "";
    // A talk names its first author by a number.
    return place ? [{ ...place, messages: [noteOf(text, author?.replace(/^tc=.*/, ""))] }] : [];
  });
}

/** Programs write the author's name above the text, too. */
export function noteOf(text: string, author = ""): CellComment["messages"][number] {
  const own = text.trim();
  const isNamed = author !== "" && own.startsWith(`${author}:`);
  return {
    ...(author && { author }),
    text: isNamed ? own.slice(author.length + 1).trim() : own,
  };
}

/** Comments go by the places of their cells. */
function readTalks(workbook: WorkbookFile, sheetPart: string): ReadonlyMap<string, CellComment> {
  const { file } = workbook;
  const talks = new Map<
    string,
    CellComment & { readonly messages: CellComment["messages"][number][] }
  >();
  const part = file.relationshipsOf(sheetPart).firstPart("threadedComment");
  if (part === undefined) return talks;
  const people = new Map(
    childrenOf(workbook.readFirst("person"), "tc:person").map((person) => [
      attribute(person, "id"),
      attribute(person, "displayName"),
    ]),
  );
  for (const message of childrenOf(file.readXml(part), "tc:threadedComment")) {
    const place = readCellPlace(attribute(message, "ref"));
    if (!place) continue;
    const key = `${place.row} ${place.col}`;
    const talk = getOrMake(talks, key, () => ({ ...place, messages: [] }));
    const author = people.get(attribute(message, "personId"));
    const date = attribute(message, "dT");
    talk.messages.push({
      ...(author && { author }),
      ...(date && { date }),
      text: child(message, "tc:text")?.text.trim() ?? "",
    });
  }
  return talks;
}
