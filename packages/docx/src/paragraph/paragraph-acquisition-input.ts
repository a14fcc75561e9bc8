// A paragraph as its layout takes it: the parser's record with the side data of its
// double-underscore members settled. Made once for each paragraph of the document.

import type { FieldBoundary, Numbering, Paragraph } from "@orvane/core/models/word-text";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import type { FontShapeInput } from "../text/shaping/layout-services.ts";

type Settled = `__${string}` | "runs" | "numbering" | "paragraphMarkFontFacts";

export interface ParagraphAcquisitionInput extends Omit<Paragraph, Settled> {
  readonly runs: readonly ParagraphRun[];
  readonly numbering?: Omit<Numbering, "fontFacts">;
  readonly numberingMarkerShapeInput?: FontShapeInput;
  readonly paragraphMarkShapeInput?: FontShapeInput;
  /** It only carries anchored drawings, and takes no room of its own. */
  readonly joinsNextParagraph?: true;
  readonly complexFieldBoundaries?: readonly FieldBoundary[];
}
