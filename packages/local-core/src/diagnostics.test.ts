/*
 * Signs in an account, sends a message, writes a log line, exports the archive and unzips it, then
 * checks both what has to be in it and what must not.
 */
import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { initLogging, writeLog } from "./log.ts";
import { TestCore } from "./test-core.ts";

test("the archive for support holds logs and counts, and nothing that anybody wrote", async () => {
  const core = new TestCore();
  initLogging(join(core.folder, "logs"));
  const workspaceId = await core.signIn("mo@example.com", "Mo Berg");
  await core.send(workspaceId, await core.session(workspaceId), "our secret");
  writeLog("info", "main", `\x1b[33mstarted\x1b[0m in ${homedir()}/apps`);
  const path = join(core.folder, "support.zip");
  await core.core.exportDiagnostics(path);
  // The order counts: the export enters facts.json first and the log files after it, so texts[0]
  // is the facts and texts[1] the first log.
  const texts = Object.values(unzipSync(readFileSync(path))).map((bytes) => strFromU8(bytes));
  expect(JSON.parse(texts[0] ?? "")).toMatchObject({ version: "1.0.0", counts: { accounts: 1 } });
  expect(texts[1]).toContain("info [main] started in ~/apps");
  expect(texts.join()).not.toMatch(/our secret|mo@example|Mo Berg/);
  await core.discard();
});
