// The messages in which terms occur, the latest first. The store's index holds runs of three
// characters of every message. Few messages are read one by one instead: for them, an index
// of a million others is the long way. So are the latest, which mostly have what is short.

import type { Store } from "../store/store.ts";
import type { ConversationPlace } from "./access.ts";

const INDEXED_LENGTH = 3;
/** So many are read one by one, unless they are long. */
const FEW_MESSAGES = 10_000;
const MOST_READ_BYTES = 5 * 1024 ** 2;
/** Runs that begin with a short term. One that has more is in too many messages to find them. */
const MOST_RUNS = 400;
const ALL_RUNS = 2000;
const LAST_CHARACTER = "\u{10ffff}";

type Bound = Readonly<Record<string, string | number | null>>;

export class MessageIndex {
  readonly #store: Store;
  readonly #place: ConversationPlace | null;
  readonly #ofPlace: string;
  readonly #bound: Bound;
  readonly #isFew: boolean;

  /** The search covers one place, or else all conversations that somebody can read. */
  constructor(store: Store, readable: readonly string[], place: ConversationPlace | null) {
    this.#store = store;
    this.#place = place;
    this.#ofPlace = place
      ? "m.conversation_id = @conversationId AND m.thread_root_id IS @threadRootId"
      : "m.conversation_id IN (SELECT value FROM json_each(@readable))";
    this.#bound = place
      ? { conversationId: place.conversation.id, threadRootId: place.threadRootId }
      : { readable: JSON.stringify(readable) };
    const counted = store.value<number>(
      `SELECT count(*) FROM (SELECT 1 FROM messages m INDEXED BY messages_of_conversation
       WHERE ${this.#ofPlace} LIMIT ${FEW_MESSAGES + 1})`,
      this.#bound,
    );
    this.#isFew =
      (counted ?? 0) <= FEW_MESSAGES &&
      (store.value<number>(
        `SELECT sum(octet_length(m.search_text)) FROM messages m INDEXED BY messages_of_conversation
         WHERE ${this.#ofPlace}`,
        this.#bound,
      ) ?? 0) <= MOST_READ_BYTES;
  }

  /** Their numbers. All terms occur in each of them. */
  find(terms: readonly string[], limit: number): readonly number[] {
    if (this.#isFew || this.#place || terms.some(isShort)) {
      const found = this.#readLatest(terms, limit);
      if (this.#isFew || found.length === limit) return found;
    }
    const runs = terms.map((term) => (isShort(term) ? this.#runsOf(term, MOST_RUNS) : [term]));
    if (runs.some(({ length }) => length === 0)) return [];
    const indexed = runs.filter(({ length }) => length < MOST_RUNS);
    if (indexed.length === 0) indexed.push(this.#runsOf(terms[0] ?? "", ALL_RUNS));
    const others = terms.filter((term, i) => isLong(term) || runs[i]?.length === MOST_RUNS);
    return this.#store.values<number>(
      `SELECT f.rowid FROM message_search f CROSS JOIN messages m ON m.seq = f.rowid
       WHERE f.search_text MATCH @indexed AND f.rowid <= @last
         AND ${[this.#ofPlace, ...others.map(hasTerm)].join(" AND ")}
       ORDER BY f.rowid DESC LIMIT @limit`,
      {
        ...this.#bound,
        ...boundTerms(others),
        limit,
        last: this.#last(),
        indexed: indexed.map((one) => `(${one.map(inIndex).join(" OR ")})`).join(" AND "),
      },
    );
  }

  #readLatest(terms: readonly string[], limit: number): readonly number[] {
    const latest = this.#place
      ? `m.seq IN (SELECT seq FROM messages m INDEXED BY messages_of_conversation
          WHERE ${this.#ofPlace} ORDER BY seq DESC LIMIT ${FEW_MESSAGES})`
      : `m.seq BETWEEN @last - ${FEW_MESSAGES} AND @last`;
    const isAll = this.#isFew;
    const last = isAll ? 0 : this.#last();
    const first = isAll
      ? 0
      : this.#store.value<number>(
          `SELECT min(seq) FROM (
             SELECT m.seq, sum(octet_length(m.search_text))
               OVER (ORDER BY m.seq DESC ROWS UNBOUNDED PRECEDING) AS size
             FROM messages m NOT INDEXED WHERE ${this.#ofPlace} AND ${latest}
           ) WHERE size <= ${MOST_READ_BYTES}`,
          { ...this.#bound, last },
        );
    if (first === undefined || first === null) return [];
    return this.#store.values<number>(
      `SELECT m.seq FROM messages m ${isAll ? "INDEXED BY messages_of_conversation" : "NOT INDEXED"}
       WHERE ${[this.#ofPlace, ...(isAll ? [] : [latest]), "m.seq >= @first", ...terms.map(hasTerm)].join(" AND ")}
       ORDER BY m.seq DESC LIMIT @limit`,
      { ...this.#bound, ...boundTerms(terms), limit, last, first },
    );
  }

  /** Whatever came later is in other conversations. */
  #last(): number {
    return (
      this.#store.value<number>(
        `SELECT max(last_seq) FROM conversations
         WHERE id IN (SELECT value FROM json_each(coalesce(@readable, json_array(@conversationId))))`,
        { readable: null, conversationId: null, ...this.#bound },
      ) ?? 0
    );
  }

  /**
   * The index goes from one run to the next. Asked for what follows a run itself, it reads
   * all its places.
   */
  #runsOf(term: string, most: number): readonly string[] {
    const runs: string[] = [];
    let last = term;
    while (runs.length < most) {
      const next = this.#store.value<string>(
        "SELECT term FROM message_runs WHERE term > ? AND term < ? LIMIT 1",
        `${last}\u0001`,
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

/** Each run of a phrase costs the index as much as a word: every third tells nearly as much. */
const LONG_TERM = 12;
const isLong = (term: string) => [...term].length > LONG_TERM;

/** A message with a long term is still to be read for it. */
function inIndex(term: string): string {
  if (!isLong(term)) return quoted(term);
  const runs = [...(term.match(/.{3}/gsu) ?? []), [...term].slice(-INDEXED_LENGTH).join("")];
  return `NEAR(${runs.map(quoted).join(" ")}, ${term.length})`;
}

const hasTerm = (_: string, index: number) => `instr(m.search_text, @term${index}) > 0`;

const boundTerms = (terms: readonly string[]): Bound =>
  Object.fromEntries(terms.map((term, index) => [`term${index}`, term]));

/** In quotes, no character is syntax. */
const quoted = (run: string) => `"${run.replaceAll('"', '""')}"`;
