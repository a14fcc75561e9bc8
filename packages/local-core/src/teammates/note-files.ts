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

export const readNote = (store: Store, file: NoteFile): string | undefined =>
  readForPerson(store, file) ?? readForAll(store, file);

export function readForPerson(
  store: Store,
  { agentId, readerId, path }: NoteFile,
): string | undefined {
  return store.value<string>(
    "SELECT content FROM person_notes WHERE agent_id = ? AND account_id = ? AND path = ?",
    agentId,
    readerId,
    path,
  );
}

export function readForAll(store: Store, { agentId, path }: SharedFile): string | undefined {
  return store.value<string>(
    "SELECT content FROM agent_files WHERE agent_id = ? AND path = ?",
    agentId,
    path,
  );
}

export function writeForAll(
  store: Store,
  { agentId, path }: SharedFile,
  content: string,
  writerId: string,
): void {
  store.run(
    "INSERT OR REPLACE INTO agent_files (agent_id, path, content, written_by) VALUES (?, ?, ?, ?)",
    agentId,
    path,
    content,
    writerId,
  );
}

export function writeForPerson(
  store: Store,
  { agentId, readerId, path }: NoteFile,
  content: string,
): void {
  store.run(
    `INSERT OR REPLACE INTO person_notes (agent_id, account_id, path, content)
     VALUES (?, ?, ?, ?)`,
    agentId,
    readerId,
    path,
    content,
  );
}

/** Whoever changes a file by hand changes the one that they were shown. */
export function rewriteNote(store: Store, file: NoteFile, content: string): void {
  const { agentId, readerId, path } = file;
  const changed = store.run(
    "UPDATE person_notes SET content = ? WHERE agent_id = ? AND account_id = ? AND path = ?",
    content,
    agentId,
    readerId,
    path,
  );
  if (changed === 0) writeForAll(store, file, content, readerId);
}

/** How many there were. */
export function deleteNote(store: Store, { agentId, readerId, path }: NoteFile): number {
  const own = store.run(
    "DELETE FROM person_notes WHERE agent_id = ? AND account_id = ? AND path = ?",
    agentId,
    readerId,
    path,
  );
  return own > 0 ? own : deleteForAll(store, { agentId, path });
}

export const deleteForAll = (store: Store, { agentId, path }: SharedFile): number =>
  store.run("DELETE FROM agent_files WHERE agent_id = ? AND path = ?", agentId, path);

interface GroupFile extends SharedFile {
  readonly groupId: string;
}

export const readForGroup = (store: Store, file: GroupFile): string | undefined =>
  store.value<string>(
    `SELECT content FROM group_notes
     WHERE agent_id = @agentId AND group_id = @groupId AND path = @path`,
    { ...file },
  );

/** One that is empty is forgotten. */
export function writeForGroup(store: Store, file: GroupFile, content: string): void {
  store.run(
    "DELETE FROM group_notes WHERE agent_id = @agentId AND group_id = @groupId AND path = @path",
    { ...file },
  );
  if (content.trim() !== "")
    store.run(
      `INSERT INTO group_notes (agent_id, group_id, path, content)
       VALUES (@agentId, @groupId, @path, @content)`,
      { ...file, content },
    );
}
