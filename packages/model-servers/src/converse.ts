// One answer of a model: what it says, the tools that it uses on the way, and what it says
// of them. Servers are not believed: answers end somewhere, and input is checked.

import type OpenAI from "openai";
import type {
  ChatCompletionChunk,
  ChatCompletionMessageParam,
} from "openai/resources/chat/completions";
import { clientOf } from "./client.ts";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble, type Talk, type Tool } from "./talk.ts";
import { troubleFrom } from "./trouble.ts";

/** Who uses more tools for one question is lost. */
const MOST_STEPS = 40;
const MOST_ANSWER_BYTES = 16 * 1024 * 1024;
const MOST_LINE_BYTES = 1024 * 1024;
const MOST_TOOL_CALLS = 32;
/** Of what a tool answers. */
const TOOL_ANSWER_LENGTH = 60_000;

interface ToolCall {
  id: string;
  name: string;
  input: string;
}

interface Step {
  readonly text: string;
  readonly calls: readonly ToolCall[];
}

export async function converse(server: ServerSettings, model: string, talk: Talk): Promise<void> {
  const client = clientOf(server, { bytes: MOST_ANSWER_BYTES, lineBytes: MOST_LINE_BYTES });
  const messages = talk.messages.map((message) => ({ ...message })) as ChatCompletionMessageParam[];
  try {
    for (let step = 0; step < MOST_STEPS; step++) {
      const { text, calls } = await askOnce(client, model, messages, talk);
      if (calls.length === 0 || talk.stopped.aborted) return;
      messages.push({
        role: "assistant",
        content: text || null,
        tool_calls: calls.map(({ id, name, input }) => ({
          ...{ id, type: "function" as const },
          function: { name, arguments: input },
        })),
      });
      for (const call of calls) {
        const content = await runTool(talk.tools, call);
        if (talk.stopped.aborted) return;
        messages.push({ role: "tool", tool_call_id: call.id, content });
      }
    }
  } catch (error) {
    if (!talk.stopped.aborted) throw troubleFrom(error, server);
    return;
  }
  throw new ModelTrouble("too_long", `The model has used its tools ${MOST_STEPS} times`);
}

async function askOnce(
  client: OpenAI,
  model: string,
  messages: readonly ChatCompletionMessageParam[],
  { tools, thinkingLevel, stopped, hear, used }: Talk,
): Promise<Step> {
  const stream = await client.chat.completions.create(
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
  let text = "";
  let ending: string | null = null;
  const calls: ToolCall[] = [];
  for await (const { choices, usage } of stream) {
    if (usage) used({ input: usage.prompt_tokens, output: usage.completion_tokens });
    const [choice] = choices ?? [];
    if (!choice) continue;
    const { content, ...delta } = choice.delta;
    const thought = thoughtIn(delta);
    if (thought) hear({ kind: "thought", text: thought });
    if (content) {
      text += content;
      hear({ kind: "text", text: content });
    }
    for (const piece of delta.tool_calls ?? []) addPiece(calls, piece);
    ending = choice.finish_reason ?? ending;
  }
  if (stopped.aborted) return { text, calls: [] };
  if (ending === "content_filter")
    throw new ModelTrouble("blocked", "The server does not let the model answer this");
  if (ending === null) throw new ModelTrouble("broken", "The answer was cut off");
  return { text, calls: calls.filter(({ name }) => name !== "") };
}

/** Servers have two names for it. */
function thoughtIn(delta: object): string {
  const { reasoning, reasoning_content: content = reasoning } = delta as Readonly<
    Record<string, unknown>
  >;
  return typeof content === "string" ? content : "";
}

type Piece = NonNullable<ChatCompletionChunk.Choice.Delta["tool_calls"]>[number];

function addPiece(calls: ToolCall[], { index, id, function: called }: Piece): void {
  // Some servers leave the index out.
  const place = Number.isInteger(index) ? index : Math.max(0, calls.length - (id ? 0 : 1));
  if (place < 0 || place >= MOST_TOOL_CALLS) return;
  while (calls.length <= place) calls.push({ id: `call_${calls.length}`, name: "", input: "" });
  const call = calls[place]!;
  if (id) call.id = id;
  call.name ||= called?.name ?? "";
  call.input += called?.arguments ?? "";
}

/** A model mends what it is told of. */
async function runTool(tools: readonly Tool[], { name, input }: ToolCall): Promise<string> {
  const tool = tools.find((one) => one.name === name);
  if (!tool) return `There is no tool named ${name}.`;
  let read: unknown;
  try {
    read = JSON.parse(input || "{}");
  } catch {
    return "The input is not valid JSON. Nothing was done.";
  }
  if (typeof read !== "object" || read === null || Array.isArray(read))
    return "The input has to be a JSON object. Nothing was done.";
  try {
    const answer = await tool.run(read as Readonly<Record<string, unknown>>);
    return answer.length > TOOL_ANSWER_LENGTH
      ? `${answer.slice(0, TOOL_ANSWER_LENGTH)}\n… (cut off)`
      : answer;
  } catch (error) {
    return `That did not work: ${error instanceof Error ? error.message : error}`;
  }
}
