// Everybody who listens hears the events that are for them, in order. Each event has a
// revision of its own: pages drop the second one of a revision.

import type { CoreNews, DomainEvent } from "@orvane/protocol/core-events";
import { Audiences } from "./audience.ts";
import type { Caller } from "./caller.ts";
import type { Changes } from "./changes.ts";
import type { Store } from "./store/store.ts";

type Listener = (eventText: string) => void;

export class EventStream {
  readonly #listeners = new Map<Listener, Caller>();
  /** Of the state as it was last told. */
  rev = 1;

  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  add(listener: Listener, caller: Caller): void {
    this.#listeners.set(listener, caller);
  }

  remove(listener: Listener): void {
    this.#listeners.delete(listener);
  }

  /** What a service told its account here. */
  retell(event: CoreNews): number {
    this.rev += 1;
    const text = JSON.stringify({ rev: this.rev, ...event });
    for (const listener of [...this.#listeners.keys()]) listener(text);
    return this.rev;
  }

  /** Gives those whose inbox has changed, and with it what they haven't read. */
  tell(changes: Changes): ReadonlySet<Caller> {
    const reached = new Set<Caller>();
    const audiences = new Audiences(this.#store);
    for (const { news, hearers } of changes.events) {
      this.rev += 1;
      const told: DomainEvent = { rev: this.rev, ...news };
      const text = JSON.stringify(told);
      const isUnread = news.kind === "inbox_changed" && !("person" in news.payload);
      for (const [listener, caller] of [...this.#listeners]) {
        if (!caller.mayHear(news, audiences, hearers)) continue;
        if (isUnread) reached.add(caller);
        listener(text);
      }
    }
    return reached;
  }
}
