// Commands of pages that the shell answers, or in which it has a part: those about
// windows, files on disk, and what only a person can consent to.

import type { CallerContext, CoreResult } from "@orvane/protocol/core-protocol";
import type { RawRecord } from "@orvane/protocol/raw-record";
import type { HostWindow, Page } from "../platform/host.ts";

export interface PageRequest {
  readonly page: Page;
  /** Null when the page has lost its window. */
  readonly window: HostWindow | null;
  readonly params: RawRecord;
  /** The context by which the core knows this page, with a new trace each time. */
  readonly newContext: () => CallerContext;
}

export type PageCommand = (request: PageRequest) => CoreResult | Promise<CoreResult>;

export type PageCommands = Readonly<Record<string, PageCommand>>;
