// The speaker's notes of a slide as plain text.

import { child, childrenOf, descendant, type XmlElement } from "../xml/xml-element.ts";
import type { DeckFile } from "./deck-file.ts";
import { placeholderOf } from "./placeholder-index.ts";

export function readNotes({ file }: DeckFile, slide: string): string | undefined {
  const part = file.relationshipsOf(slide).firstPart("notesSlide");
  if (part === undefined) return undefined;
  // A notes page can hold other boxes too, such as the slide's picture or number. Only the first
  // `body` placeholder directly in the tree counts.
  const body = descendant(file.readXml(part), "p:cSld", "p:spTree")?.children.find(
    (shape) => placeholderOf(shape)?.type === "body",
  );
  // Blank notes become `undefined`, so the Markdown gets no empty quotation.
  return bodyWords(child(body, "p:txBody")) || undefined;
}

/** One line for each paragraph. */
export function bodyWords(body: XmlElement | undefined): string {
  // Children without `a:t`, such as paragraph properties, add nothing. Blank lines survive between
  // paragraphs but not at either end.
  return childrenOf(body, "a:p")
    .map((paragraph) =>
      paragraph.children
        .map((run) => (run.name === "a:br" ? "\n" : (child(run, "a:t")?.text ?? "")))
        .join(""),
    )
    .join("\n")
    .trim();
}
