// Answers paints without painting, and comes down over a slide whose shape is called "crash".

import { serveDocument } from "@orvane/core/worker/serve-document";
import type { PaintingCalls } from "./painting-calls.ts";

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
    return { runs: "[]", tables: new Map(), pictureFailures: [] };
  },
});
