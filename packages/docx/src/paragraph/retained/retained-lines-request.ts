// What a paragraph's measured lines need besides themselves to get their places.

import type { ParagraphLineContext } from "../line-context.ts";
import type { NumberingMarkerGeometry } from "../numbering-marker-geometry.ts";
import type { ParagraphAcquisitionInput } from "../paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "../paragraph-layout-request.ts";
import type { ParagraphLineLayout } from "../paragraph-line-layout.ts";
import type { StorySource } from "../story-source.ts";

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
