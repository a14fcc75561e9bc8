// Serves three slides, of which the second one brings it down, as does one of the pictures.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import { serveSource } from "@orvane/parsers/source/serve-source";

function crash(): never {
  reportError(new Error("out of memory"));
  for (;;);
}

serveSource("pptx", () => ({
  file: {
    usage: noResourceUsage,
    beginOperation() {},
    read: (path) => (path === "huge.png" ? crash() : new Uint8Array([1])),
  },
  readFrame: (): DeckBootstrap => ({
    slideCount: 3,
    slideWidth: 100,
    slideHeight: 100,
    slides: [{}, {}, {}],
  }),
  *readPieces(first: number): Generator<Slide> {
    for (let index = first; index < 3; index++) {
      if (index === 1) crash();
      yield { index, slideNumber: index + 1, elements: [], elementSources: [] };
    }
  },
}));
