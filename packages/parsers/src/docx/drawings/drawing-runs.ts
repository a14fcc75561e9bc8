// Drawings that stand in a run.

import type { Revision, Run } from "@orvane/core/models/word-text";
import type { XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { RunLook } from "../styles/run-look.ts";

export function readDrawingRuns(
  _element: XmlElement,
  _story: Story,
  _look: RunLook,
  _revision: Revision | undefined,
): Run[] {
  return [];
}
