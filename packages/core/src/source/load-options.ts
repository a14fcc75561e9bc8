// What every document can be told when it is opened, whatever its format.

import type { FontSourceDescriptor } from "../fonts/sources/font-sources.ts";
import type { ResourceOptions } from "../worker/resource-metrics.ts";
import type { LayoutCallbacks } from "./layout-publications.ts";

export interface LoadOptions extends ResourceOptions {
  /** Opens a protected file. */
  readonly password?: string | undefined;
  /** How long the worker may be silent when it has something to answer. */
  readonly workerTimeoutMs?: number | undefined;
  readonly regionalFormat?: string | undefined;
  /** Where fonts are taken from that the machine lacks; the first that has one serves it. */
  readonly fonts?: readonly FontSourceDescriptor[] | undefined;
}

/** Pages and slides arrive one after the other. */
export interface PagedLoadOptions extends LoadOptions, LayoutCallbacks {
  /** The document is loaded when its first page or slide is there; the others follow. */
  readonly progressiveLayout?: boolean;
}
