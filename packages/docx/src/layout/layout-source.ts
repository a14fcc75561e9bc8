// A loaded document as its layouts read it. Made once; every change of the view, and every
// pass of the pagination, starts from here again.

import type { DocModel } from "@orvane/core/models/word-document";
import type { FieldRun } from "@orvane/core/models/word-text";
import type { DocumentLayoutOptions } from "../paragraph/line-context.ts";
import type { BodyLayoutInput } from "../prepare/body-layout-input.ts";
import type { LayoutServices } from "../text/shaping/layout-services.ts";
import type { PaintResources } from "./paint-resources.ts";

export interface LayoutSource {
  /** The body is prepared, and its blocks keep their identity. */
  readonly document: DocModel;
  readonly input: BodyLayoutInput;
  readonly options: DocumentLayoutOptions;
  readonly services: LayoutServices;
  readonly resources: PaintResources;
  /** They show what only the whole layout can tell: how many pages there are, or where a place is. */
  readonly pageFields: readonly PageField[];
  /** How many boxes stand before the last one of each text that runs through several. */
  readonly lastBoxes: ReadonlyMap<string, number>;
}

export type PageField = Pick<FieldRun, "fieldType" | "fallbackText" | "repeatedStyle">;

/** What a reader can change without loading the document again. */
export interface DocumentView {
  readonly currentDateMs: number;
  readonly showTrackedChanges: boolean;
}
