/*
 * Lets a whole warm-up run, with a signal that never aborts, and expects no error.
 */
import { expect, test } from "vitest";
import { patient } from "./on-page.fixture.ts";
import { warmUp } from "./warm-up.ts";

test("a worker that waits gets through a whole document", patient, async () => {
  await expect(warmUp(new AbortController().signal)).resolves.toBeUndefined();
});
