// The page never trusts what a worker posts: a coded error is rebuilt only from a
// record whose structure holds. Everything else becomes a plain error that keeps
// the record's code.

import {
  OoxmlDecodedImageLimitError,
  OoxmlError,
  OoxmlResourceLimitError,
  ooxmlErrorCodes,
  TiffDecodeError,
} from "./coded-errors.ts";
import {
  fontSourceLimitMessage,
  isDecodedImageLimit,
  isErrorName,
  isFontSourceLimit,
  isUnsupportedContent,
  unsupportedContentMessage,
  type WorkerErrorPayload,
} from "./error-details.ts";
import { validateResourceLimitDetails } from "./resource-limit-record.ts";

/** A record as it arrives: any field may be missing or hold anything. */
type UntrustedPayload = { readonly [Field in keyof WorkerErrorPayload]?: unknown };

/**
 * The cast checks nothing. A payload of undefined or null makes the destructuring in `decode`
 * throw, and the catch turns that into a plain error, so callers get an Error back instead of an
 * exception.
 */
export function decodeWorkerError(payload: unknown): Error {
  try {
    return decode(payload as UntrustedPayload);
  } catch {
    return new Error("Worker operation failed with an unreadable error payload");
  }
}

/**
 * The codes are tried from the most structured to the least. A record that matches no branch ends
 * in `plainError`, which keeps a string code but gives no coded class.
 */
function decode(payload: UntrustedPayload): Error {
  const { code, decodedImage, resourceLimit } = payload;
  const message =
    typeof payload.message === "string"
      ? payload.message
      : "Worker operation failed with an invalid error payload";

  // This code and the font limit below end here even when their structure fails: the result is
  // then a plain error without a code. When it holds, the text is produced on this side and the
  // posted message is ignored.
  if (code === "unsupported-content") {
    const { unsupportedContent } = payload;
    return isUnsupportedContent(unsupportedContent)
      ? new OoxmlError(code, unsupportedContentMessage, unsupportedContent)
      : new Error("Invalid unsupported-content error payload");
  }
  if (code === "font-source-limit") {
    const { fontSourceLimit } = payload;
    return isFontSourceLimit(fontSourceLimit)
      ? new OoxmlError(code, fontSourceLimitMessage(fontSourceLimit), fontSourceLimit)
      : new Error("Invalid font-source-limit error payload");
  }
  // A failed check does not reject the record here but lets it fall through to the later branches.
  // Limit 2 with observed 2, for instance, is expected to arrive as a plain error that still
  // carries the code.
  if (code === "ooxml-decoded-image-limit" && isDecodedImageLimit(decodedImage)) {
    const { metric, limit, observed } = decodedImage;
    return new OoxmlDecodedImageLimitError(metric, limit, observed);
  }
  if (code === "ooxml-tiff-decode") return new TiffDecodeError(message);
  if (code === "ooxml-resource-limit" && validateResourceLimitDetails(resourceLimit)) {
    return new OoxmlResourceLimitError(message, resourceLimit);
  }
  if (typeof code === "string" && ooxmlErrorCodes.has(code)) return new OoxmlError(code, message);
  return plainError(message, payload.errorName, code);
}

/**
 * Only the two built-in classes named here are restored, so `instanceof RangeError` works on the
 * page. Another accepted name, such as "WasmTrapError", becomes the `name` of an ordinary Error; a
 * rejected one leaves the name of the class.
 */
function plainError(message: string, errorName: unknown, code: unknown): Error {
  const Kind =
    errorName === "TypeError" ? TypeError : errorName === "RangeError" ? RangeError : Error;
  const error: Error & { code?: string } = new Kind(message);
  if (isErrorName(errorName)) error.name = errorName;
  if (typeof code === "string") error.code = code;
  return error;
}
