// One answer of a model: what it says, the tools that it uses on the way, and what it says
// of them. All of it ends somewhere.

import { setTimeout as pause } from "node:timers/promises";
import { cutText } from "@orvane/protocol/cut-text";
import type { ChatCompletionMessageParam } from "openai/resources/chat/completions";
import { Answer, chunksOf } from "./answer.ts";
import { clientOf } from "./client.ts";
import { inTurns } from "./in-turns.ts";
import { believed, bytesOf, mostUsageOf, type Told, usageOf } from "./judged-usage.ts";
import { pictureParts } from "./pictures.ts";
import { type Input, readInput } from "./read-input.ts";
import type { ServerSettings } from "./settings.ts";
import {
  type ContentPart,
  ModelTrouble,
  type Said,
  type Talk,
  type Tool,
  type ToolAnswer,
} from "./talk.ts";
import { pauseBeforeRetry, serverTrouble } from "./trouble.ts";

/** Who uses more tools for one question is lost. */
const MOST_STEPS = 40;
/** So many steps in a row may come to nothing. Each costs as much as any other. */
const MOST_IN_VAIN = 3;
/** Whoever waits for something asks the same again, though not for ever. */
const MOST_EQUAL = 5;
/** As much of an input that can't be read shows what to mend. */
const SHOWN_INPUT = 400;
/** Then it gets none at all. */
const MOST_REFUSED_TOOLS = 12;
const MOST_ANSWER_BYTES = 16 * 1024 * 1024;
const MOST_LINE_BYTES = 1024 * 1024;
/**
 * A tool's answer may have so many characters. The second figure is what is left of it once
 * the model's memory is full.
 */
const TOOL_ANSWER_LENGTH = 60_000;
const SHORTENED_LENGTH = 600;
const CUT_OFF = "\n… (cut off)";

type Messages = ChatCompletionMessageParam[];
/** What not every model takes. Whatever its server refuses is left out from then on. */
const extras = {
  tools: /\btools?\b|function.?call|schema for function/i,
  pictures: /\bimages?\b|image_url|vision|multi-?modal/i,
  thinking: /reasoning|\bthink/i,
  counting: /stream_options|include_usage/i,
} as const;

type Extra = keyof typeof extras;

/** What a server has refused with a model, so that not every question is refused first. */
export interface Refusals {
  readonly extras: Set<Extra>;
  /** How many tokens it can be told, as the server said when that was too much. */
  memory: number | null;
}

/**
 * An answer may wait for a person for hours. Its server is asked with what the person says of it by
 * then; fails where they no longer mean it.
 */
type CurrentServer = () => ServerSettings;

/** All that one question needs. */
interface Question {
  readonly currentServer: CurrentServer;
  readonly model: string;
  readonly messages: Messages;
  readonly talk: Talk;
  readonly refused: Refusals["extras"];
  readonly refusals: Refusals;
  /** Those that the server takes. */
  tools: readonly Tool[];
  /** It is to say in words what came of it, and gets no tools any more. */
  isLast: boolean;
}

/** `refusals`: what the server didn't take before. What it refuses now is added. */
export async function converse(
  currentServer: CurrentServer,
  model: string,
  talk: Talk,
  refusals: Refusals = { extras: new Set(), memory: null },
): Promise<void> {
  const refused = refusals.extras;
  const told = refused.has("tools") ? await talk.withoutTools?.() : undefined;
  const messages = (told ?? talk.messages).flatMap(toldMessages);
  const question: Question = {
    currentServer,
    model,
    messages,
    talk,
    refused,
    refusals,
    tools: talk.tools,
    isLast: false,
  };
  let inVain = 0;
  let before = "";
  let equal = { calls: "", count: 0 };
  for (let step = 1; ; step++) {
    question.isLast = step === MOST_STEPS || inVain >= MOST_IN_VAIN || equal.count >= MOST_EQUAL;
    if (question.isLast) messages.push(lastWords);
    const answer = await askFitting(question);
    if (talk.stopped.aborted) return;
    const calls = answer.toolCalls;
    checkEnding(answer);
    if (calls.length === 0 || (question.isLast && answer.text.trim() !== "")) return;
    if (question.isLast)
      throw new ModelTrouble("model_endless", `The model has used its tools ${step} times`);
    const inputs = calls.map(({ input }) => readInput(input));
    messages.push({
      role: "assistant",
      content: answer.text || null,
      tool_calls: calls.map(({ id, name, input }, index) => ({
        id,
        type: "function" as const,
        // Servers refuse what is no JSON, even as something that was said.
        function: { name, arguments: JSON.stringify(toldInput(inputs[index], input)) },
      })),
    });
    const pictures: ContentPart[] = [];
    const answers: string[] = [];
    for (const [index, { id, name }] of calls.entries()) {
      const isCutOff = answer.ending === "length" && index === calls.length - 1;
      const told = await runTool(talk.tools, name, inputs[index] ?? "", isCutOff);
      if (talk.stopped.aborted) return;
      messages.push({ role: "tool", tool_call_id: id, content: told.text });
      answers.push(told.text);
      pictures.push(...(told.pictures ?? []).flatMap(pictureParts));
    }
    // Answers of tools are words alone: what else there is to see comes behind them.
    if (pictures.length > 0) messages.push({ role: "user", content: [shownByTools, ...pictures] });
    const isReadable = calls.some(
      ({ name }, index) =>
        typeof inputs[index] === "object" && talk.tools.some((tool) => tool.name === name),
    );
    const made = JSON.stringify([calls.map(({ name }) => name), inputs]);
    equal = { calls: made, count: made === equal.calls ? equal.count + 1 : 1 };
    const done = JSON.stringify([made, answers]);
    if (!isReadable) inVain += 1;
    else inVain = done === before ? Math.max(inVain, 1) + 1 : 0;
    before = done;
    messages.push(...(talk.goOn?.() ?? []).flatMap(toldMessages));
  }
}

const lastWords: Messages[number] = {
  role: "user",
  content:
    "(Your tools come to nothing here, and can't be used any more for this answer. Say in words what you have, and what did not work.)",
};

/** Small models do again what they are told that they did. */
const toldInput = (input: Input | string | undefined, written: string): Input =>
  typeof input === "object" ? input : { unreadable: cutText(written, SHOWN_INPUT) };

const shownByTools: ContentPart = { type: "text", text: "(Pictures that your tools answered:)" };

/** What was used for earlier answers is told as if it had been used in this one. */
function toldMessages(said: Said, place: number): Messages {
  if (said.role !== "tools") return [{ ...said } as Messages[number]];
  const calls = said.uses.map(({ name, input }, index) => ({
    id: toldId(place, index),
    type: "function" as const,
    function: { name, arguments: JSON.stringify(input) },
  }));
  return [
    { role: "assistant", content: null, tool_calls: calls },
    ...said.uses.map(({ answer }, index) => ({
      role: "tool" as const,
      tool_call_id: toldId(place, index),
      content: answer,
    })),
  ];
}

/** Some servers take nothing but nine letters and digits. */
const toldId = (place: number, index: number) =>
  `t${`${place}`.padStart(5, "0")}${`${index}`.padStart(3, "0")}`;

function checkEnding({ ending, toolCalls }: Answer): void {
  if (ending === "content_filter")
    throw new ModelTrouble("content_blocked", "The server does not let the model answer this");
  // A tool whose input was cut off says so to the model.
  if (ending === "length" && toolCalls.length === 0)
    throw new ModelTrouble(
      "model_cut_short",
      "The answer reached the longest that the server allows",
    );
  if (ending === null) throw new ModelTrouble("model_failed", "The answer was cut off");
}

/** Leaves out what the server refuses, and tells in short what is too long for the model. */
async function askFitting(question: Question): Promise<Answer> {
  const { messages, refused, talk } = question;
  for (let tries = 1; ; tries++) {
    try {
      return await askPatiently(question);
    } catch (error) {
      if (!(error instanceof ModelTrouble)) throw error;
      if (error.kind === "request_too_large")
        question.refusals.memory ??= memoryIn(error.quoted ?? "");
      const isRefused = error.kind === "model_refused" || error.kind === "model_failed";
      const hasTools = !refused.has("tools") && tries < MOST_REFUSED_TOOLS;
      const tools = isRefused && hasTools && takenTools(question.tools, error);
      const extra = isRefused && refusedExtra(error, refused);
      if (tools) question.tools = tools;
      else if (extra) {
        refused.add(extra);
        const told = extra === "tools" && !hasActed(messages) && (await talk.withoutTools?.());
        if (told) messages.splice(0, messages.length, ...told.flatMap(toldMessages));
      } else if (error.kind !== "request_too_large" || !shortenToolAnswers(messages)) throw error;
    }
  }
}

/** "The maximum context length is 8192 tokens": other numbers tell how much there was. */
function memoryIn(words: string): number | null {
  const [, tokens] = /context (?:length|size|window)\D{0,40}(\d{4,8})(?!\d)/i.exec(words) ?? [];
  return tokens === undefined ? null : Number(tokens);
}

/** What came of a tool isn't told again by whoever tells the question anew. */
const hasActed = (messages: Messages) => messages.at(-1)?.role !== "user";

/**
 * Tools of connected accounts come as their makers wrote them, and some servers refuse one for
 * its schema, or all where there are too many. The first ones are our own.
 */
function takenTools(tools: readonly Tool[], { quoted }: ModelTrouble): readonly Tool[] | undefined {
  const words = quoted ?? "";
  const [, place] = /\btools[[.](?:0\]\.function_declarations\[)?(\d+)/.exec(words) ?? [];
  const refused = tools.find(({ name }, index) =>
    place === undefined ? words.includes(`'${name}'`) : index === Number(place),
  );
  if (refused) return tools.filter((tool) => tool !== refused);
  const [, most] = /\btools\b.*\b(?:maximum|at most|up to)\D{0,40}(\d+)/i.exec(words) ?? [];
  return Number(most) < tools.length ? tools.slice(0, Number(most)) : undefined;
}

function refusedExtra({ quoted }: ModelTrouble, refused: ReadonlySet<Extra>): Extra | undefined {
  const names = Object.keys(extras) as Extra[];
  return names.find((name) => !refused.has(name) && extras[name].test(quoted ?? ""));
}

/** The model has yet to make something of the latest: that one is spared as long as possible. */
function shortenToolAnswers(messages: Messages): boolean {
  const isLong = (message: Messages[number]) =>
    message.role === "tool" && message.content.length > SHORTENED_LENGTH;
  const latest = messages.findLastIndex(isLong);
  const isOnly = messages.findIndex(isLong) === latest;
  for (const [index, message] of messages.entries()) {
    if (message.role !== "tool" || !isLong(message) || (index === latest && !isOnly)) continue;
    const kept = SHORTENED_LENGTH - CUT_OFF.length;
    const content = cutText(String(message.content), kept) + CUT_OFF;
    messages[index] = { ...message, content };
  }
  return latest >= 0;
}

async function askPatiently(question: Question): Promise<Answer> {
  const { talk } = question;
  for (let attempt = 1; ; attempt++) {
    const answer = new Answer(talk.hear, talk.tools);
    const end = await talk.begin?.(mostUsageOf(toldIn(question)));
    try {
      if (await isOver(question, answer, attempt)) return answer;
    } finally {
      end?.();
    }
  }
}

/** Whether there is an answer, or nobody wants one any more. Else its server is asked again. */
async function isOver(question: Question, answer: Answer, attempt: number): Promise<boolean> {
  const { currentServer, talk } = question;
  if (talk.stopped.aborted) return true;
  const server = currentServer();
  try {
    await askOnce(question, server, answer);
    return true;
  } catch (error) {
    if (talk.stopped.aborted) return true;
    const wait = answer.bytes > 0 ? undefined : pauseBeforeRetry(error, attempt);
    if (wait === undefined) throw serverTrouble(error, server);
    talk.retrying?.();
    await pause(wait, undefined, { signal: talk.stopped }).catch(() => undefined);
    return talk.stopped.aborted;
  }
}

const getsTools = ({ refused, isLast }: Question) => !refused.has("tools") && !isLast;

async function askOnce(question: Question, server: ServerSettings, answer: Answer): Promise<void> {
  const { model, messages, talk, refused } = question;
  const { thinkingLevel, stopped, used } = talk;
  const hasTools = getsTools(question);
  const tools = hasTools ? question.tools : [];
  const seen = refused.has("pictures") ? messages.map(withoutPictures) : messages;
  const client = clientOf(server, { bytes: MOST_ANSWER_BYTES, lineBytes: MOST_LINE_BYTES });
  // The client goes on listening to each signal that it gets.
  const stop = new AbortController();
  const end = () => stop.abort();
  stopped.addEventListener("abort", end);
  const asked = client.chat.completions.create(
    {
      model,
      messages: inTurns(hasTools ? seen : seen.flatMap(inWords)),
      stream: true,
      ...(!refused.has("counting") && { stream_options: { include_usage: true } }),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, parameters }) => ({
          type: "function" as const,
          function: { name, description, parameters: { ...parameters } },
        })),
      }),
      ...(thinkingLevel &&
        !refused.has("thinking") && { reasoning_effort: thinkingLevel as "low" }),
    },
    { signal: stop.signal },
  );
  try {
    for await (const chunk of chunksOf(asked)) answer.add(chunk);
  } finally {
    stopped.removeEventListener("abort", end);
    answer.end();
    const { usage, bytes, hasBegun } = answer;
    const judged = usageOf(toldIn(question), bytes);
    // What was broken off was paid for all the same, also while the model was still reading. Some
    // count as they go on, and some tell nothing but zeros.
    const counted = { input: usage?.input || judged.input, output: usage?.output || judged.output };
    if (hasBegun || stopped.aborted) used(believed(counted, judged));
  }
}

/** Some models know of no tools. They are told in words. */
function inWords(message: Messages[number]): Messages {
  if (message.role === "tool")
    return [{ role: "user", content: `(What a tool answered:)\n\n${message.content}` }];
  if (message.role !== "assistant" || !message.tool_calls) return [message];
  const calls = message.tool_calls.flatMap((call) =>
    call.type === "function" ? [`${call.function.name} ${call.function.arguments}`] : [],
  );
  return [
    ...(message.content ? [{ role: "assistant", content: message.content } as const] : []),
    { role: "user", content: `(You used your tools:)\n\n${calls.join("\n")}` },
  ];
}

function withoutPictures(message: Messages[number]): Messages[number] {
  if (message.role !== "user" || typeof message.content === "string") return message;
  const content = message.content.map((part) =>
    part.type === "text"
      ? part
      : { type: "text" as const, text: "(A picture that you can't see.)" },
  );
  return { ...message, content };
}

/** All that the server is sent. */
function toldIn(question: Question): Told {
  const { messages, refused } = question;
  const calls = messages.flatMap((one) => ("tool_calls" in one ? [one.tool_calls] : []));
  const uses = [...(getsTools(question) ? question.tools : []), ...calls];
  return {
    bytes: bytesOf(...messages.flatMap(textsIn), ...uses.map((one) => JSON.stringify(one))),
    pictures: refused.has("pictures") ? 0 : messages.reduce((sum, one) => sum + picturesIn(one), 0),
  };
}

const textsIn = ({ content }: Messages[number]): readonly string[] =>
  typeof content === "string"
    ? [content]
    : [...(content ?? [])].flatMap((part) => ("text" in part ? [part.text] : []));

const picturesIn = ({ content }: Messages[number]): number =>
  typeof content === "string"
    ? 0
    : [...(content ?? [])].filter(({ type }) => type === "image_url").length;

/** A model mends what it is told of. */
async function runTool(
  tools: readonly Tool[],
  name: string,
  input: Input | string,
  isCutOff: boolean,
): Promise<ToolAnswer> {
  const tool = tools.find((one) => one.name === name);
  if (!tool)
    return {
      text: `There is no tool named ${name.slice(0, 100)}. There are: ${tools.map((one) => one.name).join(", ")}.`,
    };
  if (typeof input === "string") {
    tool.notRun?.();
    return {
      text: isCutOff
        ? "Your answer was cut off at its longest, and nothing was done. Write less at once: a long document in shorter parts, each as a file of its own."
        : `The input was no JSON object: ${input}. Nothing was done.`,
    };
  }
  try {
    const answer = await tool.run(input);
    const { text, ...others } = typeof answer === "string" ? { text: answer } : answer;
    const isTooLong = text.length > TOOL_ANSWER_LENGTH;
    return { ...others, text: isTooLong ? cutText(text, TOOL_ANSWER_LENGTH) + CUT_OFF : text };
  } catch (error) {
    return { text: `That did not work: ${error instanceof Error ? error.message : error}` };
  }
}
