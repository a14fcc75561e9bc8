// Calls into an archive come from a worker that can only read texts: limits and foreign
// files are signalled by a prefix. It takes any range error for a crashed parser, so
// none may get out.

import type { DocumentFormat, ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { resourceLimitPrefix, resourceLimitRules } from "@orvane/core/errors/resource-limit-record";
import { insufficientCreditPrefix, notOoxmlPrefix } from "@orvane/core/errors/worker-error-record";
import { NotOoxmlError, ParserLimitError } from "./parser-limits.ts";

export interface ArchiveCall {
  readonly format: DocumentFormat;
  readonly operation: string;
  /** A file that fails now is damaged as a whole, and refused like one of another kind. */
  readonly isOpening?: boolean;
  readonly usage: () => ResourceUsage;
}

const crashNames: ReadonlySet<string> = new Set([
  "RuntimeError",
  "CompileError",
  "LinkError",
  "InternalError",
  "OOMError",
]);

/** Whether a file is at fault that cannot be read, rather than one that passes a limit. */
export function isDamage(failure: unknown): failure is Error {
  return (
    failure instanceof Error &&
    !(failure instanceof ParserLimitError) &&
    !failure.message.startsWith("OOXML_")
  );
}

export function callArchive<Result>(call: ArchiveCall, run: () => Result): Result {
  try {
    return run();
  } catch (failure) {
    if (failure instanceof ParserLimitError) throw limitSignal(failure, call);
    if (failure instanceof NotOoxmlError || (call.isOpening && failure instanceof Error)) {
      throw new Error(notOoxmlPrefix + failure.message);
    }
    if (
      failure instanceof RangeError ||
      (failure instanceof Error && crashNames.has(failure.name))
    ) {
      throw new Error(failure.message);
    }
    throw failure;
  }
}

function limitSignal(error: ParserLimitError, { format, operation, usage }: ArchiveCall): Error {
  const rule = resourceLimitRules.get(error.rule);
  const [resource, metric] = error.rule.split(":");
  const configurable = rule?.configurable ?? true;
  const violation = {
    format,
    operation,
    resource,
    metric,
    ...(rule?.part !== "forbidden" && { part: error.part }),
    limit: error.limit,
    observed: error.observed,
    configurable,
    scalable: rule?.scalable ?? !configurable,
    usage: usage(),
  };
  const details = { stage: rule?.stage, violation };
  return new Error(resourceLimitPrefix + JSON.stringify({ code: "ooxml-resource-limit", details }));
}

export function insufficientCredit(requiredBytes: number, offeredBytes: number): Error {
  const signal = { code: "ooxml-insufficient-credit", requiredBytes, offeredBytes };
  return new Error(insufficientCreditPrefix + JSON.stringify(signal));
}

/** Records leave as UTF-8 JSON, which also drops members without a value. */
export function encodeRecord(record: unknown): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(JSON.stringify(record));
}
