// What a model keeps for later conversations. What it hears in a group stays there, and what a
// person tells it is for that person, unless it concerns the work of all. Its instructions are not
// its own to write: what it reads could have it change them.

import type { CoreBase } from "../../core-base.ts";
import { askerOf } from "../asker.ts";
import { newLines, noteLearnings, PEOPLE_FILE } from "../learnings.ts";
import { deleteNote, readForPerson, writeForPerson } from "../note-files.ts";
import { requireMayChange, sharedNote } from "../shared-notes.ts";
import { type Note, notesOf } from "./memory.ts";
import type { Task } from "./mind.ts";
import { type Beyond, done, type OwnTool, record, type Told, text } from "./tool-schema.ts";

/**
 * As many characters as `notesTold` in memory.ts has room for in all: one full file can push those
 * after it down to their names.
 */
const LONGEST_FILE = 20_000;

export function memoryTools(core: CoreBase, task: Task, beyond: Beyond): OwnTool[] {
  const isGroup = task.place.conversation.kind === "group";
  const where = isGroup
    ? "You are told it whenever you answer in this group, and nowhere else. Where others are, the person is asked first."
    : "You are told it whenever this person asks you, and nobody else is. USER.md is for what you know of them.";
  // Offered outside groups only. In a group, `remember` always goes through `share`, which does
  // not look at it.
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
        // `recall` puts names through the same function, so a file is found again under the name
        // it was written with.
        const note = { path: memoryPath(String(input.path)), content };
        return isGroup
          ? share(core, task, note, beyond)
          : keep(core, task, note, input.everybody === true, beyond);
      },
    },
    {
      name: "recall",
      description: "Reads a file of your memory that you were only told the name of.",
      parameters: record({ path: text() }, "path"),
      run: async ({ path }) => {
        const wanted = memoryPath(String(path));
        // Several notes may have the same path, and the first in the order of `notesOf` is taken.
        // Those added by people who may not change the agent come last there.
        const note = notesOf(core.store, task).find((one) => one.path === wanted);
        return note?.content ?? "You have no such file.";
      },
    },
  ];
}

/** No way leads out of the memory. */
function memoryPath(wanted: string): string {
  if (wanted === PEOPLE_FILE) return wanted;
  // "/memory/people.md" and "people.md" mean the same file. Slashes further in become hyphens, so
  // "a/../b.md" ends as "memory/a-..-b.md" and not in another folder.
  const name = wanted.replace(/^\/?memory\//, "").replace(/[/\\\p{Cc}]/gu, "-");
  if (name === "") throw new Error("The file needs a name");
  return `memory/${name.slice(0, 100)}`;
}

/** The person reads what is new in it, and not only where it stands. */
const kept = ({ path, content }: Note, before: string): Told =>
  content.trim() === ""
    ? done("Forgotten.", path)
    : done("Kept.", newLines(before, content).join("\n").trim() || path);

/** In a group, all who are there are told it. */
async function share(core: CoreBase, task: Task, note: Note, beyond: Beyond): Promise<Told> {
  const { store } = core;
  const { agent, place } = task;
  // `keep` also comes here from outside groups. Then there is no group id, and the note is for
  // everybody.
  const groupId = place.conversation.group_id ?? undefined;
  const teaching = { agent, ownerId: askerOf(store, task) ?? "" };
  const shared = { ...note, ...(groupId !== undefined && { groupId }) };
  // Has to come before the old text is read and anything is passed on: whoever may not change the
  // note is stopped here.
  requireMayChange(store, teaching, shared);
  const replaces = sharedNote(store, teaching, shared);
  const told = kept(note, replaces);
  // Unchanged text goes no further, so that nobody is asked about nothing.
  return note.content === replaces ? told : beyond({ kind: "note", ...shared, replaces }, told);
}

async function keep(
  core: CoreBase,
  task: Task,
  note: Note,
  isForAll: boolean,
  beyond: Beyond,
): Promise<Told> {
  const { store } = core;
  const { agent } = task;
  const { path, content } = note;
  const ownerId = askerOf(store, task) ?? "";
  const file = { agentId: agent.id, readerId: ownerId, path };
  const own = readForPerson(store, file);
  const shared = sharedNote(store, { agent, ownerId }, note);
  const isForgotten = content.trim() === "";
  // Forgetting reaches the shared note only where the person has none of their own at this path;
  // otherwise their own goes and the shared one stays. Writing is shared only when asked for, and
  // never for what is known of people.
  const concernsAll = isForgotten ? own === undefined : isForAll && path !== PEOPLE_FILE;
  if (concernsAll) return share(core, task, note, beyond);
  // Where the person has no note of their own yet, the shared one is what the agent knew, so only
  // what differs from it counts as new.
  const before = own ?? shared;
  core.change((changes) => {
    if (isForgotten) deleteNote(store, file);
    else writeForPerson(store, file, content);
    // Adding to "a" to get "a b" keeps the old text whole. Changing or dropping a part of it does
    // not, and that marks the change as deleting for good. An empty `before` is contained in any
    // text.
    if (!content.includes(before)) changes.deletesForGood = true;
    noteLearnings(store, agent.id, ownerId, { before, after: content, isForTeacher: true });
    changes.agentFile(agent.id, path);
  });
  return kept(note, before);
}
