import type { CoreError, CoreErrorCategory } from "@orvane/protocol/core-protocol";
import type { CoreErrorCode } from "@orvane/protocol/error-codes";

/** Thrown inside an operation, answered as its failure. */
export class CoreFailureError extends Error {
  readonly failure: CoreError;

  constructor(failure: CoreError) {
    super(failure.message);
    this.failure = failure;
  }
}

export function fail(
  category: CoreErrorCategory,
  code: CoreErrorCode,
  message: string,
  retryable = false,
): never {
  throw new CoreFailureError({ category, code, message, retryable });
}

export function isDiskFull(error: unknown): boolean {
  const { code = "" } = Object(error) as NodeJS.ErrnoException;
  return /^(?:ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)$/.test(code);
}

/** Trouble with the disk passes; what somebody wrote must not be lost to it. */
export function diskTrouble(error: unknown): CoreError | undefined {
  const { code = "", message } = error as NodeJS.ErrnoException;
  const trouble = (name: string): CoreError => ({
    category: "internal",
    code: name,
    message,
    retryable: true,
  });
  if (isDiskFull(error)) return trouble("disk_full");
  return /^SQLITE_(?:IOERR|BUSY|READONLY)/.test(code) ? trouble("store_unavailable") : undefined;
}

/** Records of others are "not found", too, so that nobody learns that they exist. */
export function notFound(what: string): never {
  return fail("not_found", "not_found", `${what} was not found`);
}
