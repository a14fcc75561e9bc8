// What the index holds of a message. Messages that are older than its present form get theirs
// while the application is in use: a start doesn't wait for a million of them.

import { foldForSearch } from "@orvane/protocol/search-text";
import type { Store } from "../store/store.ts";
import { readableText } from "./readable-text.ts";

/** The index holds runs of three characters. With two blanks behind it, each letter begins one. */
export function searchTextOf(plainText: string): string {
  const { text, addresses } = readableText(plainText);
  return `${foldForSearch([text, ...addresses].join("\n"))}  `;
}

/** The core answers in between. */
const WORK_MS = 20;
const PAUSE_MS = 30;
const AT_ONCE = 20;
const UP_TO = "search_texts_up_to";

/** Gives the way to call it off; the next start goes on from there. */
export function fillSearchTexts(store: Store): () => void {
  let upTo = Number(store.value("SELECT value FROM state WHERE key = ?", UP_TO) ?? 0);
  let timer: NodeJS.Timeout | undefined;
  const fillSome = () => {
    const end = performance.now() + WORK_MS;
    try {
      store.transaction(() => {
        while (upTo > 0 && performance.now() < end) upTo = fillBefore(store, upTo);
        if (upTo > 0) store.run("UPDATE state SET value = ? WHERE key = ?", String(upTo), UP_TO);
        else store.run("DELETE FROM state WHERE key = ?", UP_TO);
      });
    } catch (error) {
      console.error("[Core] older messages could not be made ready for the search:", error);
      store.noteFailure(error);
      return;
    }
    if (upTo > 0) timer = setTimeout(fillSome, PAUSE_MS).unref();
  };
  if (upTo > 0) timer = setTimeout(fillSome, PAUSE_MS).unref();
  return () => clearTimeout(timer);
}

/** Gives the number up to which messages remain. */
function fillBefore(store: Store, upTo: number): number {
  const rows = store.all<{ seq: number; plain_text: string; search_text: string | null }>(
    "SELECT seq, plain_text, search_text FROM messages WHERE seq <= ? ORDER BY seq DESC LIMIT ?",
    upTo,
    AT_ONCE,
  );
  for (const { seq, plain_text, search_text } of rows) {
    const wanted = searchTextOf(plain_text);
    if (search_text !== wanted)
      store.run("UPDATE messages SET search_text = ? WHERE seq = ?", wanted, seq);
  }
  return (rows.at(-1)?.seq ?? 0) - 1;
}
