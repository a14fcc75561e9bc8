// Many models take nothing but a person and an agent in turns, and what tools answered between
// the two. Others don't mind being told so.

import type {
  ChatCompletionContentPart,
  ChatCompletionMessageParam as Message,
} from "openai/resources/chat/completions";

export function inTurns(messages: readonly Message[]): Message[] {
  const turns: Message[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    const joined = last && together(last, message);
    if (joined) {
      turns[turns.length - 1] = joined;
      continue;
    }
    // After its tools it is the agent's turn, also where it had nothing to say.
    if (last?.role === "tool" && message.role === "user")
      turns.push({ role: "assistant", content: "Done." });
    turns.push(message);
  }
  return turns;
}

function together(one: Message, other: Message): Message | undefined {
  if (one.role === "user" && other.role === "user")
    return { ...one, content: joined(one.content, other.content) };
  // What it said before it used a tool belongs to that use.
  if (one.role !== "assistant" || other.role !== "assistant" || one.tool_calls) return undefined;
  const content = [one.content, other.content].filter(Boolean).join("\n\n");
  return { ...other, content: content || null };
}

type Words = string | ChatCompletionContentPart[];

function joined(one: Words, other: Words): Words {
  if (typeof one === "string" && typeof other === "string") return `${one}\n\n${other}`;
  return [one, other].flatMap((content) =>
    typeof content === "string" ? [{ type: "text" as const, text: content }] : content,
  );
}
