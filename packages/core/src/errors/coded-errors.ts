// Every failure that the engine raises as such carries a stable `code`, so that
// page, workers and host tell failures apart without reading messages. Errors
// cross threads as plain records only; see worker-error-record.ts for the way out
// and worker-error-decoder.ts for the way back.

import {
  type DecodedImageLimit,
  type DecodedImageMetric,
  type FontSourceLimitViolation,
  type FontSourceQuota,
  fontSourceLimitMessage,
  fontSourceMetrics,
  type UnsupportedContent,
} from "./error-details.ts";
import { isRecord } from "./record-checks.ts";
import type { ResourceLimitDetails, ResourceUsage } from "./resource-limit-record.ts";

/** Codes without structure, which a worker's record turns back into an `OoxmlError`. */
export const ooxmlErrorCodes: ReadonlySet<string> = new Set([
  "encrypted",
  "invalid-password",
  "unsupported-encryption",
  "legacy-binary-format",
  "not-ooxml",
  "invalid-numbering",
  "missing-code",
  "unsupported-image-effect",
]);

export class OoxmlError extends Error {
  override readonly name = "OoxmlError";
  readonly code: string;
  /** Only errors with the code "unsupported-content" have details. */
  readonly details?: UnsupportedContent;
  /** The limit that a font exceeds, told by errors with the code "font-source-limit" alone. */
  readonly violation?: FontSourceLimitViolation;

  constructor(
    code: string,
    message: string,
    details?: UnsupportedContent | Omit<FontSourceLimitViolation, "resource">,
  ) {
    super(message);
    this.code = code;
    if (code === "unsupported-content" && details && "format" in details) {
      this.details = Object.freeze({ format: details.format, reason: details.reason });
    }
    if (code === "font-source-limit" && details && "quota" in details) {
      this.violation = Object.freeze({
        resource: "font-source",
        quota: details.quota,
        metric: details.metric,
        limit: details.limit,
        observed: details.observed,
      });
    }
  }
}

export function fontSourceLimitError(
  quota: FontSourceQuota,
  limit: number,
  observed: number,
): OoxmlError {
  const metric = fontSourceMetrics[quota];
  const violation = { resource: "font-source", quota, metric, limit, observed } as const;
  return new OoxmlError("font-source-limit", fontSourceLimitMessage(violation), violation);
}

export class OoxmlResourceLimitError extends Error {
  override readonly name = "OoxmlResourceLimitError";
  readonly code = "ooxml-resource-limit";
  readonly details: ResourceLimitDetails;

  constructor(message: string, details: ResourceLimitDetails) {
    super(message);
    this.details = copyResourceLimitDetails(details);
  }
}

/** The copy has exactly the known fields, frozen, and optional ones only when they have a value. */
export function copyResourceLimitDetails(details: ResourceLimitDetails): ResourceLimitDetails {
  const { format, operation, resource, metric, part, limit, observed, configurable, scalable } =
    details.violation;
  return Object.freeze({
    stage: details.stage,
    violation: Object.freeze({
      format,
      operation,
      resource,
      metric,
      ...(part === undefined ? {} : { part }),
      limit,
      observed,
      configurable,
      scalable,
      usage: copyResourceUsage(details.violation.usage),
    }),
  });
}

export function copyResourceUsage(usage: ResourceUsage): ResourceUsage {
  const { largestInflatedEntryBytes } = usage;
  return Object.freeze({
    archiveEntryCount: usage.archiveEntryCount,
    declaredInflatedBytes: usage.declaredInflatedBytes,
    ...(largestInflatedEntryBytes === undefined ? {} : { largestInflatedEntryBytes }),
    distinctInflatedBytes: usage.distinctInflatedBytes,
    operationInflatedBytes: usage.operationInflatedBytes,
  });
}

export class OoxmlDecodedImageLimitError extends RangeError implements DecodedImageLimit {
  override readonly name = "OoxmlDecodedImageLimitError";
  readonly code = "ooxml-decoded-image-limit";

  readonly metric: DecodedImageMetric;
  readonly limit: number;
  readonly observed: number;

  constructor(metric: DecodedImageMetric, limit: number, observed: number) {
    super(`OOXML decoded image limit exceeded: ${metric} ${observed} > ${limit}`);
    this.metric = metric;
    this.limit = limit;
    this.observed = observed;
  }
}

export class TiffDecodeError extends Error {
  override readonly name = "TiffDecodeError";
  readonly code = "ooxml-tiff-decode";
}

/** A parser that crashed; whoever drives it must not call it again. */
export class WasmTrapError extends Error {
  override readonly name = "WasmTrapError";
  readonly code = "parser-crashed";
}

/** A budget of geometry or contour work ran out. */
export class WorkBudgetError extends Error {
  override readonly name = "WorkBudgetError";
}

/** Anything can be thrown. What isn't an error becomes the message of one. */
export function asError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}

export function errorCode(error: unknown): string | undefined {
  return isRecord(error) && typeof error.code === "string" ? error.code : undefined;
}

export function isOoxmlDecodedImageLimitError(error: unknown): boolean {
  return errorCode(error) === "ooxml-decoded-image-limit";
}

export function isTiffDecodeError(error: unknown): boolean {
  return errorCode(error) === "ooxml-tiff-decode";
}

const imageLimitAndEffectCodes: ReadonlySet<string> = new Set([
  "ooxml-resource-limit",
  "ooxml-decoded-image-limit",
  "ooxml-tiff-decode",
  "unsupported-image-effect",
]);

/** Tells pictures that the engine refuses from those that are merely missing or broken. */
export function isImageLimitOrEffectError(error: unknown): boolean {
  return imageLimitAndEffectCodes.has(errorCode(error) ?? "");
}
