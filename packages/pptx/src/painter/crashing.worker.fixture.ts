// Answers paints without painting, and comes down over a slide whose shape is called "crash".
// One called "pair" waits until there are two such slides.

import { serveDocument } from "@orvane/core/worker/serve-document";
import type { PaintingCalls } from "./painting-calls.ts";

let meetPartner: (() => void) | undefined;

serveDocument<PaintingCalls>({
  open() {},
  addFace() {},
  removeFace() {},
  giveUp() {},
  async paint({ slide }) {
    if (slide?.includes('"crash"')) {
      reportError(new Error("out of memory"));
      for (;;);
    }
    if (slide?.includes('"pair"')) {
      if (meetPartner) meetPartner();
      else
        await new Promise<void>((resolve) => {
          meetPartner = resolve;
        });
    }
    return { runs: "[]", tables: new Map(), pictureFailures: [] };
  },
});
