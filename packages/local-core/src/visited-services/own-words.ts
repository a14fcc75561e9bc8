// What the owner of this computer wrote here for the agents that work on it: what they asked, the
// agents' instructions, and the files that went along. A service hands all of that back as it
// likes. Whatever isn't known here by a mark of its text, it may have added.

import { createHash, type Hash } from "node:crypto";
import { createReadStream } from "node:fs";
import { type Arguments, optionalText, record } from "../input.ts";
import { findRoute } from "../routes/find-route.ts";
import type { Store } from "../store/store.ts";
import { headings, introduction } from "../teammates/minds/alone-with-owner.ts";
import { isDayTold } from "../teammates/minds/earlier-messages.ts";
import { told } from "../teammates/minds/memory.ts";
import type { FileContent } from "./transfers.ts";

export interface Handed {
  /** In the order in which they came. */
  readonly texts: readonly string[];
  /** Those among them that nobody wrote here. */
  readonly foreign: readonly string[];
}

const ownHeadings: readonly string[] = Object.values(headings);
const LONGEST_NAME = 200;

export class OwnWords {
  readonly #store: Store;
  readonly #accountKey: string;

  constructor(store: Store, accountKey: string) {
    this.#store = store;
    this.#accountKey = accountKey;
  }

  /** Nothing is noted for a service that agents of this computer don't work for. */
  get #isLent(): boolean {
    const sql = "SELECT 1 FROM lent_computers WHERE account_key = ?";
    return this.#store.has(sql, this.#accountKey);
  }

  #note(marks: readonly string[]): void {
    if (!this.#isLent) return;
    for (const mark of marks)
      this.#store.run(
        "INSERT OR IGNORE INTO lent_words SELECT id, ? FROM lent_computers WHERE account_key = ?",
        mark,
        this.#accountKey,
      );
  }

  #has(mark: string): boolean {
    const sql = `SELECT 1 FROM lent_words WHERE mark = ?
       AND computer_id IN (SELECT id FROM lent_computers WHERE account_key = ?)`;
    return this.#store.has(sql, mark, this.#accountKey);
  }

  note(...texts: readonly string[]): void {
    this.#note(texts.map((text) => text.trim()).flatMap((text) => (text ? [markOf(text)] : [])));
  }

  /** Its agent said it, at this computer. */
  noteAnswer(text: string): void {
    if (lettersOf(text) !== "") this.#note([answerMark(text)]);
  }

  /** A request that changes what an agent is told. */
  noteRequest(args: Arguments): void {
    const { route, params } = findRoute(args, optionalText(args, "method") ?? "GET") ?? {};
    const body = record(args.body);
    const given = (name: string) => (typeof body[name] === "string" ? (body[name] as string) : "");
    switch (route?.name) {
      case "POST /api/app/agents":
      case "PATCH /api/app/agents/{id}":
        this.note(introduction(given("callsign").trim()), given("tagline"), given("description"));
        return;
      case "PUT /api/app/agents/{id}/resources/{path...}":
        this.note(told({ path: params?.path ?? "", content: given("content") }));
    }
  }

  async noteFile(open: () => FileContent): Promise<void> {
    if (!this.#isLent) return;
    try {
      this.#note([await fileMark(open())]);
    } catch (error) {
      // Sending it will fail as well, and tells the person.
      console.warn("[Core] a file could not be read:", error);
    }
  }

  async knowsFile(path: string): Promise<boolean> {
    return this.#has(await fileMark(createReadStream(path)));
  }

  /** `question`: what this answer is for. Without it, all the rest is something else. */
  read(handed: readonly string[], question: string): Handed {
    if (!handed.join("\n").includes(question)) return { texts: handed, foreign: handed };
    const read = handed.map((text) => ({ text, own: this.#knows(text) ? text : this.#said(text) }));
    return {
      texts: read.map(({ text, own = text }) => own),
      foreign: read.flatMap(({ text, own }) => (own === undefined ? [text] : [])),
    };
  }

  #knows(text: string): boolean {
    return ownHeadings.includes(text) || isDayTold(text) || this.#has(markOf(text.trim()));
  }

  /** Earlier messages come with the name of who wrote them, which a service could choose. */
  #said(text: string): string | undefined {
    const end = text.indexOf(": ");
    if (end === -1 || end > LONGEST_NAME) return undefined;
    const words = text.slice(end + 2);
    if (this.#has(markOf(words.trim()))) return `You were told: ${words}`;
    return this.#has(answerMark(words)) ? `You said: ${words}` : undefined;
  }
}

const hashOf = (hash: Hash) => hash.digest("base64url").slice(0, 24);

const markOf = (text: string) => hashOf(createHash("sha256").update(text));

/** Services set other blanks between the parts of an answer. */
const lettersOf = (text: string) => text.replace(/\s+/g, "");
const answerMark = (text: string) => markOf(`answer ${lettersOf(text)}`);

async function fileMark(content: FileContent): Promise<string> {
  const hash = createHash("sha256").update("file ");
  for await (const chunk of content) hash.update(chunk);
  return hashOf(hash);
}
