// Headers and footers. They are laid out when a page opens, since the body starts below
// the one and ends above the other.

import type { PageGeometry } from "@orvane/core/models/word-section";
import { flowStart } from "../flow/flow-cursor.ts";
import type { LayoutSession, PageScene } from "../layout/layout-session.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { BodySectionOwner, SideMargins, StorySources } from "../prepare/body-layout-input.ts";
import { sheetOf } from "../prepare/vertical-section.ts";
import type { FlowPosition } from "./flow-position.ts";
import type { PageDraft, PlacedStory } from "./page-draft.ts";

/** The body keeps at least this share of the page's height. */
const LEAST_BODY = 0.1;
/** Enough for stories whose objects stand on the page itself to settle. */
const MAX_MOVES = 16;

export type PageBands = Pick<PageDraft, "header" | "footer" | "contentTopPt" | "contentBottomPt"> &
  Pick<PageScene, "textSpan">;

type TextSpan = NonNullable<PageScene["textSpan"]>;

interface Placed {
  readonly header: PlacedStory | undefined;
  readonly footer: PlacedStory | undefined;
}

export function pageBands(
  session: LayoutSession,
  { section, opensSection }: FlowPosition,
  bodyScene: PageScene,
): PageBands {
  const { vertical } = section.context;
  const sheet = sheetOf(section.context);
  const scene: PageScene = { ...bodyScene, section: sheet, isInBand: true };
  const { geometry } = sheet;
  const { pageHeight, marginTop, marginBottom, headerDistance, footerDistance } = geometry;
  const { displayNumber } = scene.pageNumber;
  const headerPt = () => headerDistance;
  const footerPt = (advancePt: number) => pageHeight - footerDistance - advancePt;
  const leastPt = pageHeight * LEAST_BODY;
  const sharedPt = pageHeight - leastPt - headerDistance - footerDistance;
  const placeIn = (around: PageScene): Placed => {
    const place = (
      sources: StorySources,
      originOf: (advancePt: number) => number,
      mostPt = Number.POSITIVE_INFINITY,
    ) => {
      const source = storyOf(section, sources, opensSection, displayNumber);
      const sides = section.bandSides ?? geometry;
      return source && placeStory(session, around, source, sides, originOf, mostPt);
    };
    const header = place(section.headers, headerPt);
    const footer = place(section.footers, footerPt);
    const [abovePt, belowPt] = [header?.story.advancePt ?? 0, footer?.story.advancePt ?? 0];
    if (abovePt + belowPt <= sharedPt) return { header, footer };
    // Higher than the page together: each ends where the other one, or its half, begins.
    return {
      header: place(section.headers, headerPt, Math.max(sharedPt / 2, sharedPt - belowPt)),
      footer: place(section.footers, footerPt, Math.max(sharedPt / 2, sharedPt - abovePt)),
    };
  };
  const spanBetween = ({ header, footer }: Placed): TextSpan => {
    const bottomPt = pageHeight - bandPt(marginBottom, footerDistance, footer);
    const topPt = Math.min(bandPt(marginTop, headerDistance, header), pageHeight - leastPt);
    return { topPt, endPt: Math.max(bottomPt, topPt + leastPt) };
  };
  let placed = placeIn(scene);
  if (vertical) {
    // Beside them, lines run on: they take no room.
    const { pageHeight: endPt, marginTop: topPt, marginBottom: restPt } = section.context.geometry;
    return { ...placed, contentTopPt: topPt, contentBottomPt: endPt - restPt };
  }
  const moved = movedSpan(geometry, spanBetween(placed));
  // Their own objects can hang on the margins that they have just moved.
  const holdsObjects = [placed.header, placed.footer].some((one) => one?.story.bandDependent);
  if (moved.textSpan && holdsObjects) placed = placeIn({ ...scene, ...moved });
  const span = spanBetween(placed);
  return {
    ...placed,
    ...movedSpan(geometry, span),
    contentTopPt: span.topPt,
    contentBottomPt: span.endPt,
  };
}

/** The margins that a page has anyway don't have to be told. */
function movedSpan(
  { pageHeight, marginTop, marginBottom }: PageGeometry,
  { topPt, endPt }: TextSpan,
): Pick<PageScene, "textSpan"> {
  const isMoved = topPt > Math.abs(marginTop) || endPt < pageHeight - Math.abs(marginBottom);
  return isMoved ? { textSpan: { topPt, endPt } } : {};
}

function storyOf(
  { titlePage, evenAndOddHeaders }: BodySectionOwner,
  sources: StorySources,
  isFirst: boolean,
  displayNumber: number,
): StorySource | undefined {
  if (titlePage && isFirst) return sources.first;
  if (evenAndOddHeaders && displayNumber % 2 === 0) return sources.even;
  return sources.default;
}

/** A negative margin is fixed: the story may reach into the text. */
function bandPt(marginPt: number, distancePt: number, placed: PlacedStory | undefined): number {
  if (marginPt < 0 || !placed) return Math.abs(marginPt);
  return Math.max(marginPt, distancePt + placed.story.advancePt);
}

function placeStory(
  session: LayoutSession,
  scene: PageScene,
  source: StorySource,
  { marginLeft, marginRight }: SideMargins,
  originOf: (advancePt: number) => number,
  mostPt: number,
): PlacedStory {
  const { pageWidth, pageHeight } = scene.section.geometry;
  const widthPt = Math.max(1, pageWidth - marginLeft - marginRight);
  const bounds = { xPt: 0, yPt: 0, widthPt, heightPt: pageHeight };
  const room = { heightPt: mostPt, freshHeightPt: mostPt, mustTake: true };
  let yPt = originOf(0);
  for (let move = 1; ; move += 1) {
    const story = session.layoutStory(
      {
        source,
        blocks: session.blocksOf(source),
        containerId: source.story,
        bounds,
        bandTranslationPt: { xPt: marginLeft, yPt },
      },
      scene,
      { start: flowStart, room },
    );
    const settledPt = originOf(story.advancePt);
    if (!story.bandDependent || Math.abs(settledPt - yPt) < 0.01 || move === MAX_MOVES)
      return { story, origin: { xPt: marginLeft, yPt: settledPt } };
    yPt = settledPt;
  }
}
