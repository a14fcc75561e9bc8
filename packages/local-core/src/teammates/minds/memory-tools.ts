// What a model keeps for later conversations. What it hears in a group stays there, and what a
// person tells it is for that person, unless it concerns the work of all. Its instructions are not its own to write: what it
// reads could have it change them.

import type { Tool } from "@orvane/model-servers";
import type { CoreBase } from "../../core-base.ts";
import type { Store } from "../../store/store.ts";
import { roleIn } from "../../workspace/access.ts";
import { mayEdit } from "../../workspace/agents.ts";
import { askerOf } from "../asker.ts";
import { noteLearnings, PEOPLE_FILE } from "../learnings.ts";
import {
  deleteNote,
  readForAll,
  readForPerson,
  writeForAll,
  writeForPerson,
} from "../note-files.ts";
import { type Note, notesOf } from "./memory.ts";
import type { Task } from "./mind.ts";
import { record, text } from "./tool-schema.ts";

const LONGEST_FILE = 20_000;

export function memoryTools(core: CoreBase, task: Task): Tool[] {
  const isGroup = task.place.conversation.kind === "group";
  const where = isGroup
    ? "You are told it whenever you answer in this group, and nowhere else."
    : "You are told it whenever this person asks you, and nobody else is. USER.md is for what you know of them.";
  const everybody = {
    type: "boolean",
    description:
      "True for what concerns the work of all and nobody in person: everybody in the workspace can read it.",
  };
  return [
    {
      name: "remember",
      description: `Writes a file of your memory, in place of what it held. ${where} Keep it short. Empty content deletes it.`,
      parameters: record(
        { path: text('As in "people.md"'), content: text(), ...(!isGroup && { everybody }) },
        "path",
        "content",
      ),
      run: async (input) => {
        const content = String(input.content);
        if (content.length > LONGEST_FILE)
          throw new Error(`That is too long: a file holds ${LONGEST_FILE} letters`);
        const path = memoryPath(String(input.path));
        const isForAll = input.everybody === true && path !== PEOPLE_FILE;
        if (isGroup) keepForGroup(core, task, path, content);
        else keep(core, task, { path, content }, isForAll);
        return content.trim() === "" ? "Forgotten." : "Kept.";
      },
    },
    {
      name: "recall",
      description: "Reads a file of your memory that you were only told the name of.",
      parameters: record({ path: text() }, "path"),
      run: async ({ path }) => {
        const wanted = memoryPath(String(path));
        const note = notesOf(core.store, task).find((one) => one.path === wanted);
        return note?.content ?? "You have no such file.";
      },
    },
  ];
}

/** No way leads out of the memory. */
function memoryPath(wanted: string): string {
  if (wanted === PEOPLE_FILE) return wanted;
  const name = wanted.replace(/^\/?memory\//, "").replace(/[/\\\p{Cc}]/gu, "-");
  if (name === "") throw new Error("The file needs a name");
  return `memory/${name.slice(0, 100)}`;
}

function keepForGroup(
  { store }: CoreBase,
  { agent, place }: Task,
  path: string,
  content: string,
): void {
  const of = [agent.id, place.conversation.group_id, path];
  if (content.trim() === "")
    store.run("DELETE FROM group_notes WHERE agent_id = ? AND group_id = ? AND path = ?", ...of);
  else
    store.run(
      "INSERT OR REPLACE INTO group_notes (agent_id, group_id, path, content) VALUES (?, ?, ?, ?)",
      ...of,
      content,
    );
}

function keep(core: CoreBase, task: Task, { path, content }: Note, isForAll: boolean): void {
  const { store } = core;
  const { agent } = task;
  const teacherId = askerOf(store, task);
  const file = { agentId: agent.id, readerId: teacherId ?? "", path };
  core.change((changes) => {
    const [own, toldToAll] = [readForPerson(store, file), readForAll(store, file)];
    const before = own ?? toldToAll;
    const isForgotten = content.trim() === "";
    const isForTeacher = !isForAll && teacherId !== undefined;
    const concernsAll = isForgotten ? own === undefined : !isForTeacher;
    if (concernsAll && toldToAll?.trim() && !mayChangeForAll(store, task, file.readerId))
      throw new Error(
        "Everybody is told this note, and this person may not change it. Others can, who lead the workspace or made you.",
      );
    if (isForgotten) deleteNote(store, file);
    else if (isForTeacher) writeForPerson(store, file, content);
    else writeForAll(store, file, content);
    if (before !== undefined && !content.includes(before)) changes.deletesForGood = true;
    const lesson = { before: before ?? "", after: content, isForTeacher };
    noteLearnings(store, agent.id, teacherId, lesson);
    changes.agentFile(agent.id, path);
  });
}

const mayChangeForAll = (store: Store, { agent }: Task, personId: string): boolean =>
  mayEdit(agent, personId, roleIn(store, agent.workspace_id, personId));
