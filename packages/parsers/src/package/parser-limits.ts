// A document that passes a limit is refused with a record of which one. The reader
// that notices it names limit and part; the archive adds what it alone knows.

import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";

export type PackageLimits = ResourcePolicy;

export class ParserLimitError extends Error {
  override readonly name = "ParserLimitError";

  constructor(
    /** Resource and metric with a colon between them, as the table of known limits has them. */
    readonly rule: string,
    readonly limit: number,
    readonly observed: number,
    readonly part?: string,
  ) {
    super(`${rule} ${observed} > ${limit}${part === undefined ? "" : ` in ${part}`}`);
  }
}

/** A file that is no package of the kind that was asked for. */
export class NotOoxmlError extends Error {
  override readonly name = "NotOoxmlError";
}
