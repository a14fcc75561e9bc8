// On which pages the text refers to its footnotes.

import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { NoteLayoutSettingsInput } from "./note-layout-settings.ts";
import type { FootnotePages } from "./note-numbers.ts";
import { noteIdsOfNode } from "./note-references.ts";

export function numbersFootnotesByPage({ numbering, sections }: NoteLayoutSettingsInput): boolean {
  // A section may begin anew on each page though the document does not, so one such section is
  // enough.
  const all = [numbering, ...sections.map((section) => section.numbering)];
  return all.some(({ footnote }) => footnote.restart === "eachPage");
}

export function footnotePagesOf(pages: readonly LaidOutPage[]): FootnotePages {
  const found = new Map<string, number>();
  for (const { pageIndex, roots } of pages) {
    for (const { layer, node } of roots) {
      if (layer !== "body") continue;
      // Pages must come in reading order: a note mentioned on pages 2 and 5 stays with 2.
      for (const id of noteIdsOfNode(node)) if (!found.has(id)) found.set(id, pageIndex);
    }
  }
  return found;
}

export function areSamePages(one: FootnotePages | undefined, other: FootnotePages): boolean {
  // Equal sizes rule out extra notes in the first map, so comparing one way suffices. Without a
  // first map the sizes differ, and its entries are never read.
  return one?.size === other.size && Array.from(other).every(([id, page]) => one.get(id) === page);
}
