// A model server of a few lines, for tests: it says what it is told to.

import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export interface ModelRequest {
  readonly model: string;
  readonly messages: readonly { readonly role: string; readonly content: unknown }[];
  readonly tools?: readonly { readonly function: { readonly name: string } }[];
}

interface SaidAnswer {
  readonly text?: string;
  readonly tools?: readonly { readonly name: string; readonly input: unknown }[];
}

export type TestAnswer =
  | SaidAnswer
  /** Does what it likes with the connection. */
  | ((response: ServerResponse) => void);

/** What real servers refuse, or do in their own way. */
export interface Limits {
  /** How much it can be told, with the tools, in tokens of four characters. */
  readonly memory?: number;
  /** Takes a person and an agent in turns, and what tools answered between the two. */
  readonly insistsOnTurns?: boolean;
  readonly hasNoTools?: boolean;
  /** So many characters of an answer, or of the input of a tool, are written at most. */
  readonly longestAnswer?: number;
  /** Tools are called in the words of the answer. */
  readonly callsInWords?: boolean;
  /** Nobody else is served. */
  readonly key?: string;
  /** Also those without the key learn which models there are. */
  readonly listsForAll?: boolean;
}

export interface TestModelServer {
  readonly url: string;
  readonly port: number;
  readonly requests: ModelRequest[];
  /** What was to be written down, as it came. */
  readonly recordings: string[];
  /** What happens to the next recordings in place of being written down. */
  readonly mishaps: ((response: ServerResponse) => void)[];
  /** Next answers, in their order; the last one is repeated. */
  answers: readonly TestAnswer[];
  limits: Limits;
  /** Some answers look at their question first, and are said by this. */
  say(response: ServerResponse, answer: SaidAnswer): void;
  close(): Promise<void>;
}

export async function startTestModelServer(
  models: readonly string[] = ["small", "embed-1", "whisper-1"],
  wantedPort = 0,
): Promise<TestModelServer> {
  const requests: ModelRequest[] = [];
  const recordings: string[] = [];
  const mishaps: TestModelServer["mishaps"] = [];
  const state: Pick<TestModelServer, "answers" | "limits"> = {
    answers: [{ text: "Hello." }],
    limits: {},
  };
  const say = (response: ServerResponse, answer: SaidAnswer) =>
    write(response, answer, state.limits);
  const server = createServer((request, response) => {
    const isList = request.url === "/v1/models";
    const { key, listsForAll } = state.limits;
    const isKnown = key === undefined || request.headers.authorization === `Bearer ${key}`;
    if (!isKnown && !(isList && listsForAll)) return void response.writeHead(401).end("{}");
    if (isList) {
      response.setHeader("content-type", "application/json");
      response.end(JSON.stringify({ object: "list", data: models.map((id) => ({ id })) }));
      return;
    }
    if (request.url === "/v1/audio/transcriptions") {
      bodyOf(request).then((body) => {
        recordings.push(body);
        const mishap = mishaps.shift();
        if (mishap) return mishap(response);
        response.setHeader("content-type", "application/json");
        return void response.end(JSON.stringify({ text: " by the river " }));
      });
      return;
    }
    bodyOf(request).then((body) => {
      const asked = JSON.parse(body) as ModelRequest;
      requests.push(asked);
      const message = refusalOf(asked, body.length, state.limits);
      if (message) return void response.writeHead(400).end(JSON.stringify({ error: { message } }));
      const [next = {}, ...others] = state.answers;
      if (others.length > 0) state.answers = others;
      if (typeof next === "function") next(response);
      else say(response, next);
    });
  });
  await new Promise<void>((resolve) => server.listen(wantedPort, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  return Object.assign(state, {
    url: `http://127.0.0.1:${port}/v1`,
    port,
    requests,
    recordings,
    mishaps,
    say,
    close: () =>
      new Promise<void>((resolve) => {
        server.closeAllConnections();
        server.close(() => resolve());
      }),
  });
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  for await (const piece of request) pieces.push(piece as Buffer);
  return Buffer.concat(pieces).toString("utf8");
}

function refusalOf({ messages, tools }: ModelRequest, length: number, limits: Limits) {
  if (limits.hasNoTools && tools) return "This model does not support tools";
  if (limits.memory !== undefined && length / 4 > limits.memory)
    return `This model's maximum context length is ${limits.memory} tokens`;
  // Templates count those who speak, and look for what a tool answered behind its call.
  const speakers = messages.filter(
    ({ role, ...said }) => role === "user" || (role === "assistant" && !("tool_calls" in said)),
  );
  const isInTurns = speakers.every(({ role }, index) => (role === "user") === (index % 2 === 0));
  return limits.insistsOnTurns && !isInTurns
    ? "Conversation roles must alternate user/assistant/user/assistant/..."
    : undefined;
}

function write(response: ServerResponse, answer: SaidAnswer, limits: Limits): void {
  const { callsInWords, longestAnswer = Number.POSITIVE_INFINITY } = limits;
  const calls = (answer.tools ?? []).map(
    ({ name, input }) => `<tool_call>\n${JSON.stringify({ name, arguments: input })}\n</tool_call>`,
  );
  const whole = [answer.text, ...(callsInWords ? calls : [])].filter(Boolean).join("\n");
  const text = whole.slice(0, longestAnswer);
  const tools = callsInWords ? [] : (answer.tools ?? []);
  let isCutOff = text.length < whole.length;
  response.setHeader("content-type", "text/event-stream");
  const send = (delta: object, ending: string | null = null) =>
    response.write(
      `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason: ending }] })}\n\n`,
    );
  for (const word of text.match(/\S+\s*/g) ?? []) send({ content: word });
  for (const [index, { name, input }] of tools.entries()) {
    const all = typeof input === "string" ? input : JSON.stringify(input);
    const written = all.slice(0, longestAnswer);
    isCutOff ||= written.length < all.length;
    send({ tool_calls: [{ index, id: `c${index}`, function: { name, arguments: "" } }] });
    for (const piece of written.match(/[\s\S]{1,40}/g) ?? [])
      send({ tool_calls: [{ index, function: { arguments: piece } }] });
  }
  send({}, isCutOff ? "length" : tools.length > 0 ? "tool_calls" : "stop");
  const usage = { prompt_tokens: 1000, completion_tokens: 100, total_tokens: 1100 };
  response.write(`data: ${JSON.stringify({ choices: [], usage })}\n\n`);
  response.end("data: [DONE]\n\n");
}
