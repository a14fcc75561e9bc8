// Decks of a few words, for testing viewers.

import type { Slide, SlideElement, SlideTextRun } from "@orvane/core/models/slide";
import type { ModelSource } from "@orvane/core/source/model-source";

export const slideRecords: ModelSource<"pptx"> = {
  target: "pptx",
  claim: () => true,
  startWorker: () =>
    new Worker(new URL("./slide-records.worker.fixture.ts", import.meta.url), { type: "module" }),
};

/** What is not said is empty. Missing slides cannot be read. */
export function deckOf(slides: readonly (Partial<Slide> | undefined)[]): ArrayBuffer {
  const records = slides.map((slide, index): Slide | null => {
    if (!slide) return null;
    const { elements = [] } = slide;
    const elementSources = elements.map(() => ({ origin: "slide" as const }));
    return { index, slideNumber: index + 1, elements, elementSources, ...slide };
  });
  return new TextEncoder().encode(JSON.stringify(records)).buffer;
}

const inch = 914_400;
const upright = { rotation: 0, flipH: false, flipV: false };

/** A box of 4 by 1 inches, an inch from the slide's corner. */
export function textBox(text: string, look: Partial<SlideTextRun> = {}): SlideElement {
  return {
    type: "shape",
    id: "7",
    ...upright,
    x: inch,
    y: inch,
    width: 4 * inch,
    height: inch,
    textBody: {
      lIns: 0,
      rIns: 0,
      tIns: 0,
      bIns: 0,
      paragraphs: text.split("\n").map((line) => ({
        runs: [{ type: "text", text: line, fontSize: 18, ...look }],
        bullet: { type: "none" },
      })),
    },
  };
}

/** A square inch in the slide's corner. */
export const sound: SlideElement = {
  type: "media",
  ...upright,
  x: 0,
  y: 0,
  width: inch,
  height: inch,
  mediaKind: "audio",
  mediaPath: "sound.wav",
};
