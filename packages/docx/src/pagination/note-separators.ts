// What stands between the text and the notes: the document's own separator, or a rule.

import { borderLineOf } from "../blocks/border-lines.ts";
import type { BorderLine } from "../blocks/paragraph-node.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { NoteKind, SeparatorStory } from "../notes/note-layout-settings.ts";
import { SHORT_RULE_PT, separatorParagraphs } from "../notes/separator-stories.ts";
import type { Rect } from "../text/float-records.ts";
import type { PageDraft, PlacedStory } from "./page-draft.ts";

const PLAIN_HEIGHT_PT = 6;
const RULE_PT = 0.5;

export interface PlacedSeparator {
  readonly heightPt: number;
  readonly parts: readonly PlacedStory[];
  readonly rules: readonly BorderLine[];
}

/** Counted from the top of the notes' area. */
export function noteSeparator(
  session: LayoutSession,
  page: PageDraft,
  kind: NoteKind,
  column: Pick<Rect, "xPt" | "widthPt">,
  continues: boolean,
): PlacedSeparator {
  const { separators, footnoteContinuationUsesSeparator } = session.input.noteLayoutSettings;
  const own = separators[kind];
  const usesOwn = continues && !(kind === "footnote" && footnoteContinuationUsesSeparator);
  const story = usesOwn ? own.continuationSeparator : own.separator;
  return story?.paragraphs?.length
    ? separatorStory(session, page, story, column)
    : plainSeparator(story, column, continues);
}

function separatorStory(
  session: LayoutSession,
  page: PageDraft,
  separator: SeparatorStory,
  { xPt, widthPt }: Pick<Rect, "xPt" | "widthPt">,
): PlacedSeparator {
  const { source } = separator;
  const story = session.layoutStory(
    {
      source,
      blocks: separatorParagraphs(separator, widthPt),
      containerId: `${source.story}:${source.storyInstance}:page:${page.start.pageIndex}`,
      bounds: { xPt: 0, yPt: 0, widthPt, heightPt: page.contentBottomPt },
    },
    page.scene,
  );
  return { heightPt: story.advancePt, parts: [{ story, origin: { xPt, yPt: 0 } }], rules: [] };
}

function plainSeparator(
  story: SeparatorStory | undefined,
  { xPt, widthPt }: Pick<Rect, "xPt" | "widthPt">,
  continues: boolean,
): PlacedSeparator {
  const mark = story?.mark ?? (continues ? "full" : "short");
  const yPt = PLAIN_HEIGHT_PT / 2;
  const lengthPt = mark === "full" ? widthPt : Math.min(widthPt, SHORT_RULE_PT);
  const border = { style: "single", width: RULE_PT };
  const rule = borderLineOf(border, { xPt, yPt }, { xPt: xPt + lengthPt, yPt });
  return {
    heightPt: PLAIN_HEIGHT_PT,
    parts: [],
    rules: rule && mark !== "none" ? [rule] : [],
  };
}
