// A worker cannot post an error object, and a parser can only throw text. Here any
// failure becomes the plain record that a worker posts, and the text prefixes by
// which parsers and model sources signal coded errors are read.

import {
  asError,
  copyResourceLimitDetails,
  errorCode,
  OoxmlDecodedImageLimitError,
  OoxmlError,
  OoxmlResourceLimitError,
  PullSessionInsufficientCreditError,
} from "./coded-errors.ts";
import {
  fontSourceLimitMessage,
  isDecodedImageLimit,
  isErrorName,
  isFontSourceLimit,
  isIdentifier,
  isInsufficientCredit,
  isRecord,
  isUnsupportedContent,
  unsupportedContentMessage,
  type WorkerErrorPayload,
} from "./error-details.ts";
import {
  failureText,
  parseJson,
  readResourceLimitError,
  resourceLimitMessage,
  resourceLimitPrefix,
  validateResourceLimitDetails,
} from "./resource-limit-record.ts";

export type { WorkerErrorPayload } from "./error-details.ts";

export const unsupportedEncryptionSignal = "OOXML_SOURCE_UNSUPPORTED_ENCRYPTION";
export const unsupportedSourcePrefix = "MODEL_SOURCE_UNSUPPORTED:";
export const notOoxmlPrefix = "OOXML_NOT_OOXML:";
export const insufficientCreditPrefix = "OOXML_INSUFFICIENT_CREDIT:";

/** Never fails, whatever was thrown. */
export function normalizeWorkerError(failure: unknown): WorkerErrorPayload {
  try {
    return describeFailure(failure);
  } catch {
    return plainRecord("Worker operation failed with an unreadable error");
  }
}

function describeFailure(failure: unknown): WorkerErrorPayload {
  const code = errorCode(failure);
  if (code === "ooxml-decoded-image-limit" && isDecodedImageLimit(failure)) {
    const { metric, limit, observed } = failure;
    const { message } = new OoxmlDecodedImageLimitError(metric, limit, observed);
    const decodedImage = { metric, limit, observed };
    return { message, errorName: "OoxmlDecodedImageLimitError", code, decodedImage };
  }
  if (code === "ooxml-tiff-decode" && isRecord(failure) && typeof failure.message === "string") {
    return { message: failure.message, errorName: "TiffDecodeError", code };
  }
  const credit = readInsufficientCredit(failure);
  if (credit) {
    const { message, name, requiredBytes, offeredBytes } = credit;
    const insufficientCredit = { requiredBytes, offeredBytes };
    return { message, errorName: name, code: credit.code, insufficientCredit };
  }
  const engineError =
    failure instanceof OoxmlError || failure instanceof OoxmlResourceLimitError
      ? failure
      : readEngineError(failure);
  return describeCodedError(engineError ?? failure) ?? describePlainError(engineError ?? failure);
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

function describePlainError(failure: unknown): WorkerErrorPayload {
  if (failure instanceof OoxmlError) {
    return {
      message: String(failure.message),
      errorName: isErrorName(failure.name) ? failure.name : "OoxmlError",
      ...(isIdentifier(failure.code) ? { code: failure.code } : {}),
    };
  }
  if (failureText(failure)?.startsWith(resourceLimitPrefix)) {
    return plainRecord("Invalid OOXML resource-limit payload");
  }
  const error = asError(failure);
  const code = errorCode(error);
  return {
    message: String(error.message),
    errorName: isErrorName(error.name) ? error.name : "Error",
    ...(code === undefined ? {} : { code }),
  };
}

function plainRecord(message: string): WorkerErrorPayload {
  return { message, errorName: "Error" };
}

/** The engine error that a parser's or model source's text stands for. */
export function readEngineError(
  failure: unknown,
): OoxmlError | OoxmlResourceLimitError | undefined {
  const text = failureText(failure);
  if (text === undefined) return undefined;
  if (text === unsupportedEncryptionSignal) {
    return new OoxmlError(
      "unsupported-encryption",
      "The configured source cannot decrypt this input.",
    );
  }
  if (text.startsWith(unsupportedSourcePrefix)) {
    if (text.length > 1024) return undefined;
    const details = parseJson(text.slice(unsupportedSourcePrefix.length));
    return isUnsupportedContent(details)
      ? new OoxmlError("unsupported-content", unsupportedContentMessage, details)
      : undefined;
  }
  if (text.startsWith(notOoxmlPrefix)) {
    const reason = text.slice(notOoxmlPrefix.length);
    return new OoxmlError("not-ooxml", `This file is not an Office Open XML document: ${reason}`);
  }
  return readResourceLimitError(failure);
}

export function readInsufficientCredit(
  failure: unknown,
): PullSessionInsufficientCreditError | undefined {
  if (failure instanceof PullSessionInsufficientCreditError) return failure;
  const text = failureText(failure);
  if (!text?.startsWith(insufficientCreditPrefix)) return undefined;
  const signal = parseJson(text.slice(insufficientCreditPrefix.length));
  return isRecord(signal) &&
    signal.code === "ooxml-insufficient-credit" &&
    isInsufficientCredit(signal)
    ? new PullSessionInsufficientCreditError(signal)
    : undefined;
}
