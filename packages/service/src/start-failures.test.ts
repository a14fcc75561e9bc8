/*
 * Opens a real Service in places where it can't start, and checks the sentence that reasonOf makes
 * of the error. The failures are true ones from the system: a port that another server holds, an
 * address this computer lacks, and paths that can't become folders.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { Service } from "./service.ts";
import { reasonOf } from "./start-failures.ts";

const folder = mkdtempSync(join(tmpdir(), "orvane-start-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function failureOf(place: { dataDir: string; host: string; port: number }) {
  const options = {
    ...place,
    origin: "http://localhost",
    stage: "dev",
    toolHosts: [],
    accountKey: "",
    version: "0",
  };
  // Should the service start after all, this gives undefined, which reasonOf can't take apart: the
  // test then fails.
  const error = await Service.open(options).then(
    () => undefined,
    (reason: unknown) => reason,
  );
  return reasonOf(error, options);
}

test("a port in use, an address of others and a folder that can't be made are named", async () => {
  const other = createServer();
  await new Promise<void>((resolve) => other.listen(0, "127.0.0.1", resolve));
  const { port } = other.address() as { port: number };
  const dataDir = join(folder, "data");
  expect(await failureOf({ dataDir, host: "127.0.0.1", port })).toContain(`${port} is in use`);
  other.close();
  // This address is reserved for documentation, so no computer should have it.
  expect(await failureOf({ dataDir, host: "192.0.2.1", port })).toContain("no address 192.0.2.1");
  const file = join(folder, "file");
  writeFileSync(file, "");
  // The first place is a file itself, the second lies beneath one. Neither can be made a folder,
  // even by root.
  for (const place of [file, join(file, "inside")])
    expect(await failureOf({ dataDir: place, host: "127.0.0.1", port: 0 })).toContain(
      `Can't write to ${place}`,
    );
});
