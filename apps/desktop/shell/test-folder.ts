import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";

/** An empty folder that ends with the test. */
export function testFolder(): string {
  const path = realpathSync(mkdtempSync(join(tmpdir(), "orvane-shell-")));
  onTestFinished(() => rmSync(path, { recursive: true, force: true }));
  return path;
}
