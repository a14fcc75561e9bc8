// The built core in a process of its own, killed the moment it has answered.

import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { TestCore } from "./test-core.ts";

// Inside the package, from where the core finds its database.
const dist = join(import.meta.dirname, "..", "dist");
mkdirSync(dist, { recursive: true });
/**
 * mkdtempSync makes no parent directories, so dist has to exist by now. The random suffix keeps
 * runs apart.
 */
const folder = mkdtempSync(join(dist, "survival-"));
const KILLS = 30;

/**
 * It answers only once every command has succeeded. A refused command throws inside the async
 * handler, and that unhandled rejection ends the process without an answer. The core is never shut
 * down here, so the kill meets it still open.
 */
const victim = `
const { createCore } = require("./core.cjs");
const context = JSON.stringify({ windowId: "main", traceId: "t" });
process.on("message", async ({ config, commands }) => {
  const core = await createCore(config);
  for (const [name, args] of commands) {
    const answer = JSON.parse(await core.command(context, name, JSON.stringify(args)));
    if (!answer.ok) throw new Error(answer.error.message);
  }
  process.send("answered");
});`;

beforeAll(async () => {
  writeFileSync(join(folder, "victim.cjs"), victim);
  // emptyOutDir stays false because victim.cjs already lies in this folder. All dependencies are
  // bundled except better-sqlite3, whose native addon has to be loaded from node_modules.
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      outDir: folder,
      emptyOutDir: false,
      target: "node20",
      minify: false,
      ssr: join(import.meta.dirname, "index.ts"),
      rollupOptions: { output: { format: "cjs", entryFileNames: "core.cjs" } },
    },
    ssr: { noExternal: true, external: ["better-sqlite3"] },
  });
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function runAndKill(config: object, commands: readonly [string, object][]): Promise<void> {
  const child: ChildProcess = fork(join(folder, "victim.cjs"), { silent: true });
  child.send({ config, commands });
  // A child that dies early yields its exit code, such as 1, so the check below fails at once and
  // does not wait for a message that cannot come.
  const [first] = await Promise.race([once(child, "message"), once(child, "exit")]);
  expect(first).toBe("answered");
  const ended = once(child, "exit");
  child.kill("SIGKILL");
  // The next round opens the same data, so this process must be gone first.
  await ended;
}

test(`${KILLS} kills right after a send lose nothing and double nothing`, {
  timeout: 300_000,
}, async () => {
  const core = new TestCore();
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId);
  const place = { workspaceId, convStreamId };
  // Signing in and opening the session need a live core, but from here on the children alone work
  // on its data.
  await core.core.shutdown();
  const sent: string[] = [];
  for (let round = 0; round < KILLS; round += 1) {
    const content = `message ${round}`;
    const draft = { text: `draft ${round}`, entities: [], quote: null, replyTo: null };
    sent.push(content);
    // The locale changes each round, so every kill follows a real change of the setting.
    await runAndKill(core.core.config, [
      ["settings.setAppearance", { locale: round % 2 === 0 ? "ja" : "ko" }],
      ["conv.saveDraft", { ...place, ...draft }],
      ["conv.sendMessage", { ...place, content, entities: [], attachmentIds: [] }],
    ]);
  }
  const after = new TestCore(core.folder);
  expect(after.core.store.value("SELECT count(*) FROM turns")).toBe(KILLS);
  await after.run("conv.loadOlder", place);
  await after.run("conv.loadOlder", place);
  const { messages } = await after.get<ChatSnapshot>("conv.open", place);
  const own = messages.filter(({ author }) => author === "human");
  // Comparing the whole list in order catches a lost, a doubled and a swapped message alike.
  expect(own.map(({ blocks: [block] }) => block?.type === "text" && block.text)).toEqual(sent);
  const { draft } = await after.get("conv.getDraft", place);
  expect(draft?.text).toBe(`draft ${KILLS - 1}`);
  // The last round is 29, which is odd, hence "ko".
  expect(await after.get("settings.getLanguage")).toMatchObject({ preference: "ko", locale: "ko" });
  await after.discard();
});
