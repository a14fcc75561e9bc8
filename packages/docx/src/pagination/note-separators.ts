// The little stories around notes: what parts them from the text, and what says that one goes on.

import { getOrMake } from "@orvane/core/get-or-make";
import type { LaidOutStory } from "../anchors/text-box-node.ts";
import type { NoteKind, SeparatorStory } from "../footnotes/note-layout-settings.ts";
import { separatorParagraphs } from "../footnotes/separator-stories.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { SectionColumn, SectionLayout } from "../prepare/section-layout.ts";
import type { RectPt } from "../text/rects.ts";
import type { PageDraft, PlacedStory } from "./page-draft.ts";

/** What stands between the text and the notes, from the top of the notes' area. */
export function noteSeparator(
  session: LayoutSession,
  page: PageDraft,
  kind: NoteKind,
  { xPt, widthPt }: Pick<RectPt, "xPt" | "widthPt">,
  continues: boolean,
): PlacedStory {
  const { separator, continuationSeparator } = session.input.noteLayoutSettings.separators[kind];
  const chosen = continues ? continuationSeparator : separator;
  return { story: layoutSeparator(session, page, chosen, widthPt), origin: { xPt, yPt: 0 } };
}

/** What stands below a note that goes on. */
export function continuationNotice(
  session: LayoutSession,
  page: PageDraft,
  { wPt }: SectionColumn,
): LaidOutStory | undefined {
  const { continuationNotice: notice } = session.input.noteLayoutSettings.separators.footnote;
  return notice && layoutSeparator(session, page, notice, wPt);
}

function layoutSeparator(
  session: LayoutSession,
  { start, scene }: PageDraft,
  separator: SeparatorStory,
  widthPt: number,
): LaidOutStory {
  const { source } = separator;
  const request = {
    source,
    blocks: separatorParagraphs(separator, widthPt, start.section.context.sectionBidi),
    containerId: `${source.story}:${source.storyInstance}:page:${start.pageIndex}`,
    bounds: { xPt: 0, yPt: 0, widthPt, heightPt: 0 },
  };
  return session.layoutStory(request, { ...scene, section: withoutGrid(scene.section) });
}

const gridless = new WeakMap<SectionLayout, SectionLayout>();

/** The lines of a grid belong to the text. */
function withoutGrid(section: SectionLayout): SectionLayout {
  return getOrMake(gridless, section, () => ({ ...section, grid: { kind: "none" } }));
}
