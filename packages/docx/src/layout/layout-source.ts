// A loaded document as its layouts read it. Made once; every change of the view, and every
// pass of the pagination, starts from here again.

import type { DocModel } from "@orvane/core/models/word-document";
import type { BodyLayoutInput } from "../blocks/body-layout-input.ts";
import type { DocumentLayoutOptions } from "../blocks/line-context.ts";
import type { LayoutServices } from "../text/layout-services.ts";
import type { PaintResources } from "./paint-resources.ts";

export interface LayoutSource {
  /** With its body prepared: blocks keep their identity. */
  readonly document: DocModel;
  readonly input: BodyLayoutInput;
  readonly options: DocumentLayoutOptions;
  readonly services: LayoutServices;
  readonly resources: PaintResources;
  /** Some text shows the number of pages. */
  readonly showsTotalPages: boolean;
}

/** What a reader can change without loading the document again. */
export interface DocumentView {
  readonly currentDateMs: number;
  readonly showTrackedChanges: boolean;
}
