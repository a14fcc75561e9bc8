import type { CoreError, CoreErrorCategory } from "@orvane/protocol/core-protocol";

/** Thrown inside an operation, answered as its failure. */
export class CoreFailureError extends Error {
  constructor(readonly failure: CoreError) {
    super(failure.message);
  }
}

export function fail(
  category: CoreErrorCategory,
  code: string,
  message: string,
  retryable = false,
): never {
  throw new CoreFailureError({ category, code, message, retryable });
}

/** For records of others as well as missing ones: neither shall be told from the other. */
export function notFound(what: string): never {
  return fail("not_found", "not_found", `${what} was not found`);
}
