// The texts of a document beside its body: headers, footers and notes, found by their
// address.

import type { Block, DocModel, StorySet } from "@orvane/core/models/word-document";
import type { StoryKind, StorySource } from "../paragraph/story-source.ts";
import type { StorySources } from "./body-layout-input.ts";

/**
 * The key is the one that `storyKey` makes, such as "header:default" for the last section or
 * "footer:section:0:first" for an earlier one.
 */
export type DocumentStories = ReadonlyMap<string, readonly Block[]>;

/**
 * Files the texts under the same addresses that `buildBodySections` hands to the layout, since
 * both get them from `storySources`.
 */
export function collectStories(document: DocModel): DocumentStories {
  const stories = new Map<string, readonly Block[]>();
  const addSet = (story: StoryKind, set: StorySet | undefined, section?: number) => {
    for (const [kind, source] of Object.entries(storySources(story, set, section))) {
      // A kind that the set lacks has no source and gets no entry, so a lookup gives undefined.
      const blocks = set?.[kind as keyof StorySet]?.body;
      if (source && blocks) stories.set(storyKey(source), blocks);
    }
  };
  addSet("header", document.headers);
  addSet("footer", document.footers);
  // Counts the breaks only, to match the index of each section.
  let section = 0;
  for (const block of document.body) {
    if (block.type !== "sectionBreak") continue;
    addSet("header", block.headers, section);
    addSet("footer", block.footers, section);
    section += 1;
  }
  // A note is found by its id, as in "footnote:2", whatever section it is in.
  for (const { id, content } of document.footnotes ?? []) stories.set(`footnote:${id}`, content);
  for (const { id, content } of document.endnotes ?? []) stories.set(`endnote:${id}`, content);
  return stories;
}

export function storyKey({ story, storyInstance }: StorySource): string {
  return `${story}:${storyInstance}`;
}

/**
 * Without a section, these are the headers or footers of the last one, which stand on the
 * document itself.
 */
export function storySources(
  story: StoryKind,
  set: StorySet | undefined,
  section?: number,
): StorySources {
  const sourceOf = (kind: keyof StorySet): StorySource | undefined => {
    if (!set?.[kind]) return undefined;
    // Compared with undefined because 0 is a section too: it has to give "section:0:default" and
    // not "default".
    const storyInstance = section === undefined ? kind : `section:${section}:${kind}`;
    // The path is empty because the address is that of the whole story and not of a block in it.
    return { story, storyInstance, path: [] };
  };
  return { default: sourceOf("default"), first: sourceOf("first"), even: sourceOf("even") };
}
