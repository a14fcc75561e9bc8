// The address of a block: a story of the document, and the way to the block inside it.
// Equal addresses mean the same block, in every pass and on every page.

export type StoryKind = "body" | "header" | "footer" | "footnote" | "endnote" | "textbox";

export interface StorySource {
  readonly story: StoryKind;
  /** Tells stories of one kind apart: the note's id, "default", "first" … */
  readonly storyInstance: string;
  /** Block index; in tables followed by row, cell and block, for a run by its index. */
  readonly path: readonly number[];
}
