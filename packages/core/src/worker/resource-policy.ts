// What a viewer's `resourceLimits` become: three caps on the archive that a caller
// may set, and one factor that scales every limit inside the engine. Caps that the
// caller sets are never scaled. Parsers read a cap of 0 as "no limit", so options
// never accept it.

import { isRecord } from "../errors/record-checks.ts";

/**
 * The complete set of limits, with every default filled in.
 */
export interface ResourcePolicy {
  readonly maxArchiveEntryBytes: number;
  readonly maxTotalInflatedBytes: number;
  readonly maxArchiveEntries: number;
  /** 1 to 1024. */
  readonly internalLimitScale: number;
}

export interface ResourceLimitOptions {
  readonly resourceLimits?: Partial<ResourcePolicy>;
  /** Older name of `resourceLimits.maxArchiveEntryBytes`. */
  readonly maxZipEntryBytes?: number;
}

/**
 * Frozen because the one object is shared by all who import it. The byte caps are 128 MiB for one
 * entry and 256 MiB in total.
 */
export const defaultResourcePolicy: ResourcePolicy = Object.freeze({
  maxArchiveEntryBytes: 128 * 1024 * 1024,
  maxTotalInflatedBytes: 256 * 1024 * 1024,
  maxArchiveEntries: 4096,
  internalLimitScale: 1,
});

/**
 * The most entries that a caller may ask for at scale 1; a larger scale raises this bound, but not
 * the default of 4096.
 */
const LARGEST_ARCHIVE_ENTRIES = 20_000;

/**
 * Multiplies and then cuts off at the largest value, so 64 MiB at scale 1024 ends at whatever
 * bound the caller passes.
 */
export function scaleInternalLimit(
  base: number,
  scale = 1,
  largest = Number.MAX_SAFE_INTEGER,
): number {
  return Math.min(base * scale, largest);
}

/**
 * Only undefined means the default of 1. Null, strings and fractions fail the integer test and are
 * refused.
 */
export function normalizeInternalLimitScale(scale: unknown): number {
  if (scale === undefined) return 1;
  if (Number.isInteger(scale) && (scale as number) >= 1 && (scale as number) <= 1024) {
    return scale as number;
  }
  throw new RangeError(
    "resourceLimits.internalLimitScale must be a safe integer between 1 and 1024",
  );
}

export function normalizeResourceLimits(options: ResourceLimitOptions): ResourcePolicy {
  const limits: unknown = options.resourceLimits ?? {};
  // Null is tested on the original option, because the line above has already replaced it with an
  // empty object.
  if (options.resourceLimits === null || !isRecord(limits)) {
    throw new TypeError("resourceLimits must be an object when provided");
  }
  const olderEntryBytes = readCap(options.maxZipEntryBytes, "maxZipEntryBytes");
  const entryBytes = readCap(limits.maxArchiveEntryBytes, "resourceLimits.maxArchiveEntryBytes");
  // Two different values are refused, since there is no telling which one the caller means. Equal
  // values pass.
  if (olderEntryBytes !== undefined && entryBytes !== undefined && olderEntryBytes !== entryBytes) {
    throw new RangeError("maxZipEntryBytes conflicts with resourceLimits.maxArchiveEntryBytes");
  }
  // Read before the object is built, because the bound for maxArchiveEntries depends on it: scale
  // 2 allows up to 40,000.
  const internalLimitScale = normalizeInternalLimitScale(limits.internalLimitScale);
  return Object.freeze({
    maxArchiveEntryBytes:
      entryBytes ?? olderEntryBytes ?? defaultResourcePolicy.maxArchiveEntryBytes,
    maxTotalInflatedBytes:
      readCap(limits.maxTotalInflatedBytes, "resourceLimits.maxTotalInflatedBytes") ??
      defaultResourcePolicy.maxTotalInflatedBytes,
    maxArchiveEntries:
      readCap(
        limits.maxArchiveEntries,
        "resourceLimits.maxArchiveEntries",
        scaleInternalLimit(LARGEST_ARCHIVE_ENTRIES, internalLimitScale),
      ) ?? defaultResourcePolicy.maxArchiveEntries,
    internalLimitScale,
  });
}

/**
 * Checks one cap and returns it unchanged. Undefined passes through, so that the caller can fall
 * back to a default with ?? and tell "not given" from a value.
 */
function readCap(
  value: unknown,
  name: string,
  largest = Number.MAX_SAFE_INTEGER,
): number | undefined {
  if (value === undefined) return undefined;
  if (typeof value !== "number") throw new TypeError(`${name} must be a number`);
  // Besides 0 and negative numbers this refuses NaN, Infinity and fractions, none of which is a
  // safe integer.
  if (!Number.isSafeInteger(value) || value <= 0 || value > largest) {
    throw new RangeError(`${name} must be a positive safe integer no greater than ${largest}`);
  }
  return value;
}
