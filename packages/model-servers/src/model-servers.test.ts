/*
 * Drives `ModelServers` against a real HTTP server on this computer, which gives prepared answers
 * and keeps the requests it got, so that both sides of a conversation can be checked. Each test
 * has a fresh folder for `models.json` and a fresh server. Many tests go through `ask`, which sets
 * the answers, refreshes the list, talks, and returns what was heard as plain values; `told` then
 * reads the tool results out of the last request. Tests about the file, keys and ports build their
 * own `ModelServers`, and have to refresh it before it knows any models.
 */
import { getEventListeners, once } from "node:events";
import { mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inspect } from "node:util";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ModelServers } from "./model-servers.ts";
import type { ContentPart, ModelTrouble, Tool } from "./talk.ts";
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

/**
 * One conversation from the list of models to its end. The answers are given in order and the last
 * one serves for all further requests, so that a single refusal also meets every retry.
 * `localPorts` is empty, or a model program that happens to run on the same computer could be
 * found too.
 */
async function ask(
  answers: readonly TestAnswer[],
  tools: readonly Tool[] = [],
  content: string | readonly ContentPart[] = "Hi",
) {
  server.answers = answers;
  const environment = { ORVANE_MODELS_URL: server.url, ORVANE_MODELS_KEY: "very-secret" };
  const servers = new ModelServers({ folder, environment, localPorts: [] });
  await servers.refresh();
  const stop = new AbortController();
  let text = "";
  let thoughts = "";
  const used = vi.fn();
  const retrying = vi.fn();
  // A failure comes back as a value, because its kind and its words are what the tests compare; a
  // conversation that ends well gives `undefined`.
  const trouble = await servers
    .converse({
      modelId: servers.models[0]!.id,
      thinkingLevel: null,
      messages: [{ role: "user", content }],
      tools,
      stopped: stop.signal,
      // What is taken back is cut from the end of `text` by its length and, through the `else`,
      // added to `thoughts`. That way words that were first heard as text can still end up as
      // thoughts when an end mark comes without a beginning.
      hear: (part) => {
        if (part.kind === "taken_back") text = text.slice(0, -part.text.length);
        if (part.kind === "text") text += part.text;
        else thoughts += part.text;
      },
      used,
      retrying,
    })
    .then(
      () => undefined,
      (error: ModelTrouble) => error,
    );
  const end = trouble ? trouble.kind : "done";
  // The signal is never aborted here, so a listener that the conversation put on it and did not
  // remove would still be counted.
  const waiting = getEventListeners(stop.signal, "abort");
  return {
    text,
    thoughts,
    end,
    words: trouble && `${trouble.message} ${trouble.quoted}`,
    used,
    retrying,
    waiting,
    memory: servers.find(null)?.memory,
  };
}

/**
 * The last request repeats the conversation up to then, so it holds the results of all rounds in
 * order, not just of the latest one.
 */
const told = () =>
  server.requests
    .at(-1)!
    .messages.flatMap(({ role, content }) => (role === "tool" ? [content] : []));

/** A stream of these pieces, as they stand. */
const stream =
  (...pieces: readonly unknown[]): TestAnswer =>
  (response) => {
    // Each piece becomes an event of its own, closed by an empty line. `[DONE]` follows even where
    // no piece gave a finish reason, which is how an answer that breaks off in its words is
    // played.
    response.setHeader("content-type", "text/event-stream");
    for (const piece of pieces) response.write(`data: ${JSON.stringify(piece)}\n\n`);
    response.end("data: [DONE]\n\n");
  };
const piece = (delta: unknown, ending: string | null = null) => ({
  choices: [{ index: 0, delta, finish_reason: ending }],
});

test("a program on this computer is found, and answers word by word with its tools", async () => {
  const run = vi.fn(async ({ city }) => `Sunny in ${city}`);
  const weather: Tool = { name: "weather", description: "", parameters: { type: "object" }, run };
  const calls = (input: unknown) => ({ tools: [{ name: "weather", input }] });
  const { text, end, used, waiting } = await ask(
    [calls("{broken"), calls({ city: "Oslo" }), { text: "It is sunny." }],
    [weather],
  );
  // The first input is no JSON: the tool is not run for it, the model is told why and calls again.
  // Three answers make three uses, so the broken one is counted as well.
  expect([text, end]).toEqual(["It is sunny.", "done"]);
  expect(run.mock.calls).toEqual([[{ city: "Oslo" }]]);
  expect(told()).toEqual([expect.stringContaining("no JSON object"), "Sunny in Oslo"]);
  expect(used).toHaveBeenCalledTimes(3);
  expect(waiting).toEqual([]);
});

test("a document that is always cut off costs a few requests, and ends in words", async () => {
  server.limits = { longestAnswer: 60, insistsOnTurns: true };
  const run = vi.fn(async () => "Written");
  // These 20,000 letters alone are judged as 5000 tokens, at four bytes each. An input of fewer
  // than that can't include the description.
  const description = "oak ".repeat(5000);
  const write: Tool = { name: "write", description, parameters: { type: "object" }, run };
  // Its 400 letters are more than the longest answer holds, so the input breaks off before its
  // JSON is closed.
  const long = { tools: [{ name: "write", input: { markdown: "oak ".repeat(100) } }] };
  const last = stream(piece({ content: "It is too long for me." }), piece({}, "stop"));
  const { text, end, used } = await ask([long, long, long, last], [write]);
  expect([text, end]).toEqual(["It is too long for me.", "done"]);
  expect(run).not.toHaveBeenCalled();
  // Three answers are cut off, and the fourth request offers no tools any more, which leaves the
  // model nothing but words.
  expect(server.requests).toHaveLength(4);
  expect(JSON.stringify(server.requests[1])).toMatch(/unreadable.*oak oak.*shorter parts/);
  expect(server.requests.at(-1)?.tools).toBeUndefined();
  // Nobody pays for tools that weren't told.
  expect(used.mock.lastCall?.[0].input).toBeLessThan(5000);
});

test.each([
  [
    "as models of several makers do",
    { callsInWords: true },
    { name: "sun", input: { at: "Oslo" } },
  ],
  [
    "and is cut off",
    { callsInWords: true, longestAnswer: 50 },
    { name: "sun", input: "x".repeat(99) },
  ],
])("a call that is written as text is made, %s", async (_how, limits, call) => {
  server.limits = limits;
  const run = vi.fn(async () => "It is up");
  const sun: Tool = { name: "sun", description: "", parameters: {}, run };
  const { text, end } = await ask([{ tools: [call] }, { text: "Yes." }], [sun]);
  // The written call must not stay in the text, or it would stand before the "Yes."
  expect([text, end]).toEqual(["Yes.", "done"]);
  // A string as input marks the row that is cut off: there the tool must not run with half an
  // input, and the model hears about shorter parts instead.
  expect(run.mock.calls).toEqual(typeof call.input === "string" ? [] : [[call.input]]);
  expect(told()).toEqual([expect.stringMatching(/It is up|shorter parts/)]);
  // Whoever is asked for such a text gets it.
  const example = '{"name": "moon", "arguments": {}}';
  // `moon` is not among the offered tools, so this JSON is an answer to be shown and not a call to
  // be made.
  server.limits = {};
  expect(await ask([{ text: example }], [sun])).toMatchObject({ text: example });
});

test("a call that always gets the same answer is made three times", async () => {
  const run = vi.fn(async () => "The person said no");
  const command: Tool = { name: "run", description: "", parameters: { type: "object" }, run };
  const call = { tools: [{ name: "run", input: { command: "ls" } }] };
  expect(await ask([call, call, call, { text: "Then not." }], [command])).toMatchObject({
    text: "Then not.",
  });
  expect(run).toHaveBeenCalledTimes(3);
  // Whoever waits for something hears another answer in the end.
  let count = 0;
  // The counter makes every result differ ("1 of 5", "2 of 5") while the input stays the same, so
  // the limit for equal answers does not apply.
  const waiting: Tool = { ...command, run: async () => `${++count} of 5` };
  const calls = Array.from({ length: 12 }, () => call);
  await ask([...calls.slice(0, 5), { text: "All five." }], [waiting]);
  expect(count).toBe(5);
  // And whoever never has enough has to say so.
  count = 0;
  // Twelve equal calls are ready, but only five are run: changing answers raise the limit and
  // don't lift it.
  await ask(calls, [waiting]);
  expect(count).toBe(5);
});

test.each([
  ["a line break and a tab in a text", '{"text":"One\n\tTwo, ]"}', { text: "One\n\tTwo, ]" }],
  ["commas too many", '{"list":[1,2, ],"a":"\\",",}"\n, },', undefined],
  ["a comma at each end", '{"list":[1,2, ],"a":"\\",}"\n, },', { list: [1, 2], a: '",}' }],
])("an input with %s is taken as it was meant", async (_what, input, meant) => {
  const run = vi.fn(async () => "Done");
  const tool: Tool = { name: "write", description: "", parameters: { type: "object" }, run };
  await ask([{ tools: [{ name: "write", input }] }, { text: "" }], [tool]);
  // In the second row a quote stays open after the escaped one, so dropping commas yields no
  // object and nothing is run. In the third the surplus commas go, while the comma and brace
  // inside the text `",}` stay.
  expect(run.mock.calls).toEqual(meant ? [[meant]] : []);
});

test("a long number of a tool's input stays what the model wrote", async () => {
  const run = vi.fn(async () => "Done");
  const tool: Tool = { name: "pay", description: "", parameters: { type: "object" }, run };
  // `String.raw` keeps the backslash, so the note starts with an escaped quote. Whoever looks for
  // numbers has to see that the digits behind it still belong to a text.
  const input = String.raw`{"id":12345678901234567891,"to":[-9007199254740993,9007199254740991],"share":0.1234567890123456,"at":1735117200000000000,"note":"\"12345678901234567891"}`;
  await ask([{ tools: [{ name: "pay", input }] }, { text: "" }], [tool]);
  // A double can't hold 12345678901234567891 or -9007199254740993 exactly, so they arrive as
  // strings. 9007199254740991 is the largest safe integer and stays a number, and so does the time
  // in `at`: it is far larger, but a double happens to hold it exactly.
  expect(run).toHaveBeenCalledExactlyOnceWith({
    id: "12345678901234567891",
    to: ["-9007199254740993", 9007199254740991],
    share: 0.1234567890123456,
    at: 1_735_117_200_000_000_000,
    note: '"12345678901234567891',
  });
});

/**
 * Each write waits until the one before is flushed, and `setImmediate` lets the reader, which runs
 * in the same process, have its turn. A text without a line feed makes one line that only grows;
 * whole events end their lines, and only the answer has no end.
 */
const endless =
  (write: string): TestAnswer =>
  (response) => {
    response.setHeader("content-type", "text/event-stream");
    const next = () => response.writable && response.write(write, () => setImmediate(next));
    next();
  };

test.each<[string, string, TestAnswer]>([
  ["is cut off", "model_failed", (response) => response.writeHead(200).end("")],
  ["is cut off in its words", "model_failed", stream(piece({ content: "So" }))],
  ["has a line without an end", "model_failed", endless("x".repeat(1_000_000))],
  [
    "has words without an end",
    "model_endless",
    endless(`data: ${JSON.stringify(piece({ content: "so ".repeat(9000) }))}\n\n`),
  ],
  [
    "is a page of the web",
    "model_failed",
    (response) => response.writeHead(200, { "content-type": "text/html" }).end("<p>Hello"),
  ],
  [
    "is something else",
    "model_failed",
    stream({ choices: "none", usage: 7 }, [], piece({ tool_calls: 5 })),
  ],
  [
    "tells of an error half-way",
    "model_failed",
    stream(piece({ content: "So" }), { error: { message: "Out of memory" } }),
  ],
  ["reaches its longest", "model_cut_short", stream(piece({ content: "So" }, "length"))],
  [
    "is refused",
    "model_key_refused",
    (response) => response.writeHead(401).end('{"error":{"message":"very-secret is no key"}}'),
  ],
  ["is for no such model", "model_missing", (response) => response.writeHead(404).end("{}")],
  ["never uses its tools to an end", "model_endless", { tools: [{ name: "none", input: {} }] }],
])("an answer that %s ends with its reason", async (_name, kind, answer) => {
  const { end, words } = await ask([answer]);
  expect(end).toBe(kind);
  expect(words).toMatch(/\w/);
  // In the row with status 401 the server repeats the key that `ask` gave it, and neither the
  // message nor the quoted words may pass it on.
  expect(words).not.toContain("very-secret");
});

test.each([
  ["between marks", ["<think>", "Hm, a < b?", "</think>", "Yes."], "Hm, a < b?", "Yes."],
  ["between marks in pieces", ["\n<th", "ink>Hm</", "b></thi", "nk>Yes."], "Hm</b>", "Yes."],
  ["until it is cut off", ["<think>Hm</th"], "Hm</th", ""],
  ["not at all", ["<thin", " ice>, <think>"], "", "<thin ice>, <think>"],
  ["not even that", ["<th"], "", "<th"],
  ["without a beginning", ["Hm: `", "</think>`?\n</th", "ink>Yes."], "Hm: `</think>`?\n", "Yes."],
  ["in its first mark alone", ["</think>", "Yes."], "", "Yes."],
  ["only as it tells how", ["So: <think>Hm</think>Yes."], "", "So: <think>Hm</think>Yes."],
])("a model thinks aloud %s", async (_how, pieces, thoughts, text) => {
  // The pieces are sent as they are split, so a mark can arrive in halves: "</" followed by "b>"
  // is a part of the thought, while "</thi" followed by "nk>" ends it.
  const said = stream(...pieces.map((content) => piece({ content })), piece({}, "stop"));
  expect(await ask([said])).toMatchObject({ thoughts, text, end: "done" });
});

test.each([
  ["Limit reached in organization org-7hOak on tokens per min. Try again in 2s.", "rate_limited"],
  ["Limit reached on tokens per min. Try again in 7h12m.", "model_resting"],
])("%s", async (message, end) => {
  const refusal: TestAnswer = (response) =>
    response.writeHead(429, { "retry-after": "0" }).end(JSON.stringify({ error: { message } }));
  // Both rows send the same status and header, so only the wait named in the message can tell them
  // apart: two seconds is a pause, seven hours is a rest. The "7h" in the organization's name must
  // not be read as a time.
  expect(await ask([refusal])).toMatchObject({ end });
});

test("a question that is more than a plan has for a minute is too large", async () => {
  const message =
    "Request too large for small on tokens per min (TPM): Limit 6000, Requested 9341.";
  const refusal: TestAnswer = (response) =>
    response.writeHead(429).end(JSON.stringify({ error: { message } }));
  // 9341 tokens never fit into a limit of 6000 a minute, so waiting would not help as it does with
  // other answers of status 429.
  expect(await ask([refusal])).toMatchObject({ end: "request_too_large" });
});

test.each([
  "This model's maximum context length is 8192 tokens. However, you requested 41234 tokens.",
  "the request exceeds the available context size (8192 tokens), try increasing it",
])("how much a model can be told is known once its server has said it: %s", async (message) => {
  const refusal: TestAnswer = (response) =>
    response.writeHead(400).end(JSON.stringify({ error: { message } }));
  // The size is 8192 in both messages, not the 41234 that were asked for. `ask` reads `memory`
  // after the conversation, when the refusal has been taken in.
  expect(await ask([refusal])).toMatchObject({ end: "request_too_large", memory: 8192 });
});

test("servers with habits of their own are understood", async () => {
  // A whole message in one JSON object, from a server that does not stream although it was asked
  // for an answer.
  const whole = { choices: [{ message: { content: "All at once." }, finish_reason: "stop" }] };
  const json: TestAnswer = (response) =>
    response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(whole));
  // The message speaks of a maximum in tokens, but for a minute: this has to be tried again, and
  // not be taken for a question that is too large. A `retry-after` of zero keeps the test short.
  const busy: TestAnswer = (response) =>
    response
      .writeHead(429, { "retry-after": "0" })
      .end('{"error":{"message":"You have used the maximum of 30000 tokens a minute"}}');
  const patient = await ask([busy, json]);
  expect(patient).toMatchObject({ text: "All at once.", end: "done" });
  expect(patient.retrying).toHaveBeenCalledTimes(1);
  // Counted by nobody, it is judged by its length.
  expect(patient.used.mock.calls).toEqual([[{ input: 1, output: 3 }]]);
  // Parts of text are judged like a plain string: 400 letters come to 100 tokens, and the 12
  // letters of "All at once." to 3.
  const withFile = await ask([json], [], [{ type: "text", text: "oak ".repeat(100) }]);
  expect(withFile.used.mock.calls).toEqual([[{ input: 100, output: 3 }]]);

  // What tools answered is told in short before the model gives up.
  const full: TestAnswer = (response) => response.writeHead(413).end("{}");
  const long = {
    name: "sun",
    description: "",
    parameters: {},
    run: async () => "x".repeat(9000),
  };
  const look = { tools: [{ name: "sun", input: {} }] };
  // After the 413 the same conversation is sent again with the tool's 9000 letters cut down to
  // 600.
  expect(await ask([look, full, { text: "Shorter." }], [long])).toMatchObject({ text: "Shorter." });
  expect(told()[0]).toHaveLength(600);
  // Here the shortened request is refused as well, and there is nothing left to shorten.
  expect(await ask([look, full], [long])).toMatchObject({ end: "request_too_large" });

  // Some models have no use for tools.
  const plain: TestAnswer = (response) =>
    response.writeHead(400).end('{"error":{"message":"small does not support tools"}}');
  const sun = { name: "sun", description: "", parameters: {}, run: async () => "" };
  // The refusal is about tools as such, so the question is asked again without any.
  expect(await ask([plain, { text: "Without." }], [sun])).toMatchObject({ text: "Without." });
  expect(server.requests.at(-1)?.tools).toBeUndefined();

  // Each call bears the same number, and the use is a lie.
  const call = (id: string, name: string) =>
    piece({ tool_calls: [{ index: 0, id, function: { name, arguments: "{}" } }] });
  const tools = ["sun", "moon"].map((name) => ({
    name,
    description: "",
    parameters: {},
    run: async () => `The ${name} is up`,
  }));
  // Neither value can be a count, so the use is judged from what was sent and received.
  const usage = { prompt_tokens: -5, completion_tokens: "many" };
  const { used } = await ask(
    [
      stream(call("a", "sun"), call("b", "moon"), piece({}, "tool_calls"), { usage }),
      { text: "Both." },
    ],
    tools,
  );
  // Both calls say index 0 and differ only in their ids. Joined into one, their arguments would
  // read "{}{}", and neither tool would run.
  expect(told()).toEqual(["The sun is up", "The moon is up"]);
  // Nobody gets an answer for nothing by such a count.
  expect(used.mock.calls[0]).toEqual([{ input: expect.any(Number), output: 1 }]);
  expect(used.mock.calls[0]?.[0].input).toBeGreaterThan(0);

  // Nor does one answer use up what is for a month.
  const most = { prompt_tokens: Number.MAX_SAFE_INTEGER, completion_tokens: 9e12 };
  // `believed` allows four times the judged tokens and 200,000 more. "Hi" and "So." are judged as
  // 1 each, which makes 200,004 for each side and 400,008 together.
  const { used: counted } = await ask([stream(piece({ content: "So." }), { usage: most })]);
  const [{ input, output } = { input: 0, output: 0 }] = counted.mock.calls[0] ?? [];
  expect(input + output).toBeLessThan(1_000_000);
});

test.each<[string, string, TestAnswer]>([
  [
    "has no money left",
    "model_used_up",
    (response) =>
      response
        .writeHead(429, { "content-type": "application/json", "retry-after": "0" })
        .end('{"error":{"message":"Check your plan","code":"insufficient_quota"}}'),
  ],
  [
    "calls its failure a success",
    "model_failed",
    (response) =>
      response
        .writeHead(200, { "content-type": "application/json" })
        .end('{"error":{"message":"Check your plan"}}'),
  ],
])("a server that %s is quoted, and not asked again", async (_name, kind, answer) => {
  // A second request would get "Yes." and end as done, so the kind of trouble also proves that
  // nobody asked again, in spite of a `retry-after` of zero.
  const { end, words, retrying } = await ask([answer, { text: "Yes." }]);
  expect([end, retrying.mock.calls]).toEqual([kind, []]);
  expect(words).toContain("Check your plan");
});

test.each([
  ["so many", "Invalid 'tools': array too long. Expected a maximum length 3, but got 5.", "123"],
  ["the text", "Invalid 'tools[1].function.description': string too long. Maximum 9.", "1345"],
  ["the schema", "Invalid schema for function 'tool_4': array schema missing items.", "1235"],
  ["a field", "tools[0].function_declarations[2].parameters: should be non-empty", "1245"],
  ["any", "tools are not supported", undefined],
])("a server that does not take %s of its tools gets the others", async (_what, message, left) => {
  const refusal: TestAnswer = (response) =>
    response.writeHead(400).end(JSON.stringify({ error: { message } }));
  const tools = [1, 2, 3, 4, 5].map((number) => ({
    name: `tool_${number}`,
    description: "",
    parameters: {},
    run: async () => "",
  }));
  expect(await ask([refusal, { text: "Yes." }], tools)).toMatchObject({ text: "Yes." });
  // The last letter of each name is its number. An index in a message counts from zero, so
  // `tools[1]` drops the second tool; in `tools[0].function_declarations[2]` the inner index
  // counts, and the third is dropped.
  const sent = server.requests.at(-1)?.tools?.map(({ function: { name } }) => name.slice(-1));
  expect(sent?.join("")).toBe(left);
  // A server that refuses every time must not be asked for ever with fewer and fewer tools.
  const never = await ask([refusal], tools);
  expect(never.end).toBe("model_refused");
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
  expect(trouble).toMatchObject({ kind: "model_key_refused", quoted: "401 Wrong API key: …" });
  // The depth reaches into nested fields, where an error underneath could still carry the key.
  expect(inspect(trouble, { depth: 9 })).not.toContain("very-secret");
});

test("a list that never ends holds nobody up", async () => {
  const endless = createServer((_request, response) => {
    // Blanks are allowed in JSON, so the list stays valid and unfinished. As one comes every 100
    // ms, a limit on silence never strikes, and only the time for the whole list, three seconds on
    // this computer, ends it.
    response.write('{"data":[');
    const more = setInterval(() => response.write(" "), 100);
    response.on("close", () => clearInterval(more));
  });
  await once(endless.listen(0, "127.0.0.1"), "listening");
  const { port } = endless.address() as AddressInfo;
  // The endless server comes first, so that the other is found only if its list doesn't depend on
  // the first one's end.
  const servers = new ModelServers({ folder, environment: {}, localPorts: [port, server.port] });
  await servers.refresh();
  expect(servers.models).toHaveLength(1);
  // `close` takes no new connections but leaves open ones alone, so these are ended first.
  endless.closeAllConnections();
  endless.close();
}, 30_000);

test("somebody else who took the port of a model hears nothing", async () => {
  let isTrusted = true;
  const options = { folder, environment: {}, localPorts: [server.port] };
  const servers = new ModelServers({ ...options, isTrustedPort: () => isTrusted });
  await servers.refresh();
  // The model was found while the port was trusted. The recording is refused now, so the port is
  // judged again before something is sent and not only when models are listed.
  isTrusted = false;
  const recording = servers.writeDown({
    audio: new Blob(["a"], { type: "audio/wav" }),
    seconds: 1,
    language: "en",
    stopped: new AbortController().signal,
  });
  await expect(recording).rejects.toMatchObject({ kind: "model_unreachable" });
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
  // Only the first server gives a model: the second would be reached over plain http on another
  // computer, and gets a warning instead. The price is found by the model's own name, the id has
  // the server's name in front.
  expect(servers.models).toEqual([
    {
      id: "Ours/small",
      name: "small",
      thinks: undefined,
      price: { input: 2, output: 8 },
      memory: null,
      isOut: false,
    },
  ]);
  expect(warning).toHaveBeenCalledWith(expect.stringContaining("far.example"));
  // The file was written with mode 644, which others may read. Afterwards no bit may be left for
  // the group or for others, because it holds a key.
  expect(statSync(join(folder, "models.json")).mode & 0o077).toBe(0);
});

test("an answer that ends before its first word was paid for all the same", async () => {
  const thought = [piece({ role: "assistant", content: "" }), piece({}, "length")];
  const { used } = await ask([stream(...thought)], [], "oak ".repeat(1000));
  // 4000 letters were read by the model, which makes 1000 tokens, and none was said.
  expect(used.mock.calls).toEqual([[{ input: 1000, output: 0 }]]);

  const stop = new AbortController();
  const environment = { ORVANE_MODELS_URL: server.url };
  const servers = new ModelServers({ folder, environment, localPorts: [] });
  await servers.refresh();
  // The server stops the conversation once the request has reached it, and sends nothing back.
  server.answers = [() => stop.abort()];
  const picture = { type: "image_url", image_url: { url: "data:image/png;base64,AAAA" } } as const;
  const stopped = vi.fn();
  await servers.converse({
    modelId: servers.models[0]!.id,
    thinkingLevel: null,
    messages: [{ role: "user", content: [{ type: "text", text: "樹".repeat(1000) }, picture] }],
    tools: [],
    stopped: stop.signal,
    hear: () => undefined,
    used: stopped,
  });
  // Bytes count here, not letters: 樹 takes three, so a thousand of them make 3000 bytes or 750
  // tokens, and the picture adds 1000.
  expect(stopped.mock.calls).toEqual([[{ input: 1750, output: 0 }]]);
});

test("an answer goes on with the key that the file has by then, and never with one taken back", async () => {
  const name = (key?: string) =>
    writeFileSync(join(folder, "models.json"), JSON.stringify(key ? { url: server.url, key } : {}));
  name("first");
  const servers = new ModelServers({ folder, environment: {}, localPorts: [] });
  await servers.refresh();
  const keys: (string | undefined)[] = [];
  server.answers = [
    (response) => {
      keys.push(response.req.headers.authorization);
      // The step makes each input different, so that the limit on equal calls plays no part.
      server.say(response, { tools: [{ name: "wait", input: { step: keys.length } }] });
    },
  ];
  const run = async () => {
    // The first run puts another key into the file and the second takes the server out of it, both
    // while the conversation goes on. Nobody calls `refresh` in between, so the conversation
    // itself has to notice.
    name(keys.length === 1 ? "second" : undefined);
    return "A yes has come.";
  };
  const answer = servers.converse({
    modelId: servers.models[0]?.id ?? "",
    thinkingLevel: null,
    messages: [{ role: "user", content: "Hi" }],
    tools: [{ name: "wait", description: "", parameters: { type: "object" }, run }],
    stopped: new AbortController().signal,
    hear: () => undefined,
    used: () => undefined,
  });
  // After the second run the server is lent no longer: the third request is never sent, and the
  // list of keys stays at two.
  await expect(answer).rejects.toMatchObject({ kind: "model_missing" });
  expect(keys).toEqual(["Bearer first", "Bearer second"]);
});

test("the file is followed in both directions, and says what is wrong with its servers", async () => {
  const path = join(folder, "models.json");
  const servers = new ModelServers({ folder, environment: {}, localPorts: [] });
  // Whether anything is lent, how many models there are, and then the kind of each trouble in the
  // order of the file.
  const state = async () => {
    await servers.refresh();
    return [servers.isLent, servers.models.length, ...servers.troubles.map(({ kind }) => kind)];
  };
  const write = (text: string) => writeFileSync(path, text);
  vi.spyOn(console, "warn").mockReturnValue();
  expect(await state()).toEqual([false, 0]);
  write(JSON.stringify({ servers: [{ url: server.url }] }));
  expect(await state()).toEqual([true, 1]);
  // Whoever was struck from the file hears nothing more, also while others are looked for.
  write(JSON.stringify({ servers: [{ url: "http://127.0.0.1:1/v1" }] }));
  // This refresh is left running on purpose: `catchUp` has to take the struck server's models away
  // without waiting for what the new address answers.
  void servers.refresh();
  await servers.catchUp();
  expect(servers.models).toEqual([]);
  write("{}");
  expect(await state()).toEqual([false, 0]);
  write('{ "servers": [ }');
  expect(await state()).toEqual([false, 0, "unreadable"]);
  write(JSON.stringify({ servers: [{ url: "models" }, { url: "http://far.example/v1" }] }));
  // An entry that can't be used does not count as lent.
  expect(await state()).toEqual([false, 0, "no_address", "insecure"]);
  write('{ "servers": [{ "url": "http://127.0.0.1:1/v1" }] }');
  // The address is allowed but does not answer, so it counts as lent, with no models and a trouble
  // of its own.
  expect(await state()).toEqual([true, 0, "unreachable"]);
});
