import { getEventListeners } from "node:events";
import { mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inspect } from "node:util";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ModelServers } from "./model-servers.ts";
import type { Tool } from "./talk.ts";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "./test-model-server.ts";

let folder: string;
let server: TestModelServer;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvane-models-"));
  server = await startTestModelServer();
});

afterEach(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

async function ask(answers: readonly TestAnswer[], tools: readonly Tool[] = []) {
  server.answers = answers;
  const servers = new ModelServers({ folder, environment: {}, localPorts: [server.port] });
  await servers.refresh();
  const stop = new AbortController();
  let text = "";
  const used = vi.fn();
  const end = await servers
    .converse({
      modelId: "local/small",
      thinkingLevel: null,
      messages: [{ role: "user", content: "Hi" }],
      tools,
      stopped: stop.signal,
      hear: (part) => {
        text += part.text;
      },
      used,
    })
    .then(
      () => "done",
      (error) => error.kind ?? error,
    );
  return { text, end, used, waiting: getEventListeners(stop.signal, "abort") };
}

test("a program on this computer is found, and answers word by word with its tools", async () => {
  const run = vi.fn(async ({ city }) => `Sunny in ${city}`);
  const weather: Tool = { name: "weather", description: "", parameters: { type: "object" }, run };
  const calls = (input: unknown) => ({ tools: [{ name: "weather", input }] });
  const { text, end, used, waiting } = await ask(
    [calls("{broken"), calls({ city: "Oslo" }), { text: "It is sunny." }],
    [weather],
  );
  expect([text, end]).toEqual(["It is sunny.", "done"]);
  expect(run.mock.calls).toEqual([[{ city: "Oslo" }]]);
  const told = server.requests.at(-1)!.messages.filter(({ role }) => role === "tool");
  expect(told.map(({ content }) => content)).toEqual([
    expect.stringContaining("not valid JSON"),
    "Sunny in Oslo",
  ]);
  expect(used).toHaveBeenCalledTimes(3);
  expect(waiting).toEqual([]);
});

test.each<[string, string, TestAnswer]>([
  [
    "cut off",
    "broken",
    (response) => {
      response.setHeader("content-type", "text/event-stream");
      response.end('data: {"choices":[{"index":0,"delta":{"content":"So"}}]}\n\n');
    },
  ],
  [
    "endless",
    "broken",
    (response) => {
      response.setHeader("content-type", "text/event-stream");
      const line = `data: ${"x".repeat(1_000_000)}`;
      const write = () => response.writable && response.write(line, () => setImmediate(write));
      write();
    },
  ],
  ["refused", "refused_key", (response) => response.writeHead(401).end("{}")],
  ["for no such model", "unknown_model", (response) => response.writeHead(404).end("{}")],
])("an answer that is %s ends with its reason", async (_name, kind, answer) => {
  expect((await ask([answer])).end).toBe(kind);
});

test("a key that its server repeats is shown to nobody", async () => {
  const settings = { url: server.url, key: "sk-very-secret" };
  writeFileSync(join(folder, "models.json"), JSON.stringify(settings));
  server.answers = [
    (response) =>
      response.writeHead(401).end('{"error":{"message":"Wrong API key: sk-very-secret"}}'),
  ];
  const servers = new ModelServers({ folder, environment: {}, localPorts: [] });
  await servers.refresh();
  const stopped = new AbortController().signal;
  const talk = { modelId: null, thinkingLevel: null, messages: [], tools: [], stopped };
  const trouble = await servers
    .converse({ ...talk, modelId: servers.find(null)?.id ?? "", hear: vi.fn(), used: vi.fn() })
    .catch((error) => error);
  expect(trouble).toMatchObject({ kind: "refused_key", message: "401 Wrong API key: …" });
  expect(inspect(trouble, { depth: 9 })).not.toContain("very-secret");
});

test("somebody else who took the port of a model hears nothing", async () => {
  let isTrusted = true;
  const options = { folder, environment: {}, localPorts: [server.port] };
  const servers = new ModelServers({ ...options, isTrustedPort: () => isTrusted });
  await servers.refresh();
  isTrusted = false;
  const recording = servers.writeDown(new Uint8Array(1), "en", new AbortController().signal);
  await expect(recording).rejects.toMatchObject({ kind: "unreachable" });
  const others = new ModelServers({ ...options, isTrustedPort: () => isTrusted });
  await others.refresh();
  expect(others.models).toEqual([]);
});

test("servers that the person named come first, and their keys stay with their owner", async () => {
  writeFileSync(
    join(folder, "models.json"),
    JSON.stringify({
      servers: [{ url: server.url, key: "secret", name: "Ours" }, { url: "http://far.example/v1" }],
      prices: { small: { input: 2, output: 8 } },
    }),
    { mode: 0o644 },
  );
  const warning = vi.spyOn(console, "warn").mockReturnValue();
  const servers = new ModelServers({ folder, environment: {}, localPorts: [] });
  await servers.refresh();
  expect(servers.models).toEqual([
    { id: "Ours/small", name: "small", thinks: false, price: { input: 2, output: 8 } },
  ]);
  expect(warning).toHaveBeenCalledWith(expect.stringContaining("far.example"));
  expect(statSync(join(folder, "models.json")).mode & 0o077).toBe(0);
});
