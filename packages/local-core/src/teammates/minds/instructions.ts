// Who a teammate is, where it answers, and the rules that hold there.

import { accountById } from "../../account/accounts.ts";
import type { CoreBase } from "../../core-base.ts";
import { groupById } from "../../workspace/groups.ts";
import { placeGuide } from "../place-guide.ts";
import { isNote, type Note, told } from "./memory.ts";
import type { Task } from "./mind.ts";

/** `manner`: how it is to answer, which depends on what it can do. */
export function instructionsFor({ store, config }: CoreBase, task: Task, manner: string): string {
  const { agent, place } = task;
  const { conversation } = place;
  // Files of nothing but blanks would leave a heading without text. Notes are read here too but
  // dropped below, as `notesTold` in memory.ts tells them as facts, apart from the instructions.
  // The order by path keeps the text the same from one answer to the next.
  const files = store.all<Note>(
    "SELECT path, content FROM agent_files WHERE agent_id = ? AND trim(content) <> '' ORDER BY path",
    agent.id,
  );
  const workspace = store.value<string>(
    "SELECT name FROM workspaces WHERE id = ?",
    conversation.workspace_id,
  );
  const person = accountById(store, conversation.owner_id ?? "");
  // Decides which sentence about the listeners is told: the group if one is found, otherwise the
  // person, if there is one.
  const group =
    conversation.group_id === null ? undefined : groupById(store, conversation.group_id);
  // Parts that do not apply are empty or undefined and fall out before joining, so no gaps of
  // blank lines remain.
  return [
    `You are ${agent.callsign}, a teammate in the workspace "${workspace}" of Orvane, where people and agents work together in conversations. ${manner}`,
    [agent.tagline, agent.description].filter(Boolean).join("\n\n"),
    ...files.filter((file) => !isNote(file)).map(told),
    group
      ? `You answer in the group "${group.name}", where several people and agents read along.`
      : person && `You talk with ${person.name}.`,
    agent.script === "guide" ? placeGuide(config.isShared === true) : "",
    group?.standing_instructions
      ? `# Ground rules of this group\n\n${group.standing_instructions.trim()}`
      : "",
  ]
    .filter(Boolean)
    .join("\n\n");
}
