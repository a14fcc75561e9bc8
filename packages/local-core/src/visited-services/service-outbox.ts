// Messages on their way to a service. Each is on this disk from the moment in which it was sent, and
// goes once the service has it. In a conversation they go in their order, each with its files; words
// alone pass files for which the service has no room. No conversation waits for another one. One that
// is sent twice arrives once.

import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { previewsOf, type StagedFiles, whyUnreadable } from "../conversation/staged-files.ts";
import { type Arguments, record, text } from "../input.ts";
import type { Store } from "../store/store.ts";
import { SERVICE_FULL } from "./said.ts";
import { ConnectionLost } from "./service-link.ts";

interface PostRow {
  readonly id: string;
  readonly stream_id: string;
  readonly request: string;
  readonly error: string | null;
}

/** A full disk may have room again, here as well as at the service. Nothing tells when. */
const AGAIN_MS = 10_000;
/** What passes by itself keeps a message from its service for a while, and from nothing else. */
const WAITS = "(error IS NULL OR error ->> '$.retryable')";

const ABOUT =
  "account_key = ? AND (instr(stream_id, ?) OR json_extract(request, '$.workspaceId') = ?)";

export interface Delivery {
  /** Fails with `ConnectionLost` when nobody knows whether it arrived. */
  send(request: Arguments): Promise<CoreResult>;
  changed(streamId: string, workspaceId: string): void;
  refused(request: Arguments, error: CoreError): void;
}

export class ServiceOutbox {
  /** Conversations whose messages are being sent. */
  readonly #busy = new Set<string>();
  #isClosed = false;
  #again: NodeJS.Timeout | undefined;

  readonly #store: Store;
  readonly #staged: StagedFiles;
  readonly #accountKey: string;
  readonly #delivery: Delivery;

  constructor(store: Store, staged: StagedFiles, accountKey: string, delivery: Delivery) {
    this.#store = store;
    this.#staged = staged;
    this.#accountKey = accountKey;
    this.#delivery = delivery;
  }

  /** The message is this computer's from here on. It takes along what is beside its draft. */
  post(message: Arguments, messageId: string, files: readonly string[]): void {
    const streamId = text(message, "convStreamId");
    const place = {
      accountKey: this.#accountKey,
      workspaceId: text(message, "workspaceId"),
      streamId,
    };
    // The service refuses a message whose files aren't there, unless it has the message already.
    const attachmentIds = this.#staged.hand(place, files, messageId);
    this.#store.insert(
      "posts",
      {
        id: messageId,
        account_key: this.#accountKey,
        stream_id: streamId,
        request: JSON.stringify({ ...message, messageId, attachmentIds }),
      },
      "IGNORE",
    );
  }

  /** All that waits goes, as far as it can. */
  deliver(): void {
    const streams = this.#store.values<string>(
      `SELECT DISTINCT stream_id FROM posts WHERE account_key = ? AND ${WAITS}`,
      this.#accountKey,
    );
    for (const streamId of streams) void this.#deliverIn(streamId);
  }

  async #deliverIn(streamId: string): Promise<void> {
    if (this.#busy.has(streamId)) return;
    this.#busy.add(streamId);
    try {
      let wordsAlone = false;
      for (let post = this.#next(streamId); post; post = this.#next(streamId, wordsAlone)) {
        const hasFiles = this.#staged.of(post.id).length > 0;
        const result = await this.#delivery.send(record(JSON.parse(post.request)));
        this.#settle(post, result);
        if (result.ok || !result.error.retryable) continue;
        this.#deliverAgain();
        if (!hasFiles || result.error.code !== SERVICE_FULL) return;
        // There is always room for words.
        wordsAlone = true;
      }
    } catch (error) {
      if (!(error instanceof ConnectionLost || this.#isClosed)) {
        console.error("[Core] a message could not be sent on:", error);
        this.#deliverAgain();
      }
    } finally {
      this.#busy.delete(streamId);
    }
  }

  #deliverAgain(): void {
    // An answer may come after the person has signed out.
    if (this.#isClosed) return;
    this.#again ??= setTimeout(() => {
      this.#again = undefined;
      this.deliver();
    }, AGAIN_MS).unref();
  }

  /** Undefined also while its files are being copied. */
  #next(streamId: string, wordsAlone = false): PostRow | undefined {
    for (;;) {
      const post = this.#store.get<PostRow>(
        `SELECT * FROM posts WHERE account_key = ? AND stream_id = ? AND ${WAITS}
           AND (? OR NOT EXISTS (SELECT 1 FROM staged_files WHERE message_id = posts.id))
         ORDER BY position LIMIT 1`,
        this.#accountKey,
        streamId,
        Number(!wordsAlone),
      );
      const files = post ? this.#staged.of(post.id) : [];
      const states = files.map(({ status }) => status);
      if (!post || states.includes("uploading")) return undefined;
      if (!states.includes("failed")) return post;
      this.#settle(post, { ok: false, error: whyUnreadable(files) });
    }
  }

  #settle({ id, request, error }: PostRow, result: CoreResult): void {
    // Its person knows already why it waits.
    if (!result.ok && error === JSON.stringify(result.error)) return;
    this.#store.transaction(() => {
      if (result.ok) {
        this.#store.run("DELETE FROM posts WHERE id = ?", id);
        this.#staged.drop(id);
      } else
        this.#store.run(
          "UPDATE posts SET error = ? WHERE id = ?",
          JSON.stringify(result.error),
          id,
        );
    });
    this.#tell(request);
    if (!result.ok) this.#delivery.refused(record(JSON.parse(request)), result.error);
  }

  /** The messages stay until the service has them. */
  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#again);
  }

  #tell(request: string): void {
    const { convStreamId, workspaceId } = JSON.parse(request) as Record<string, string>;
    this.#delivery.changed(convStreamId ?? "", workspaceId ?? "");
  }

  /** What the conversation holds already is no longer on its way. */
  of(streamId: string, shown: ReadonlySet<string>): OutboxItem[] {
    return this.#store
      .all<PostRow>(
        "SELECT * FROM posts WHERE account_key = ? AND stream_id = ? ORDER BY position",
        this.#accountKey,
        streamId,
      )
      .filter(({ id }) => !shown.has(id))
      .map(({ id, request, error }) => {
        const { content, entities, replyTo } = JSON.parse(request) as Arguments;
        return {
          local_id: id,
          content: String(content),
          entities: (entities ?? []) as OutboxItem["entities"],
          attachments_preview: previewsOf(this.#staged.of(id)),
          reply_to: (replyTo ?? null) as OutboxItem["reply_to"],
          ...stateOf(error),
        };
      });
  }

  /** The last words that the service won't take, by their stream. */
  refused(workspaceId: string): ReadonlyMap<string, string> {
    const posts = this.#store.all<{ readonly stream_id: string; readonly words: string }>(
      `SELECT stream_id, coalesce(json_extract(request, '$.content'), '') AS words FROM posts
       WHERE account_key = ? AND NOT ${WAITS}
         AND json_extract(request, '$.workspaceId') = ? ORDER BY position`,
      this.#accountKey,
      workspaceId,
    );
    return new Map(posts.map(({ stream_id, words }) => [stream_id, words]));
  }

  /** All that is for a conversation or a workspace. */
  about(placeId: string): readonly Arguments[] {
    return this.#store
      .all<Pick<PostRow, "request">>(
        `SELECT request FROM posts WHERE ${ABOUT} ORDER BY position`,
        this.#accountKey,
        placeId,
        placeId,
      )
      .map(({ request }) => JSON.parse(request) as Arguments);
  }

  dropAbout(placeId: string): void {
    this.#store.run(`DELETE FROM posts WHERE ${ABOUT}`, this.#accountKey, placeId, placeId);
  }

  /** Whatever was sent elsewhere meanwhile, it is to go. Tells whether it was one of these. */
  retry(id: string): boolean {
    const sql = "UPDATE posts SET error = NULL, request = json_remove(request, '$.draftVersion')";
    return this.#change(sql, id, () => this.#staged.retryOf(id));
  }

  remove(id: string): boolean {
    return this.#change("DELETE FROM posts", id, () => this.#staged.drop(id));
  }

  #change(sql: string, id: string, changeFiles: () => void): boolean {
    const one = "WHERE id = ? AND account_key = ? RETURNING request";
    const request = this.#store.value<string>(`${sql} ${one}`, id, this.#accountKey);
    if (request === undefined) return false;
    changeFiles();
    this.#tell(request);
    this.deliver();
    return true;
  }
}

function stateOf(found: string | null): Pick<OutboxItem, "status" | "error"> {
  const error = found === null ? null : (JSON.parse(found) as CoreError);
  if (error?.code === SERVICE_FULL) return { status: "waiting", error };
  return { status: error && !error.retryable ? "failed" : "sending", error };
}

export const idsIn = (messages: unknown): ReadonlySet<string> =>
  new Set(Array.isArray(messages) ? messages.map((one) => String(record(one).id)) : []);
