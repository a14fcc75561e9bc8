// One answer of a model: what it says, the tools that it uses on the way, and what it says
// of them. All of it ends somewhere.

import { setTimeout as pause } from "node:timers/promises";
import type { ChatCompletionMessageParam } from "openai/resources/chat/completions";
import { Answer, chunksOf, type ToolCall } from "./answer.ts";
import { clientOf } from "./client.ts";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble, type Talk, type Tool } from "./talk.ts";
import { pauseBeforeRetry, troubleFrom } from "./trouble.ts";

/** Who uses more tools for one question is lost. */
const MOST_STEPS = 40;
const MOST_ANSWER_BYTES = 16 * 1024 * 1024;
const MOST_LINE_BYTES = 1024 * 1024;
/** Of what a tool answers, and what is left of it once the model's memory is full. */
const TOOL_ANSWER_LENGTH = 60_000;
const SHORTENED_LENGTH = 600;
const CHARACTERS_PER_TOKEN = 4;

type Messages = ChatCompletionMessageParam[];
type Input = Readonly<Record<string, unknown>>;

export async function converse(server: ServerSettings, model: string, talk: Talk): Promise<void> {
  const messages = talk.messages.map((message) => ({ ...message })) as Messages;
  for (let step = 0; step < MOST_STEPS; step++) {
    const answer = await askFitting(server, model, messages, talk);
    if (talk.stopped.aborted) return;
    const calls = answer.toolCalls;
    checkEnding(answer);
    if (calls.length === 0) return;
    const inputs = calls.map(inputOf);
    messages.push({
      role: "assistant",
      content: answer.text || null,
      tool_calls: calls.map(({ id, name }, index) => ({
        ...{ id, type: "function" as const },
        // Servers refuse what is no JSON, even as something that was said.
        function: { name, arguments: JSON.stringify(inputs[index] ?? {}) },
      })),
    });
    for (const [index, { id, name }] of calls.entries()) {
      const content = await runTool(talk.tools, name, inputs[index]);
      if (talk.stopped.aborted) return;
      messages.push({ role: "tool", tool_call_id: id, content });
    }
    talk.goOn?.();
  }
  throw new ModelTrouble("endless", `The model has used its tools ${MOST_STEPS} times`);
}

function checkEnding({ ending, toolCalls }: Answer): void {
  if (ending === "content_filter")
    throw new ModelTrouble("blocked", "The server does not let the model answer this");
  // A tool whose input was cut off says so to the model.
  if (ending === "length" && toolCalls.length === 0)
    throw new ModelTrouble("cut_short", "The answer reached the longest that the server allows");
  if (ending === null) throw new ModelTrouble("broken", "The answer was cut off");
}

/** What tools answered is the first that can be told in short. */
async function askFitting(
  server: ServerSettings,
  model: string,
  messages: Messages,
  talk: Talk,
): Promise<Answer> {
  try {
    return await askPatiently(server, model, messages, talk);
  } catch (error) {
    const isTooLong = error instanceof ModelTrouble && error.kind === "too_long";
    if (!isTooLong || !shortenToolAnswers(messages)) throw error;
    return askPatiently(server, model, messages, talk);
  }
}

function shortenToolAnswers(messages: Messages): boolean {
  let isShorter = false;
  for (const [index, message] of messages.entries()) {
    if (message.role !== "tool" || message.content.length <= SHORTENED_LENGTH) continue;
    isShorter = true;
    const content = `${String(message.content).slice(0, SHORTENED_LENGTH)}\n… (cut off)`;
    messages[index] = { ...message, content };
  }
  return isShorter;
}

async function askPatiently(
  server: ServerSettings,
  model: string,
  messages: Messages,
  talk: Talk,
): Promise<Answer> {
  for (let attempt = 1; ; attempt++) {
    const answer = new Answer(talk.hear);
    try {
      await askOnce(server, model, messages, talk, answer);
      return answer;
    } catch (error) {
      if (talk.stopped.aborted) return answer;
      const wait = answer.length > 0 ? undefined : pauseBeforeRetry(error, attempt);
      if (wait === undefined) throw troubleFrom(error, server);
      talk.retrying?.();
      await pause(wait, undefined, { signal: talk.stopped }).catch(() => undefined);
      if (talk.stopped.aborted) return answer;
    }
  }
}

async function askOnce(
  server: ServerSettings,
  model: string,
  messages: Messages,
  { tools, thinkingLevel, stopped, used }: Talk,
  answer: Answer,
): Promise<void> {
  const client = clientOf(server, { bytes: MOST_ANSWER_BYTES, lineBytes: MOST_LINE_BYTES });
  const asked = client.chat.completions.create(
    {
      model,
      messages: [...messages],
      stream: true,
      stream_options: { include_usage: true },
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, parameters }) => ({
          type: "function" as const,
          function: { name, description, parameters: { ...parameters } },
        })),
      }),
      ...(thinkingLevel && { reasoning_effort: thinkingLevel as "low" }),
    },
    // The client goes on listening to each signal that it gets.
    { signal: AbortSignal.any([stopped]) },
  );
  try {
    for await (const chunk of chunksOf(asked)) answer.add(chunk);
  } finally {
    const { usage, length } = answer;
    // What was broken off was paid for all the same.
    if (usage || length > 0) used(usage ?? judgedUsage(messages, length));
  }
}

function judgedUsage(messages: Messages, answerLength: number) {
  const told = messages.reduce((sum, { content }) => sum + (content?.length ?? 0), 0);
  return {
    input: Math.ceil(told / CHARACTERS_PER_TOKEN),
    output: Math.ceil(answerLength / CHARACTERS_PER_TOKEN),
  };
}

function inputOf({ input }: ToolCall): Input | undefined {
  try {
    const read: unknown = JSON.parse(input.trim() || "{}");
    return typeof read === "object" && read !== null && !Array.isArray(read)
      ? (read as Input)
      : undefined;
  } catch {
    return undefined;
  }
}

/** A model mends what it is told of. */
async function runTool(
  tools: readonly Tool[],
  name: string,
  input: Input | undefined,
): Promise<string> {
  const tool = tools.find((one) => one.name === name);
  if (!tool)
    return `There is no tool named ${name.slice(0, 100)}. There are: ${tools.map((one) => one.name).join(", ")}.`;
  if (!input) return "The input was no JSON object, or was cut off. Nothing was done.";
  try {
    const answer = await tool.run(input);
    return answer.length > TOOL_ANSWER_LENGTH
      ? `${answer.slice(0, TOOL_ANSWER_LENGTH)}\n… (cut off)`
      : answer;
  } catch (error) {
    return `That did not work: ${error instanceof Error ? error.message : error}`;
  }
}
