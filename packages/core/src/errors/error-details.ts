// The structured details of coded errors, and the tests that a record must pass
// before it counts as one. They cross between threads as plain records, so both
// the side that writes them and the side that reads them check with these.

import { isCount, isIdentifier, isPlainText, isRecord } from "./record-checks.ts";
import type { ResourceLimitDetails } from "./resource-limit-record.ts";

/** What a worker posts for any failure; at most one of the detail records is present. */
export interface WorkerErrorPayload {
  readonly message: string;
  readonly errorName?: string;
  readonly code?: string;
  readonly decodedImage?: DecodedImageLimit;
  readonly resourceLimit?: ResourceLimitDetails;
  readonly unsupportedContent?: UnsupportedContent;
  readonly fontSourceLimit?: FontSourceLimitViolation;
}

export const decodedImageMetrics = [
  "image-dimension",
  "image-pixels",
  "active-decoded-bytes",
  "image-effect-count",
  "image-effect-work",
  "tiff-lzw-work",
  "tiff-packbits-work",
  "metafile-painting",
  "metafile-path-commands",
  "metafile-record-points",
  "metafile-record-polygons",
  "metafile-record-rectangles",
  "metafile-record-text-units",
] as const;

export type DecodedImageMetric = (typeof decodedImageMetrics)[number];

export interface DecodedImageLimit {
  readonly metric: DecodedImageMetric;
  readonly limit: number;
  readonly observed: number;
}

export interface UnsupportedContent {
  readonly format: string;
  readonly reason: "source-subset";
}

/** Each quota of the font sources is counted in one metric. */
export const fontSourceMetrics = {
  stylesheet: "bytes",
  declarations: "entry-count",
  families: "entry-count",
  face: "bytes",
  retained: "bytes",
  url: "length",
} as const;

export type FontSourceQuota = keyof typeof fontSourceMetrics;

export interface FontSourceLimitViolation {
  readonly resource: "font-source";
  readonly quota: FontSourceQuota;
  readonly metric: (typeof fontSourceMetrics)[FontSourceQuota];
  readonly limit: number;
  readonly observed: number;
}

export const unsupportedContentMessage = "Input is outside the source’s supported subset.";

export function isErrorName(value: unknown): value is string {
  return isPlainText(value, 128);
}

function isExceeded({ limit, observed }: Readonly<Record<string, unknown>>): boolean {
  return isCount(limit) && isCount(observed) && observed > limit;
}

export function isDecodedImageLimit(value: unknown): value is DecodedImageLimit {
  return (
    isRecord(value) &&
    decodedImageMetrics.some((metric) => metric === value.metric) &&
    isExceeded(value)
  );
}

export function isUnsupportedContent(value: unknown): value is UnsupportedContent {
  return isRecord(value) && isIdentifier(value.format) && value.reason === "source-subset";
}

export function isFontSourceLimit(value: unknown): value is FontSourceLimitViolation {
  return (
    isRecord(value) &&
    value.resource === "font-source" &&
    typeof value.quota === "string" &&
    Object.hasOwn(fontSourceMetrics, value.quota) &&
    value.metric === fontSourceMetrics[value.quota as FontSourceQuota] &&
    isExceeded(value)
  );
}

export function fontSourceLimitMessage(violation: FontSourceLimitViolation): string {
  const { quota, metric, observed, limit } = violation;
  return `Font source limit exceeded (${quota}): ${metric} ${observed} > ${limit}`;
}
