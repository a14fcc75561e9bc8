// The messages in which terms occur, the latest first. The store's index holds runs of three
// characters of every message. Few messages are read one by one instead: for them, an index
// of a million others is the long way. So are the latest, which mostly have what is short.

import type { Store } from "../store/store.ts";
import type { Place } from "./access.ts";

const INDEXED_LENGTH = 3;
const FEW_MESSAGES = 10_000;
/** Runs that begin with a short term. Those of one that has more stand in the latest messages. */
const MOST_RUNS = 1000;
const LAST_CHARACTER = "\u{10ffff}";

export class MessageIndex {
  readonly #store: Store;
  readonly #readable: string;
  readonly #threadRootId: string | null;
  readonly #ofPlace: string;
  readonly #isFew: boolean;
  /** Whatever is older than their first or newer than their last is none of them. */
  readonly #first: number;
  readonly #last: number;

  constructor(store: Store, readable: readonly string[], place: Place | null) {
    this.#store = store;
    this.#readable = JSON.stringify(readable);
    this.#threadRootId = place?.threadRootId ?? null;
    this.#ofPlace = `m.conversation_id IN (SELECT value FROM json_each(@readable))
      AND ${place ? "m.thread_root_id IS @threadRootId" : "@threadRootId IS NULL"}`;
    const counted = store.value<number>(
      `SELECT count(*) FROM (SELECT 1 FROM messages m INDEXED BY messages_of_conversation
       WHERE ${this.#ofPlace} LIMIT ${FEW_MESSAGES + 1})`,
      this.#place,
    );
    this.#isFew = (counted ?? 0) <= FEW_MESSAGES;
    const [first, last] = this.#isFew ? [0, 0] : this.#bounds();
    this.#first = first;
    this.#last = last;
  }

  /** No thread begins before its conversation does. */
  #bounds(): readonly [number, number] {
    const bounds = this.#store.get<{ first: number | null; last: number | null }>(
      `SELECT max(last_seq) AS last, min((SELECT min(seq) FROM messages
         WHERE conversation_id = c.id AND thread_root_id IS NULL)) AS first
       FROM conversations c WHERE c.id IN (SELECT value FROM json_each(?))`,
      this.#readable,
    );
    return [bounds?.first ?? 0, bounds?.last ?? 0];
  }

  get #place() {
    return { readable: this.#readable, threadRootId: this.#threadRootId };
  }

  /** Their numbers. All terms occur in each of them. */
  find(terms: readonly string[], limit: number): readonly number[] {
    if (this.#isFew) return this.#read("INDEXED BY messages_of_conversation", terms, limit);
    if (terms.some(isShort)) {
      const latest = `m.seq BETWEEN @last - ${FEW_MESSAGES} AND @last`;
      const found = this.#read("NOT INDEXED", terms, limit, latest);
      if (found.length === limit) return found;
    }
    const indexed = terms.map((term) => (isShort(term) ? this.#runsOf(term) : [term]));
    if (indexed.some((runs) => runs.length === 0)) return [];
    return this.#store.values<number>(
      `SELECT f.rowid FROM message_search f CROSS JOIN messages m ON m.seq = f.rowid
       WHERE f.search_text MATCH @indexed AND f.rowid BETWEEN @first AND @last AND ${this.#ofPlace}
       ORDER BY f.rowid DESC LIMIT @limit`,
      {
        ...this.#place,
        first: this.#first,
        last: this.#last,
        limit,
        indexed: indexed.map((runs) => `(${runs.map(quoted).join(" OR ")})`).join(" AND "),
      },
    );
  }

  #read(by: string, terms: readonly string[], limit: number, among = "TRUE"): readonly number[] {
    const hasTerms = terms.map((_, index) => `instr(m.search_text, @term${index}) > 0`);
    return this.#store.values<number>(
      `SELECT m.seq FROM messages m ${by} WHERE ${this.#ofPlace} AND ${among}
       AND ${hasTerms.join(" AND ")} ORDER BY m.seq DESC LIMIT @limit`,
      {
        ...this.#place,
        limit,
        last: this.#last,
        ...Object.fromEntries(terms.map((term, index) => [`term${index}`, term])),
      },
    );
  }

  /** From one to the next, past all the places where each occurs. */
  #runsOf(term: string): readonly string[] {
    const runs: string[] = [];
    let last = term;
    while (runs.length < MOST_RUNS) {
      const next = this.#store.value<string>(
        "SELECT term FROM message_runs WHERE term > ? AND term < ? LIMIT 1",
        last,
        term + LAST_CHARACTER,
      );
      if (next === undefined) break;
      runs.push(next);
      last = next;
    }
    return runs;
  }
}

const isShort = (term: string) => [...term].length < INDEXED_LENGTH;

/** In quotes, no character is syntax. */
const quoted = (run: string) => `"${run.replaceAll('"', '""')}"`;
