// Fails once for each kind of engine error, and posts what is left of it.

import {
  fontSourceLimitError,
  OoxmlDecodedImageLimitError,
  OoxmlError,
  OoxmlResourceLimitError,
  TiffDecodeError,
  WasmTrapError,
} from "./coded-errors.ts";
import { normalizeWorkerError } from "./worker-error-record.ts";

/**
 * Each failure waits inside a function, so that one throw doesn't keep the others from running.
 * The last is no engine error: a negative length makes the platform throw a RangeError, and the
 * cast is there because the compiler sees an array.
 */
const failures: readonly (() => never)[] = [
  () => {
    throw new OoxmlError("encrypted", "The file is encrypted.");
  },
  () => {
    throw new OoxmlError("unsupported-content", "whatever", {
      format: "doc",
      reason: "source-subset",
    });
  },
  () => {
    // Observed must be greater than the limit for the details to count as a violation, so 11
    // against 10 is just enough.
    throw fontSourceLimitError("face", 10, 11);
  },
  () => {
    throw new OoxmlDecodedImageLimitError("image-pixels", 10, 11);
  },
  () => {
    throw new TiffDecodeError("broken strip");
  },
  () => {
    throw new OoxmlResourceLimitError("too deep", {
      stage: "parsing",
      violation: {
        format: "docx",
        operation: "parse",
        resource: "xml-tree",
        metric: "depth",
        part: "word/document.xml",
        limit: 256,
        observed: 257,
        configurable: false,
        scalable: false,
        usage: {
          archiveEntryCount: 3,
          declaredInflatedBytes: 4,
          distinctInflatedBytes: 5,
          operationInflatedBytes: 6,
        },
      },
    });
  },
  () => {
    throw new WasmTrapError("unreachable");
  },
  () => new Uint8Array(-1) as never,
];

/**
 * Records keep the order of the list above, so a reader can match them by index.
 */
const records = failures.map((fail) => {
  try {
    return fail();
  } catch (failure) {
    return normalizeWorkerError(failure);
  }
});
// Sent as one message once every failure has been caught.
postMessage(records);
