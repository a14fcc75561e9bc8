// Drafts of an account at a service. What is written here is this computer's own, and stays until it
// is sent, deleted, or replaced by words that somebody went on with elsewhere. The service only hears
// of it, for the person's other computers, and tells what was written there.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { DraftData, StoredDraft } from "@orvane/protocol/records/drafts";
import { dropWords, HERE, latestDraft, writeDraft, writtenIn } from "../conversation/drafts.ts";
import { type Arguments, text } from "../input.ts";
import type { Store } from "../store/store.ts";

const ELSEWHERE = "elsewhere";

const empty: StoredDraft = { text: "", entities: [], quote: null, reply_to: null };

interface KeptRow {
  readonly workspace_id: string;
  readonly stream_id: ConvStreamId;
  readonly version: string;
  readonly draft: string;
  readonly replaces: string | null;
}

interface HeardRow {
  readonly version: string;
  readonly draft: string;
  readonly saved_at: number;
}

export class KeptDrafts {
  readonly #store: Store;
  readonly #accountKey: string;

  constructor(store: Store, accountKey: string) {
    this.#store = store;
    this.#accountKey = accountKey;
  }

  of(streamId: ConvStreamId): StoredDraft | null {
    return latestDraft(this.#store, this.#accountKey, streamId);
  }

  keep(args: Arguments): void {
    const written = { ...writtenIn(args), computer: HERE, isTold: false };
    writeDraft(this.#store, this.#placeOf(args), written);
  }

  #placeOf(args: Arguments) {
    const [workspaceId, streamId] = [text(args, "workspaceId"), text(args, "convStreamId")];
    return { accountKey: this.#accountKey, workspaceId, streamId };
  }

  /** What the service tells. Answers whether pages have to know. */
  hear(place: Arguments, { draft, emptied = null, changed_at }: DraftData): boolean {
    const { streamId } = this.#placeOf(place);
    const before = JSON.stringify(this.of(streamId));
    dropWords(this.#store, this.#accountKey, streamId, emptied, ELSEWHERE);
    const { version = "", ...words } = draft ?? {};
    const known = this.#store.get<HeardRow>(
      "SELECT * FROM drafts WHERE account_key = ? AND stream_id = ? AND computer = ?",
      this.#accountKey,
      streamId,
      ELSEWHERE,
    );
    // Nobody deleted them: the service goes on from a copy that was made before they were written.
    const isOlder = known && changed_at !== undefined && changed_at < known.saved_at;
    // An answer may be older than what was written here in place of these words.
    const isKnown = known?.draft === "null" || known?.draft === JSON.stringify(words);
    if (!isOlder && ((known?.version ?? "") !== version || (known && !isKnown)))
      writeDraft(this.#store, this.#placeOf(place), {
        computer: ELSEWHERE,
        version,
        draft: draft && (words as StoredDraft),
        replaces: null,
        savedAt: changed_at,
      });
    return JSON.stringify(this.of(streamId)) !== before;
  }

  /** What the service hasn't heard of yet, as it is to be saved there. */
  get untold(): readonly Arguments[] {
    return this.#store
      .all<KeptRow>(
        "SELECT * FROM drafts WHERE account_key = ? AND computer = ? AND NOT is_told",
        this.#accountKey,
        HERE,
      )
      .map(({ workspace_id: workspaceId, stream_id: convStreamId, version, draft, replaces }) => {
        const { reply_to: replyTo, ...words } = (JSON.parse(draft) as StoredDraft | null) ?? empty;
        const named = { version, ...(replaces !== null && { replaces }) };
        return { workspaceId, convStreamId, ...words, replyTo, ...named };
      });
  }

  /** Where somebody has begun to write on this computer. */
  get places(): readonly Arguments[] {
    return this.#store.all(
      `SELECT workspace_id AS workspaceId, stream_id AS convStreamId FROM drafts
       WHERE account_key = ? AND computer = ? AND draft <> 'null'`,
      this.#accountKey,
      HERE,
    );
  }

  noteTold({ version }: Arguments): void {
    const sql =
      "UPDATE drafts SET is_told = 1 WHERE account_key = ? AND computer = ? AND version = ?";
    this.#store.run(sql, this.#accountKey, HERE, String(version));
  }

  /** The beginnings of texts, by their place; "" for one that the service still has. */
  textsIn(workspaceId: string): ReadonlyMap<ConvStreamId, string> {
    // What shows in the composer comes last, and counts.
    const own = this.#store.all<{ readonly stream_id: ConvStreamId; readonly words: string }>(
      `SELECT stream_id, coalesce(draft ->> '$.text', '') AS words FROM drafts
       WHERE account_key = ? AND workspace_id = ? AND computer <> '${ELSEWHERE}'
         AND (draft <> 'null' OR NOT is_told)
       ORDER BY draft <> 'null', computer = '${HERE}', saved_at`,
      this.#accountKey,
      workspaceId,
    );
    return new Map(own.map(({ stream_id, words }) => [stream_id, words]));
  }

  /** Drafts of a conversation, or of all in a workspace. */
  about(placeId: string): readonly (Arguments & { readonly text: string })[] {
    const places = this.#store.all<{ readonly convStreamId: ConvStreamId }>(
      `SELECT DISTINCT workspace_id AS workspaceId, stream_id AS convStreamId FROM drafts
       WHERE account_key = ? AND (workspace_id = ? OR instr(stream_id, ?))`,
      this.#accountKey,
      placeId,
      placeId,
    );
    return places.flatMap((place) => {
      const draft = this.of(place.convStreamId);
      return draft ? [{ ...place, text: draft.text }] : [];
    });
  }
}
