// Messages from before get the words that lists show of them, and what the search finds them
// by, as new ones have them. That happens while the application is in use, the latest first:
// a start doesn't wait for a million of them.

import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { readBody } from "./messages.ts";
import { plainTextOf } from "./plain-text.ts";
import { textsOf } from "./search-texts.ts";

/** The core answers in between. */
const WORK_MS = 20;
const PAUSE_MS = 30;
const UP_TO = "search_texts_up_to";

/** Gives the way to call it off; the next start goes on from there. */
export function renewOlderMessages(core: CoreBase): () => void {
  const { store } = core;
  let upTo = Number(core.state(UP_TO) ?? 0);
  let timer: NodeJS.Timeout | undefined;
  const renewSome = () => {
    const end = performance.now() + WORK_MS;
    try {
      core.change((changes) => {
        while (upTo > 0 && performance.now() < end) upTo = renewBefore(store, upTo, changes);
        core.setState(UP_TO, upTo > 0 ? String(upTo) : null);
      });
    } catch (error) {
      console.error("[Core] older messages could not be renewed:", error);
      store.noteFailure(error);
      return;
    }
    if (upTo > 0) timer = setTimeout(renewSome, PAUSE_MS).unref();
  };
  if (upTo > 0) timer = setTimeout(renewSome, PAUSE_MS).unref();
  return () => clearTimeout(timer);
}

/** Gives the number up to which messages remain. */
function renewBefore(store: Store, upTo: number, changes: Changes): number {
  const row = store.get<MessageRow>(
    "SELECT * FROM messages WHERE seq <= ? ORDER BY seq DESC LIMIT 1",
    upTo,
  );
  if (!row) return 0;
  const plainText = row.author_kind === "agent" ? plainTextOf(readBody(row), true) : row.plain_text;
  if (plainText !== row.plain_text) renewWords(store, row, plainText, changes);
  const { words, line, search_text } = textsOf(plainText, row.author_kind);
  if (row.words !== words || row.line !== line)
    store.run("UPDATE messages SET words = ?, line = ? WHERE seq = ?", words, line, row.seq);
  if (row.search_text !== search_text)
    store.run("UPDATE messages SET search_text = ? WHERE seq = ?", search_text, row.seq);
  return row.seq - 1;
}

function renewWords(
  store: Store,
  { seq, conversation_id: id, plain_text: former }: MessageRow,
  plainText: string,
  changes: Changes,
): void {
  store.run("UPDATE messages SET plain_text = ? WHERE seq = ?", plainText, seq);
  store.run(
    `UPDATE task_runs SET preview = substr(@plainText, 1, length(preview))
     WHERE 'session:' || session_id = @id AND preview <> ''
       AND preview = substr(@former, 1, length(preview))`,
    { plainText, id, former },
  );
  const workspaceId = store.value<string>(
    "SELECT workspace_id FROM conversations WHERE id = ? AND preview_seq = ?",
    id,
    seq,
  );
  if (workspaceId !== undefined) changes.inbox(workspaceId);
}
