// What surrounds the text of a story. Equal surroundings share one record, so that what was
// worked out for them is found again.

import type { StorySource } from "../paragraph/story-source.ts";
import type { StoryContainer, StoryContext } from "../prepare/section-layout.ts";

export class StoryContexts {
  readonly #known = new Map<string, StoryContext>();

  of({ story }: StorySource, containers: readonly StoryContainer[]): StoryContext {
    const key = `${story}:${containers.map(({ kind }) => kind).join(",")}`;
    const known = this.#known.get(key);
    if (known) return known;
    const isHosted = story === "header" || story === "footer";
    const made: StoryContext = { story, containers, ...(isHosted && { headerFooterHosted: true }) };
    this.#known.set(key, made);
    return made;
  }
}
