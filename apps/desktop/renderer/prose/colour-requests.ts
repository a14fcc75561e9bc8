// What a page asks of the worker that finds the colours of code.

import type { HighlightResult } from "streamdown";

export type CodeLine = HighlightResult["tokens"][number];

export interface ColourRequest {
  readonly id: number;
  /** Null when the colours aren't wanted any more. */
  readonly text: { readonly code: string; readonly language: string } | null;
}

export interface ColourAnswer {
  readonly id: number;
  /** The next lines; null behind the last. */
  readonly lines: readonly CodeLine[] | null;
}
