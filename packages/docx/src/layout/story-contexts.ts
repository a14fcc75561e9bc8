// What surrounds the text of a story. Equal surroundings share one record, so that what was
// worked out for them is found again.

import { getOrMake } from "@orvane/core/get-or-make";
import type { StorySource } from "../paragraph/story-source.ts";
import type { StoryContainer, StoryContext } from "../prepare/section-layout.ts";

export class StoryContexts {
  readonly #known = new Map<string, StoryContext>();

  of({ story }: StorySource, containers: readonly StoryContainer[]): StoryContext {
    const key = `${story}:${containers.map(({ kind }) => kind).join(",")}`;
    return getOrMake(this.#known, key, () => {
      const isHosted = story === "header" || story === "footer";
      return { story, containers, ...(isHosted && { headerFooterHosted: true }) };
    });
  }
}
