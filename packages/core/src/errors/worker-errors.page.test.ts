/*
 * Sends errors through a real module worker instead of calling the two halves directly, so the
 * records also pass the browser's structured clone. The fixture answers with one array, which is
 * decoded record by record. Records, classes and expected fields are matched by position, so a
 * change to the order in the fixture must be made in both lists here.
 */
import { expect, test } from "vitest";
import {
  OoxmlDecodedImageLimitError,
  OoxmlError,
  OoxmlResourceLimitError,
  TiffDecodeError,
} from "./coded-errors.ts";
import { decodeWorkerError } from "./worker-error-decoder.ts";

test("engine errors thrown in a worker reach the page as the same classes and fields", async () => {
  const worker = new Worker(new URL("./failing.worker.fixture.ts", import.meta.url), {
    type: "module",
  });
  // The first message settles the promise, so all records have to come in it. A worker that fails
  // to load or throws rejects at once instead of leaving the test to time out.
  const records = await new Promise<unknown[]>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (event) => reject(new Error(event.message));
  });
  worker.terminate();

  // `map` also passes index and array, which the decoder ignores because it takes one parameter.
  const errors = records.map(decodeWorkerError);
  const classes = [
    OoxmlError,
    OoxmlError,
    OoxmlError,
    OoxmlDecodedImageLimitError,
    TiffDecodeError,
    OoxmlResourceLimitError,
    Error,
    RangeError,
  ];
  expect(errors).toHaveLength(classes.length);
  // Being an instance of Error holds for every class in the list, so the seventh entry proves
  // little here; its name and code are checked below.
  for (const [index, Kind] of classes.entries()) expect(errors[index]).toBeInstanceOf(Kind);
  expect(errors).toMatchObject([
    { code: "encrypted", message: "The file is encrypted." },
    {
      code: "unsupported-content",
      message: "Input is outside the source’s supported subset.",
      details: { format: "doc", reason: "source-subset" },
    },
    {
      code: "font-source-limit",
      message: "Font source limit exceeded (face): bytes 11 > 10",
      violation: { resource: "font-source", quota: "face", metric: "bytes" },
    },
    {
      message: "OOXML decoded image limit exceeded: image-pixels 11 > 10",
      metric: "image-pixels",
      limit: 10,
      observed: 11,
    },
    { code: "ooxml-tiff-decode", message: "broken strip" },
    {
      message: "too deep",
      details: {
        stage: "parsing",
        violation: { part: "word/document.xml", usage: { operationInflatedBytes: 6 } },
      },
    },
    { name: "WasmTrapError", code: "parser-crashed", message: "unreachable" },
    { name: "RangeError" },
  ]);
});
