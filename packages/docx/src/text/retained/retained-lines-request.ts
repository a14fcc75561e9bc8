// What a paragraph's measured lines need besides themselves to get their places.

import type { ParagraphLineContext } from "../../blocks/line-context.ts";
import type { NumberingMarkerGeometry } from "../../blocks/numbering-marker-geometry.ts";
import type { ParagraphAcquisitionInput } from "../../blocks/paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "../../blocks/paragraph-layout-request.ts";
import type { ParagraphLineLayout } from "../../blocks/paragraph-line-layout.ts";
import type { StorySource } from "../../blocks/story-source.ts";

export interface RetainedLinesRequest {
  readonly measured: ParagraphLineLayout;
  readonly paragraph: ParagraphAcquisitionInput;
  readonly paragraphId: string;
  readonly source: StorySource;
  readonly context: ParagraphLineContext;
  readonly environment: LayoutEnvironment;
  /** The lines stand between the paragraph's indents. */
  readonly textXPt: number;
  readonly availableWidthPt: number;
  /** Absent where the paragraph goes on from an earlier page. */
  readonly numbering?: NumberingMarkerGeometry;
}
