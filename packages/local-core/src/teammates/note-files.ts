// The files of an agent, as one person finds them: what it noted for them alone stands before
// what is everybody's.

import type { Store } from "../store/store.ts";

interface NoteFile {
  readonly agentId: string;
  readonly readerId: string;
  readonly path: string;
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

export function readForAll(store: Store, { agentId, path }: NoteFile): string | undefined {
  return store.value<string>(
    "SELECT content FROM agent_files WHERE agent_id = ? AND path = ?",
    agentId,
    path,
  );
}

export function writeForAll(store: Store, { agentId, path }: NoteFile, content: string): void {
  store.run(
    "INSERT OR REPLACE INTO agent_files (agent_id, path, content) VALUES (?, ?, ?)",
    agentId,
    path,
    content,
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
  if (changed === 0) writeForAll(store, file, content);
}

/** How many there were. */
export function deleteNote(store: Store, { agentId, readerId, path }: NoteFile): number {
  const own = store.run(
    "DELETE FROM person_notes WHERE agent_id = ? AND account_id = ? AND path = ?",
    agentId,
    readerId,
    path,
  );
  if (own > 0) return own;
  return store.run("DELETE FROM agent_files WHERE agent_id = ? AND path = ?", agentId, path);
}
