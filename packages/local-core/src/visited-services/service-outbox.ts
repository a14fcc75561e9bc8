// Messages on their way to a service. Each is on this disk before it is sent, and goes
// once the service has it. They go in their order; one sent twice arrives once.

import { randomUUID } from "node:crypto";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import type { OutboxAttachment, OutboxItem } from "@orvane/protocol/records/messages";
import { type Arguments, optionalText, record, text, texts } from "../input.ts";
import type { Store } from "../store/store.ts";
import { ConnectionLost } from "./service-link.ts";

interface PostRow {
  readonly id: string;
  readonly stream_id: string;
  readonly request: string;
  readonly error: string | null;
}

/** Longer than that, the composer doesn't wait: the message shows as being sent. */
const PATIENCE_MS = 3000;
const MOST_AT_ONCE = 50;
/** A full disk, which can't note what has arrived, may have room again. */
const AGAIN_MS = 10_000;

export interface Delivery {
  /** Fails with `ConnectionLost` when nobody knows whether it arrived. */
  send(request: string): Promise<CoreResult>;
  changed(streamId: string, workspaceId: string): void;
  /** It is kept, with nobody waiting for the answer. */
  refused(request: Arguments, error: CoreError): void;
}

export class ServiceOutbox {
  readonly #waiting = new Map<string, (result: CoreResult | undefined) => void>();
  #isDelivering = false;
  #isClosed = false;

  readonly #store: Store;
  readonly #accountKey: string;
  readonly #delivery: Delivery;

  constructor(store: Store, accountKey: string, delivery: Delivery) {
    this.#store = store;
    this.#accountKey = accountKey;
    this.#delivery = delivery;
  }

  /**
   * The service's word when it comes soon; undefined for one that waits. `leaveDraft` takes the words
   * out of their draft: whatever ends the application, they are in one of the two.
   */
  async post(args: Arguments, leaveDraft = () => {}): Promise<CoreResult | undefined> {
    const id = optionalText(args, "messageId") ?? randomUUID();
    this.#store.transaction(() => {
      this.#store.run(
        "INSERT INTO posts (id, account_key, stream_id, request) VALUES (?, ?, ?, ?)",
        id,
        this.#accountKey,
        text(args, "convStreamId"),
        JSON.stringify({ ...args, messageId: id }),
      );
      leaveDraft();
    });
    const answer = new Promise<CoreResult | undefined>((resolve) => {
      this.#waiting.set(id, resolve);
      setTimeout(() => this.#letGo(id), PATIENCE_MS).unref();
    });
    void this.deliver();
    return answer;
  }

  async deliver(): Promise<void> {
    if (this.#isDelivering) return;
    this.#isDelivering = true;
    try {
      for (let posts = this.#next(); posts.length > 0; posts = this.#next()) {
        const answers = posts.map(({ request }) => this.#delivery.send(request));
        // The first that fails speaks for those behind it.
        for (const answer of answers) answer.catch(() => undefined);
        for (const [index, post] of posts.entries())
          this.#settle(post, (await answers[index]) as CoreResult);
      }
    } catch (error) {
      if (!(error instanceof ConnectionLost || this.#isClosed)) {
        console.error("[Core] a message could not be sent on:", error);
        setTimeout(() => this.#isClosed || void this.deliver(), AGAIN_MS).unref();
      }
      this.#letAllGo();
    } finally {
      this.#isDelivering = false;
    }
  }

  /** The service takes them in the order in which they are sent. */
  #next(): PostRow[] {
    return this.#store.all<PostRow>(
      "SELECT * FROM posts WHERE account_key = ? AND error IS NULL ORDER BY position LIMIT ?",
      this.#accountKey,
      MOST_AT_ONCE,
    );
  }

  #settle({ id, request }: PostRow, result: CoreResult): void {
    const tell = this.#waiting.get(id);
    // Whoever still waits hears why it didn't go. A composer needs a moment to have it back.
    const isOver = tell && (JSON.parse(request) as Arguments).comesBack !== true;
    if (result.ok || isOver) this.#store.run("DELETE FROM posts WHERE id = ?", id);
    else
      this.#store.run("UPDATE posts SET error = ? WHERE id = ?", JSON.stringify(result.error), id);
    // Not before that is on the disk: without room there, nobody would ever be told.
    this.#waiting.delete(id);
    tell?.(result);
    if (tell) return;
    this.#tell(request);
    if (!result.ok) this.#delivery.refused(JSON.parse(request) as Arguments, result.error);
  }

  /** Nobody waits any longer. The messages stay until the service has them. */
  close(): void {
    this.#isClosed = true;
    this.#letAllGo();
  }

  #letAllGo(): void {
    for (const id of [...this.#waiting.keys()]) this.#letGo(id);
  }

  #letGo(id: string): void {
    const tell = this.#waiting.get(id);
    if (!tell) return;
    this.#waiting.delete(id);
    const request = this.#store.value<string>("SELECT request FROM posts WHERE id = ?", id);
    if (request !== undefined) this.#tell(request);
    tell(undefined);
  }

  #tell(request: string): void {
    const { convStreamId, workspaceId } = JSON.parse(request) as Record<string, string>;
    this.#delivery.changed(convStreamId ?? "", workspaceId ?? "");
  }

  /**
   * Those that somebody would miss: what the conversation holds already is no longer on its way.
   * Their files are `staged` until the service has them.
   */
  of(
    streamId: string,
    shown: ReadonlySet<string>,
    staged: readonly StagedAttachment[],
  ): OutboxItem[] {
    return this.#store
      .all<PostRow>(
        "SELECT * FROM posts WHERE account_key = ? AND stream_id = ? ORDER BY position",
        this.#accountKey,
        streamId,
      )
      .filter(({ id }) => !shown.has(id) && !this.#waiting.has(id))
      .map(({ id, request, error }) => {
        const args = JSON.parse(request) as Arguments;
        const { content, entities, replyTo } = args;
        return {
          local_id: id,
          content: String(content),
          entities: (entities ?? []) as OutboxItem["entities"],
          attachments_preview: filesOf(args, staged),
          reply_to: (replyTo ?? null) as OutboxItem["reply_to"],
          status: error === null ? "sending" : "failed",
          error: error === null ? null : (JSON.parse(error) as CoreError),
        };
      });
  }

  /** The last words that the service didn't take, by their stream. */
  refused(workspaceId: string): ReadonlyMap<string, string> {
    const posts = this.#store.all<{ readonly stream_id: string; readonly words: string }>(
      `SELECT stream_id, coalesce(json_extract(request, '$.content'), '') AS words FROM posts
       WHERE account_key = ? AND error IS NOT NULL
         AND json_extract(request, '$.workspaceId') = ? ORDER BY position`,
      this.#accountKey,
      workspaceId,
    );
    return new Map(posts.map(({ stream_id, words }) => [stream_id, words]));
  }

  /** Their words are back in a draft. */
  takenBack(ids: readonly string[]): void {
    for (const id of ids)
      this.#store.run("DELETE FROM posts WHERE id = ? AND error IS NOT NULL", id);
  }

  /** All that is for a conversation or a workspace. */
  about(placeId: string): readonly Arguments[] {
    return this.#store
      .all<Pick<PostRow, "request">>(
        `SELECT request FROM posts WHERE account_key = ?
           AND (instr(stream_id, ?) OR json_extract(request, '$.workspaceId') = ?)`,
        this.#accountKey,
        placeId,
        placeId,
      )
      .map(({ request }) => JSON.parse(request) as Arguments);
  }

  /** Gives up what wasn't taken in a conversation or a workspace. */
  takeRefused(placeId: string): readonly Arguments[] {
    return this.#store
      .all<Pick<PostRow, "request">>(
        `DELETE FROM posts WHERE account_key = ? AND error IS NOT NULL
           AND (instr(stream_id, ?) OR json_extract(request, '$.workspaceId') = ?)
         RETURNING request`,
        this.#accountKey,
        placeId,
        placeId,
      )
      .map(({ request }) => JSON.parse(request) as Arguments);
  }

  /** Tells whether it was one of these. */
  retry(id: string): boolean {
    return this.#change("UPDATE posts SET error = NULL WHERE id = ? RETURNING request", id);
  }

  requestOf(id: string): Arguments {
    const request = this.#store.value<string>("SELECT request FROM posts WHERE id = ?", id);
    return request === undefined ? {} : (JSON.parse(request) as Arguments);
  }

  remove(id: string): boolean {
    return this.#change("DELETE FROM posts WHERE id = ? RETURNING request", id);
  }

  #change(sql: string, id: string): boolean {
    const request = this.#store.value<string>(sql, id);
    if (request === undefined) return false;
    this.#tell(request);
    void this.deliver();
    return true;
  }
}

function filesOf(args: Arguments, staged: readonly StagedAttachment[]): OutboxAttachment[] {
  return texts(args, "attachmentIds").flatMap((id) => {
    const file = staged.find(({ attachment_id }) => attachment_id === id);
    if (!file) return [];
    const { name, mime_type, size_bytes, preview_url: url = "" } = file;
    return [{ id, url, name, mime_type, size_bytes }];
  });
}

export const idsIn = (messages: unknown): ReadonlySet<string> =>
  new Set(Array.isArray(messages) ? messages.map((one) => String(record(one).id)) : []);
