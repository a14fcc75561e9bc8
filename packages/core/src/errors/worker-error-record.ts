// A worker cannot post an error object: here any failure becomes the plain record that it
// posts instead.

import {
  asError,
  copyResourceLimitDetails,
  errorCode,
  OoxmlDecodedImageLimitError,
  OoxmlError,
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
import { isIdentifier, isRecord } from "./record-checks.ts";
import { resourceLimitMessage, validateResourceLimitDetails } from "./resource-limit-record.ts";

export type { WorkerErrorPayload } from "./error-details.ts";

/** Never fails, whatever was thrown. */
export function normalizeWorkerError(failure: unknown): WorkerErrorPayload {
  // Reading a property of a thrown value may run a getter or proxy that throws, so the whole
  // description happens inside the try.
  try {
    return describeFailure(failure);
  } catch {
    return plainRecord("Worker operation failed with an unreadable error");
  }
}

/**
 * Image limits and TIFF errors are recognised first, then the codes with a required structure,
 * then anything else. An image limit that fails its check is not refused: it goes on to
 * `describePlainError` and keeps its code.
 */
function describeFailure(failure: unknown): WorkerErrorPayload {
  const code = errorCode(failure);
  if (code === "ooxml-decoded-image-limit" && isDecodedImageLimit(failure)) {
    const { metric, limit, observed } = failure;
    // An error is built only for its message, so the text always agrees with the three numbers and
    // names posted beside it, whatever the failure itself said.
    const { message } = new OoxmlDecodedImageLimitError(metric, limit, observed);
    const decodedImage = { metric, limit, observed };
    return { message, errorName: "OoxmlDecodedImageLimitError", code, decodedImage };
  }
  if (code === "ooxml-tiff-decode" && isRecord(failure) && typeof failure.message === "string") {
    return { message: failure.message, errorName: "TiffDecodeError", code };
  }
  // Undefined means that the code is none of those handled there. A bad structure returns a record
  // instead, so it does not fall through to the plain description.
  return describeCodedError(failure) ?? describePlainError(failure);
}

/** The codes whose structure must hold; a record that claims one without it says so. */
function describeCodedError(error: unknown): WorkerErrorPayload | undefined {
  if (!isRecord(error)) return undefined;
  switch (errorCode(error)) {
    case "ooxml-resource-limit":
      return describeResourceLimit(error);
    case "unsupported-content": {
      if (!isUnsupportedContent(error.details)) {
        return plainRecord("Invalid unsupported-content error payload");
      }
      // Copying just the checked fields keeps extra properties out of the record. A function among
      // them, for example, would make posting it fail.
      const { format, reason } = error.details;
      const unsupportedContent = { format, reason };
      return {
        message: unsupportedContentMessage,
        code: "unsupported-content",
        unsupportedContent,
      };
    }
    case "font-source-limit": {
      if (!isFontSourceLimit(error.violation)) {
        return plainRecord("Invalid font-source-limit error payload");
      }
      // As above, the fields are picked one by one, so nothing beyond these five crosses over from
      // the violation.
      const { resource, quota, metric, limit, observed } = error.violation;
      return {
        message: fontSourceLimitMessage(error.violation),
        errorName: "OoxmlError",
        code: "font-source-limit",
        fontSourceLimit: { resource, quota, metric, limit, observed },
      };
    }
    default:
      return undefined;
  }
}

/**
 * The error's own message wins if it is a string; otherwise one is composed, such as "OOXML
 * resource limit exceeded (archive, container): entry-count 5000 > 4096". If either check fails,
 * the record carries no code, so the page cannot take it for a resource limit.
 */
function describeResourceLimit(error: Readonly<Record<string, unknown>>): WorkerErrorPayload {
  if (validateResourceLimitDetails(error.details)) {
    const resourceLimit = copyResourceLimitDetails(error.details);
    // Read once more: what was checked may have been computed by a getter.
    if (validateResourceLimitDetails(resourceLimit)) {
      return {
        message:
          typeof error.message === "string" ? error.message : resourceLimitMessage(resourceLimit),
        errorName: "OoxmlResourceLimitError",
        code: "ooxml-resource-limit",
        resourceLimit,
      };
    }
  }
  return plainRecord("Invalid OOXML resource-limit error payload");
}

/**
 * A message is forced to a string because the decoder replaces any other type with its own text.
 * Names and codes that fail their checks are not passed on: the name falls back to a default, and
 * the `code` key is left out altogether.
 */
function describePlainError(failure: unknown): WorkerErrorPayload {
  if (failure instanceof OoxmlError) {
    return {
      message: String(failure.message),
      errorName: isErrorName(failure.name) ? failure.name : "OoxmlError",
      ...(isIdentifier(failure.code) ? { code: failure.code } : {}),
    };
  }
  const error = asError(failure);
  const code = errorCode(error);
  return {
    message: String(error.message),
    errorName: isErrorName(error.name) ? error.name : "Error",
    ...(code === undefined ? {} : { code }),
  };
}

/**
 * Without a code the decoder reaches its last branch and gives an ordinary Error with this
 * message.
 */
function plainRecord(message: string): WorkerErrorPayload {
  return { message, errorName: "Error" };
}
