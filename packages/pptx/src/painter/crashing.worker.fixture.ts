// Answers paints without painting, and comes down over a slide whose shape is called "crash".

import { CallPort } from "@orvane/core/worker/call-port";
import type { PageCalls, PaintingCalls } from "./painting-calls.ts";

new CallPort<PageCalls>(self, {
  open() {},
  addFace() {},
  removeFace() {},
  giveUp() {},
  async paint({ slide }) {
    if (slide?.elements[0]?.id === "crash") {
      reportError(new Error("out of memory"));
      for (;;);
    }
    return { runs: [], tables: new Map(), pictureFailures: [] };
  },
} satisfies PaintingCalls);
