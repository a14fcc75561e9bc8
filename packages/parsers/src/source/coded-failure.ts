// What goes wrong while a file is read becomes the error that its viewer knows by a code.

import { errorCode, OoxmlError, OoxmlResourceLimitError } from "@orvane/core/errors/coded-errors";
import {
  type DocumentFormat,
  type ResourceUsage,
  resourceLimitMessage,
  resourceLimitRules,
} from "@orvane/core/errors/resource-limit-record";
import { NotOoxmlError, ParserLimitError } from "../package/parser-limits.ts";

export interface FailedOperation {
  readonly format: DocumentFormat;
  readonly operation: string;
  /** A file that fails now is damaged as a whole, and refused like one of another kind. */
  readonly isOpening?: boolean;
  readonly usage: ResourceUsage;
}

/** Whether a file is at fault that cannot be read, rather than one that passes a limit. */
export function isDamage(failure: unknown): failure is Error {
  return (
    failure instanceof Error &&
    !(failure instanceof ParserLimitError) &&
    errorCode(failure) === undefined
  );
}

/** Whether a part can't be read, be it damaged or too large. What is around it may go without. */
export function isUnreadable(failure: unknown): failure is Error {
  return failure instanceof ParserLimitError || isDamage(failure);
}

export function codedFailure(failure: unknown, operation: FailedOperation): unknown {
  if (failure instanceof ParserLimitError) return limitError(failure, operation);
  if (failure instanceof NotOoxmlError || (operation.isOpening && isDamage(failure))) {
    const reason = failure.message;
    return new OoxmlError("not-ooxml", `This file is not an Office Open XML document: ${reason}`);
  }
  return failure;
}

function limitError(
  { rule: name, part, limit, observed }: ParserLimitError,
  { format, operation, usage }: FailedOperation,
): OoxmlResourceLimitError {
  const rule = resourceLimitRules.get(name);
  const [resource = "", metric = ""] = name.split(":");
  const configurable = rule?.configurable ?? true;
  const details = {
    stage: rule?.stage ?? "parsing",
    violation: {
      format,
      operation,
      resource,
      metric,
      limit,
      observed,
      configurable,
      usage,
      ...(part !== undefined && rule?.part !== "forbidden" && { part }),
      scalable: rule?.scalable ?? !configurable,
    },
  };
  return new OoxmlResourceLimitError(resourceLimitMessage(details), details);
}

/** Readers don't know the parts of a file, but the sheets and slides that these hold. */
export function toldFailure(message: string, part: string | undefined, held: string): string {
  return part === undefined ? message : message.replace(part, () => held);
}

/** For what a document can be shown without. */
export function ifReadable<Found>(read: () => Found): Found | undefined {
  try {
    return read();
  } catch (failure) {
    if (!isUnreadable(failure)) throw failure;
    return undefined;
  }
}

export function unlessUnreadable<Item>(read: () => readonly Item[]): readonly Item[] {
  return ifReadable(read) ?? [];
}
