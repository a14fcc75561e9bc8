// Messages count as read once a window that people look at shows them.

import type { Caller } from "../caller.ts";
import type { CoreBase } from "../core-base.ts";
import type { ConversationPlace } from "./access.ts";
import { markRead, takeBackRead } from "./read-marks.ts";

const READ_MS = 100;

export class ReadWhenSeen {
  readonly #core: CoreBase;
  readonly #waiting = new Set<Caller>();

  constructor(core: CoreBase) {
    this.#core = core;
  }

  /** Once the answer that shows the conversation is out. */
  soon(caller: Caller, { streamId, conversation }: ConversationPlace): void {
    if (conversation.last_seq === 0 || !caller.open.isBeingRead(streamId)) return;
    if (caller.isHere) {
      queueMicrotask(() => this.now(caller));
      return;
    }
    // Many look at the same moment: one step for all of them.
    this.#waiting.add(caller);
    if (this.#waiting.size > 1) return;
    setTimeout(() => {
      const readers = [...this.#waiting];
      this.#waiting.clear();
      this.now(...readers);
    }, READ_MS);
  }

  /** A computer that fell asleep, or lost its line, has shown nothing since. */
  notSince(caller: Caller, since: number): void {
    const core = this.#core;
    const { accountId } = caller;
    this.#waiting.delete(caller);
    if (core.isClosed || accountId === undefined) return;
    const others = [...core.callers].filter(
      (other) => other !== caller && other.accountId === accountId,
    );
    const unseen = [...caller.open.inFront()].filter(
      (id) => !others.some(({ open }) => open.isBeingRead(id)),
    );
    if (unseen.length === 0) return;
    const lastSeen = "SELECT seq FROM messages WHERE created_at <= ? ORDER BY seq DESC LIMIT 1";
    core.attempt(() =>
      core.change((changes) => {
        const seq = core.store.value<number>(lastSeen, since) ?? 0;
        for (const id of unseen) takeBackRead(core.store, accountId, id, seq, changes);
      }),
    );
  }

  now(...callers: readonly Caller[]): void {
    const core = this.#core;
    const readers = core.isClosed ? [] : callers.filter(({ open }) => open.beingRead().size > 0);
    if (readers.length === 0) return;
    core.attempt(() =>
      core.change((changes) => {
        for (const { account, open } of readers)
          for (const id of account ? open.beingRead() : [])
            markRead(core.store, account?.id ?? "", id, changes);
      }),
    );
  }
}
