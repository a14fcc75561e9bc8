// What of a document is painted from other parts of its file, under the keys that its
// pages name it with.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Steps } from "../flow/steps.ts";
import { buildNoteLayoutSettingsInput } from "../footnotes/note-settings.ts";
import { separatorParagraphs } from "../footnotes/separator-stories.ts";
import type { PaintResource, PaintResources } from "../layout/paint-resources.ts";
import { chartResourceKey, imageResourceKey, mathResourceKey } from "../paragraph/resource-keys.ts";
import { type ParagraphVisitor, visitParagraphs, visitStory } from "../prepare/walk-document.ts";

export function* collectPaintResources(document: DocModel): Steps<PaintResources> {
  const resources = new Map<string, PaintResource>();
  const visit: ParagraphVisitor = ({ runs, numbering }, sourceOf) => {
    if (numbering?.picBulletImagePath) {
      const { picBulletImagePath: imagePath, picBulletMimeType: mimeType = "" } = numbering;
      const picture = { imagePath, mimeType };
      resources.set(imageResourceKey(sourceOf(), imagePath), { kind: "image", picture });
    }
    for (const [index, run] of runs.entries()) {
      if (run.type === "text") continue;
      const source = sourceOf();
      const own = { ...source, path: [...source.path, index] };
      switch (run.type) {
        case "image":
          resources.set(imageResourceKey(own, run.imagePath), { kind: "image", picture: run });
          break;
        case "chart":
          resources.set(chartResourceKey(own), { kind: "chart", chart: run.chart });
          break;
        case "math":
          resources.set(mathResourceKey(own, run.display), { kind: "math", formula: run });
      }
    }
  };
  yield* visitParagraphs(document, visit);
  for (const stories of Object.values(buildNoteLayoutSettingsInput(document).separators))
    for (const story of Object.values(stories))
      yield* visitStory(separatorParagraphs(story, 0, false), story.source, visit);
  return resources;
}
