// Remembers the text of shapes. It is asked for again wherever a try puts the shape, and moves
// with it; only what stands on the page itself has to be laid out anew.

import type { Block } from "@orvane/core/models/word-document";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import { translateStory } from "../paragraph/translate-nodes.ts";
import { storyReachesPage } from "../tables/reaches-page.ts";
import { isSamePoint, type PointPt } from "../text/rects.ts";
import type { PageScene } from "./layout-session.ts";

export interface BoxPlace {
  readonly request: TextBoxStoryRequest;
  readonly scene: PageScene;
  readonly environment: LayoutEnvironment;
  /** Where the flow around the shape begins on its page. */
  readonly originPt: PointPt | undefined;
}

interface BoxLayout {
  readonly layOut: () => LaidOutStory;
  /** When it may not, a story from another place has to do. */
  readonly mayTryAgain: () => boolean;
}

interface KnownBox extends BoxPlace {
  readonly story: LaidOutStory;
}

/** Two tries may take turns, so that two results of each shape are kept. */
const REMEMBERED = 2;

export class BoxStories {
  readonly #known = new WeakMap<readonly Block[], readonly KnownBox[]>();

  of(place: BoxPlace, { layOut, mayTryAgain }: BoxLayout): LaidOutStory {
    const { blocks, bounds } = place.request;
    const before = this.#known.get(blocks) ?? [];
    const alike = before.filter((one) => hasSameLines(one, place));
    const reachesPage = storyReachesPage(blocks);
    const same = alike.find((one) => !reachesPage || isSamePlace(one, place));
    const known = same ?? (alike[0] && !mayTryAgain() ? alike[0] : undefined);
    if (known) {
      const { xPt, yPt } = known.request.bounds;
      return translateStory(known.story, bounds.xPt - xPt, bounds.yPt - yPt);
    }
    const story = layOut();
    this.#known.set(blocks, [{ ...place, story }, ...before].slice(0, REMEMBERED));
    return story;
  }
}

function hasSameLines(one: BoxPlace, other: BoxPlace): boolean {
  return (
    one.environment === other.environment &&
    one.scene.section === other.scene.section &&
    one.request.bounds.widthPt === other.request.bounds.widthPt &&
    one.request.noWrap === other.request.noWrap &&
    one.request.lines === other.request.lines
  );
}

function isSamePlace(one: BoxPlace, other: BoxPlace): boolean {
  return (
    (other.request.unplaced || isSamePoint(one.request.bounds, other.request.bounds)) &&
    isSamePoint(one.originPt, other.originPt) &&
    one.scene.textSpan?.topPt === other.scene.textSpan?.topPt &&
    one.scene.textSpan?.endPt === other.scene.textSpan?.endPt
  );
}
