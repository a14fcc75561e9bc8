// Names of pictures, charts and formulas. Layout and painting build the same ones.

import type { StorySource } from "./story-source.ts";

export function sourceKey({ story, storyInstance, path }: StorySource): string {
  return `${story}:${storyInstance}:${path.join(".")}`;
}

/** The same picture may be cropped or coloured in another way at each of its places. */
export function imageResourceKey(source: StorySource, path: string): string {
  return `image:${sourceKey(source)}:${path}`;
}

export function chartResourceKey(source: StorySource): string {
  return `chart:${sourceKey(source)}`;
}

export function mathResourceKey(source: StorySource, display: boolean): string {
  return `math:${display ? "display" : "inline"}:${sourceKey(source)}`;
}
