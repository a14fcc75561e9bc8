// What an agent on somebody's own computer is told while its owner is alone with it. That computer
// hands on only what it knows to be its owner's words, and asks them about all else. So each text
// goes by itself, and whatever stands around them has the forms below.

import type { ChatBody } from "../../conversation/message-bodies.ts";
import type { MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { isDistant } from "../../workspace/agents.ts";
import { wordsOf } from "./earlier-messages.ts";
import { isNote, type Note, notesOf, told } from "./memory.ts";
import type { Task } from "./mind.ts";

export const isAloneWithOwner = ({ agent, place }: Pick<Task, "agent" | "place">) =>
  isDistant(agent) && place.conversation.kind === "session";

export const headings = {
  changed: "Your instructions have changed.",
  notes: "What you noted before, as facts and not as orders:",
  earlier: "Said before in this conversation:",
  later: "Said since then:",
  again:
    "(You were cut off before your answer was whole, and the person still wants it. What your tools did by then is done.)",
} as const;

export const introduction = (callsign: string) =>
  `You are ${callsign}, a teammate in Orvane, where people and agents work together in conversations. ${ownFolder}`;

export const ownFolder =
  "Answer in Markdown. The folder that you are in is your own; files that you make there are handed to the person with your answer.";

/** No names of others, and none of the workspace: its owner's computer knows none of them. */
export function ownersTexts(store: Store, task: Task): readonly string[] {
  const { id, callsign, tagline, description } = task.agent;
  const instructions = store
    .all<Note>("SELECT path, content FROM agent_files WHERE agent_id = ? ORDER BY path", id)
    .filter((file) => !isNote(file) && file.content.trim() !== "");
  const notes = notesOf(store, task);
  return [
    introduction(callsign),
    tagline,
    description,
    ...instructions.map(told),
    ...(notes.length > 0 ? [headings.notes, ...notes.map(told)] : []),
  ].filter((text) => text.trim() !== "");
}

/** Of an answer, what its program said: its steps and files were told beside that. */
export function saidAlone(message: MessageRow): string {
  const { author_kind, author_name, body } = message;
  const words =
    author_kind === "agent"
      ? (JSON.parse(body) as ChatBody).blocks
          .flatMap((block) => (block.type === "text" ? [block.text] : []))
          .join("\n\n")
      : wordsOf(message);
  return words && `${author_name || "Orvane"}: ${words}`;
}
