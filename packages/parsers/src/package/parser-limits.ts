// A document that passes a limit is refused with a record of which one. The reader
// that notices it names limit and part; the archive adds what it alone knows.

import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";

export type PackageLimits = ResourcePolicy;

export class ParserLimitError extends Error {
  override readonly name = "ParserLimitError";

  /** Resource and metric with a colon between them, as the table of known limits has them. */
  readonly rule: string;
  readonly limit: number;
  readonly observed: number;
  readonly part: string | undefined;

  constructor(rule: string, limit: number, observed: number, part?: string) {
    super(`${rule} ${observed} > ${limit}${part === undefined ? "" : ` in ${part}`}`);
    this.rule = rule;
    this.limit = limit;
    this.observed = observed;
    this.part = part;
  }
}

/** A file that is no package of the kind that was asked for. */
export class NotOoxmlError extends Error {
  override readonly name = "NotOoxmlError";
}
