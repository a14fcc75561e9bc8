// What a notice told of can be read without a connection, also where nobody has looked yet. Each
// conversation is asked for once on a connection: what follows there, the service tells by itself.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { NotificationDue } from "@orvane/protocol/core-events";
import { mostOfOne } from "../house-rules.ts";

interface Place {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
}

export class ToldConversations {
  /** Those that wait to be asked for, as their questions name them. */
  readonly #wanted = new Set<string>();
  readonly #followed = new Set<string>();
  #isAsking = false;

  /** Answers false when the connection was lost meanwhile. */
  readonly #ask: (place: string) => Promise<boolean>;

  constructor(ask: (place: string) => Promise<boolean>) {
    this.#ask = ask;
  }

  keep({ workspaceId, convStreamId, conversations = [], message }: NotificationDue): void {
    const here = [convStreamId, message?.convStreamId].flatMap((id): Place[] =>
      id === undefined ? [] : [{ workspaceId, convStreamId: id }],
    );
    for (const place of [...here, ...conversations.slice(0, mostOfOne.openInWindow)]) {
      const asked = JSON.stringify({
        workspaceId: place.workspaceId,
        convStreamId: place.convStreamId,
      });
      if (!this.#followed.has(asked)) this.#wanted.add(asked);
    }
    void this.#askForAll();
  }

  connected(): void {
    this.#followed.clear();
    void this.#askForAll();
  }

  /** One after the other: after a night there may be many. */
  async #askForAll(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    try {
      for (const place of this.#wanted) {
        if (!(await this.#ask(place))) return;
        this.#wanted.delete(place);
        this.#followed.add(place);
        // The service gives up the oldest as well.
        const [oldest = ""] = this.#followed;
        if (this.#followed.size > mostOfOne.openInWindow) this.#followed.delete(oldest);
      }
    } finally {
      this.#isAsking = false;
    }
  }
}
