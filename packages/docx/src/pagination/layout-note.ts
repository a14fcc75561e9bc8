// Lays out a note, or the part of it that has room: one below the text, or one that comes
// after all of it.

import type { LayoutSession, StoryCut, StoryPart } from "../layout/layout-session.ts";
import type { NoteAtEnd } from "../prepare/body-layout-input.ts";
import type { RectPt } from "../text/rects.ts";
import type { PageDraft } from "./page-draft.ts";

export function layoutNote(
  session: LayoutSession,
  { start, scene }: PageDraft,
  source: NoteAtEnd["source"],
  { xPt, widthPt }: Pick<RectPt, "xPt" | "widthPt">,
  cut: StoryCut,
): StoryPart {
  const { story: kind, storyInstance: id } = source;
  const request = {
    source,
    blocks: session.blocksOf(source),
    containerId: `${kind}:${id}:page:${start.pageIndex}`,
    bounds: { xPt: 0, yPt: 0, widthPt, heightPt: 0 },
    bandTranslationPt: { xPt, yPt: 0 },
    note: { kind, id },
  };
  return session.layoutStory(request, scene, cut);
}
