// A document that passes a limit is refused with a record of which one. The reader
// that notices it names limit and part; the archive adds what it alone knows.

import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";

export type PackageLimits = ResourcePolicy;

/** How archives are told of them; 0 is none. */
export type ArchiveLimits = readonly [
  maxArchiveEntryBytes: bigint,
  maxTotalInflatedBytes: bigint,
  maxArchiveEntries: bigint,
  internalLimitScale: number,
];

export function archiveLimits(limits: PackageLimits): ArchiveLimits {
  return [
    BigInt(limits.maxArchiveEntryBytes),
    BigInt(limits.maxTotalInflatedBytes),
    BigInt(limits.maxArchiveEntries),
    limits.internalLimitScale,
  ];
}

export function packageLimits([entry, total, entries, scale]: ArchiveLimits): PackageLimits {
  return {
    maxArchiveEntryBytes: Number(entry),
    maxTotalInflatedBytes: Number(total),
    maxArchiveEntries: Number(entries),
    internalLimitScale: scale,
  };
}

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
