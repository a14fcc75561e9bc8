// What stands between the text and the notes: the document's own separator, or a rule.

import type { LaidOutStory } from "../anchors/text-box-node.ts";
import type { NoteKind, SeparatorStory } from "../footnotes/note-layout-settings.ts";
import { SHORT_RULE_PT, separatorParagraphs } from "../footnotes/separator-stories.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { SectionColumn, SectionLayout } from "../prepare/section-layout.ts";
import { type BorderLine, borderLineOf } from "../text/placement/border-lines.ts";
import type { RectPt } from "../text/rects.ts";
import type { PageDraft, PlacedStory } from "./page-draft.ts";

const PLAIN_HEIGHT_PT = 6;
const RULE_PT = 0.5;

export interface PlacedSeparator {
  readonly heightPt: number;
  readonly parts: readonly PlacedStory[];
  readonly rules: readonly BorderLine[];
}

/** Places count from the top of the notes' area. */
export function noteSeparator(
  session: LayoutSession,
  page: PageDraft,
  kind: NoteKind,
  column: Pick<RectPt, "xPt" | "widthPt">,
  continues: boolean,
): PlacedSeparator {
  const own = session.input.noteLayoutSettings.separators[kind];
  const story = continues ? own.continuationSeparator : own.separator;
  return story?.paragraphs?.length
    ? separatorStory(session, page, story, column)
    : plainSeparator(story, column, continues, page.start.section.context.sectionBidi);
}

/** What stands below a note that goes on. */
export function continuationNotice(
  session: LayoutSession,
  page: PageDraft,
  { wPt }: SectionColumn,
): LaidOutStory | undefined {
  const { continuationNotice: notice } = session.input.noteLayoutSettings.separators.footnote;
  const isShown = notice?.paragraphs?.some(
    ({ runs, markVanish }) => runs.length > 0 || !markVanish,
  );
  return notice && isShown ? layoutSeparator(session, page, notice, wPt) : undefined;
}

function separatorStory(
  session: LayoutSession,
  page: PageDraft,
  separator: SeparatorStory,
  { xPt, widthPt }: Pick<RectPt, "xPt" | "widthPt">,
): PlacedSeparator {
  const story = layoutSeparator(session, page, separator, widthPt);
  return { heightPt: story.advancePt, parts: [{ story, origin: { xPt, yPt: 0 } }], rules: [] };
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
    blocks: separatorParagraphs(separator, widthPt),
    containerId: `${source.story}:${source.storyInstance}:page:${start.pageIndex}`,
    bounds: { xPt: 0, yPt: 0, widthPt, heightPt: 0 },
  };
  return session.layoutStory(request, { ...scene, section: withoutGrid(scene.section) });
}

const gridless = new WeakMap<SectionLayout, SectionLayout>();

/** The lines of a grid belong to the text. */
function withoutGrid(section: SectionLayout): SectionLayout {
  const known = gridless.get(section);
  if (known) return known;
  const made: SectionLayout = { ...section, grid: { kind: "none" } };
  gridless.set(section, made);
  return made;
}

function plainSeparator(
  story: SeparatorStory | undefined,
  { xPt, widthPt }: Pick<RectPt, "xPt" | "widthPt">,
  continues: boolean,
  isRtl: boolean,
): PlacedSeparator {
  const mark = story?.mark ?? (continues ? "full" : "short");
  const yPt = PLAIN_HEIGHT_PT / 2;
  const lengthPt = mark === "full" ? widthPt : Math.min(widthPt, SHORT_RULE_PT);
  const border = { style: "single", width: RULE_PT };
  const startPt = isRtl ? xPt + widthPt - lengthPt : xPt;
  const rule = borderLineOf(border, { xPt: startPt, yPt }, { xPt: startPt + lengthPt, yPt });
  return {
    heightPt: PLAIN_HEIGHT_PT,
    parts: [],
    rules: rule && mark !== "none" ? [rule] : [],
  };
}
