// One answer of a server, as it comes in. Nothing of it is believed: words have an end,
// numbers are numbers, and pieces of tool calls may come in any order.

import { parseLimited } from "@orvane/protocol/limited-json";
import OpenAI from "openai";
import type { APIPromise } from "openai/api-promise";
import type { ChatCompletionChunk } from "openai/resources/chat/completions";
import type { Stream } from "openai/streaming";
import { countOf, type Fields, fieldsOf, listOf } from "./fields.ts";
import { bytesOf } from "./judged-usage.ts";
import { callsIn, mayBeCall } from "./spoken-calls.ts";
import { ModelTrouble, type SpokenPart, type Usage } from "./talk.ts";
import { ThinkingAloud } from "./thinking-aloud.ts";

/** More than any model says at once, and still fit to be shown. */
const MOST_CHARACTERS = 400_000;
const MOST_TOOL_CALLS = 32;

export interface ToolCall {
  id: string;
  name: string;
  input: string;
}

const textOf = (value: unknown): string =>
  typeof value === "string"
    ? value
    : listOf(value)
        .map((part) => fieldsOf(part).text)
        .filter((text) => typeof text === "string")
        .join("");

export class Answer {
  text = "";
  ending: string | null = null;
  /** The server has taken the question, and thinks. */
  hasBegun = false;
  /** The usage as the server counts it, at the end. */
  usage: Usage | undefined;
  #characters = 0;
  #bytes = 0;
  readonly #calls: ToolCall[] = [];
  /** Where the calls stand, by the numbers that the server gives them. */
  readonly #places = new Map<unknown, number>();

  readonly #aloud = new ThinkingAloud();
  readonly #hear: (part: SpokenPart) => void;

  /** What was said and not told yet, since it may be the call of a tool. */
  #held = "";
  #mayBeCall = true;
  readonly #tools: ReadonlySet<string>;

  constructor(hear: (part: SpokenPart) => void, tools: readonly { readonly name: string }[]) {
    this.#hear = hear;
    this.#tools = new Set(tools.map(({ name }) => name));
    this.#mayBeCall = this.#tools.size > 0;
  }

  get toolCalls(): readonly ToolCall[] {
    return this.#calls.filter(({ name }) => name !== "");
  }

  /** All that it said, for servers that don't count. */
  get bytes(): number {
    return this.#bytes;
  }

  add(chunk: unknown): void {
    this.hasBegun = true;
    const { choices, usage } = fieldsOf(chunk);
    if (usage) {
      const { prompt_tokens: input, completion_tokens: output } = fieldsOf(usage);
      this.usage = { input: countOf(input), output: countOf(output) };
    }
    const choice = fieldsOf(listOf(choices)[0]);
    // Servers that don't stream send a whole message.
    const delta = fieldsOf(choice.delta ?? choice.message);
    // Thoughts have two names.
    this.#say({ kind: "thought", text: textOf(delta.reasoning_content ?? delta.reasoning) });
    for (const part of this.#aloud.add(textOf(delta.content))) this.#say(part);
    for (const piece of listOf(delta.tool_calls)) this.#addPiece(fieldsOf(piece));
    if (typeof choice.finish_reason === "string") this.ending = choice.finish_reason;
    if (this.#characters > MOST_CHARACTERS)
      throw new ModelTrouble("model_endless", "The answer did not come to an end");
  }

  /** Called once nothing more comes. */
  end(): void {
    for (const part of this.#aloud.end()) this.#say(part);
    const calls = this.#calls.length === 0 ? callsIn(this.#held, this.#tools) : undefined;
    if (calls) this.#held = "";
    else this.#tellHeld();
    for (const call of calls?.slice(0, MOST_TOOL_CALLS) ?? [])
      this.#calls.push({ id: `call_${this.#calls.length}`, ...call });
  }

  #say(part: SpokenPart): void {
    const { kind, text } = part;
    if (text === "") return;
    if (kind !== "taken_back") this.#count(text);
    if (kind === "text" && this.#mayBeCall) {
      this.#held += text;
      if (!mayBeCall(this.#held)) this.#tellHeld();
      return;
    }
    if (kind === "taken_back") this.#tellHeld();
    this.#tell(part);
  }

  #tellHeld(): void {
    const text = this.#held;
    this.#held = "";
    this.#mayBeCall = false;
    if (text !== "") this.#tell({ kind: "text", text });
  }

  #tell(part: SpokenPart): void {
    const { kind, text } = part;
    if (kind === "taken_back") this.text = this.text.slice(0, -text.length);
    if (kind === "text") this.text += text;
    this.#hear(part);
  }

  #addPiece(piece: Fields): void {
    const { name, arguments: input } = fieldsOf(piece.function);
    const id = textOf(piece.id);
    const known = this.#calls[this.#places.get(piece.index) ?? -1];
    // Some servers give all calls one number, or none.
    const isNew = !known || (id !== "" && known.id !== id && Boolean(name));
    if (isNew && this.#calls.length >= MOST_TOOL_CALLS) return;
    const call = isNew ? { id: id || `call_${this.#calls.length}`, name: "", input: "" } : known;
    if (isNew) {
      this.#places.set(piece.index, this.#calls.length);
      this.#calls.push(call);
    }
    call.name ||= textOf(name);
    const text = typeof input === "object" ? JSON.stringify(input ?? {}) : textOf(input);
    this.#count(text);
    call.input += text;
  }

  #count(text: string): void {
    this.#characters += text.length;
    this.#bytes += bytesOf(text);
  }
}

/** Whatever kind of answer it is. */
export async function* chunksOf(
  asked: APIPromise<Stream<ChatCompletionChunk>>,
): AsyncGenerator<unknown> {
  const { data, response } = await asked.withResponse();
  const type = response.headers.get("content-type") ?? "";
  if (/\bjson\b/.test(type)) {
    const whole = parseLimited(await response.text());
    const { error } = fieldsOf(whole);
    // Some report a failure as if all had gone well.
    if (error) throw new OpenAI.APIError(undefined, Object(error), undefined, response.headers);
    yield whole;
  } else if (/\bhtml\b/.test(type))
    throw new ModelTrouble(
      "model_failed",
      "The address answers with a web page, and not as a model server",
    );
  else yield* data;
}
