// The files of an agent, as one person finds them: what it noted for them alone stands before
// what is everybody's. What it noted for a group is told there, and nowhere else.

import type { Store } from "../store/store.ts";

interface SharedFile {
  readonly agentId: string;
  readonly path: string;
}

interface NoteFile extends SharedFile {
  readonly readerId: string;
}

interface GroupFile extends SharedFile {
  readonly groupId: string;
}

const forAll = "agent_files WHERE agent_id = @agentId AND path = @path";
const forPerson =
  "person_notes WHERE agent_id = @agentId AND account_id = @readerId AND path = @path";
const forGroup = "group_notes WHERE agent_id = @agentId AND group_id = @groupId AND path = @path";

export const readForAll = (store: Store, file: SharedFile) =>
  store.value<string>(`SELECT content FROM ${forAll}`, { ...file });

export const readForPerson = (store: Store, file: NoteFile) =>
  store.value<string>(`SELECT content FROM ${forPerson}`, { ...file });

export const readForGroup = (store: Store, file: GroupFile) =>
  store.value<string>(`SELECT content FROM ${forGroup}`, { ...file });

export const readNote = (store: Store, file: NoteFile): string | undefined =>
  readForPerson(store, file) ?? readForAll(store, file);

export function writeForAll(
  store: Store,
  file: SharedFile,
  content: string,
  writerId: string,
): void {
  const { agentId: agent_id, path } = file;
  store.insert("agent_files", { agent_id, path, content, written_by: writerId }, "REPLACE");
}

export function writeForPerson(store: Store, file: NoteFile, content: string): void {
  const { agentId: agent_id, readerId: account_id, path } = file;
  store.insert("person_notes", { agent_id, account_id, path, content }, "REPLACE");
}

/** One that is empty is forgotten. */
export function writeForGroup(store: Store, file: GroupFile, content: string): void {
  store.run(`DELETE FROM ${forGroup}`, { ...file });
  const { agentId: agent_id, groupId: group_id, path } = file;
  if (content.trim() !== "") store.insert("group_notes", { agent_id, group_id, path, content });
}

/** Whoever changes a file by hand changes the one that they were shown. */
export function rewriteNote(store: Store, file: NoteFile, content: string): void {
  if (readForPerson(store, file) !== undefined) writeForPerson(store, file, content);
  else writeForAll(store, file, content, file.readerId);
}

export const deleteForAll = (store: Store, file: SharedFile): number =>
  store.run(`DELETE FROM ${forAll}`, { ...file });

/** How many there were. */
export const deleteNote = (store: Store, file: NoteFile): number =>
  store.run(`DELETE FROM ${forPerson}`, { ...file }) || deleteForAll(store, file);
