// All that reads, lays out and paints shapes, to be fetched at once: see `late-shapes.ts`.

export { readDrawingRuns } from "@orvane/parsers/docx/drawings/drawing-runs";
export { effectsWithText, planShapePaint } from "../anchors/shape-paint.ts";
export { layoutTextBoxStory } from "../anchors/text-box-story.ts";
export { paintCommand, paintMissingResource, paintTogether } from "./paint-drawing.ts";
