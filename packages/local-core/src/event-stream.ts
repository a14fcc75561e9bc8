// Everybody who listens hears the events that are for them, in order. Each event has a
// revision of its own: pages drop the second one of a revision.

import type { CoreNews, DomainEvent } from "@orvane/protocol/core-events";
import { type Audience, audienceOf } from "./audience.ts";
import type { Changes, News } from "./changes.ts";
import type { Store } from "./store/store.ts";

type Listener = (eventText: string) => void;
type Hearing = (event: News, audience: Audience) => boolean;

export class EventStream {
  readonly #listeners = new Map<Listener, Hearing>();
  /** Of the state as it was last told. */
  rev = 1;

  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  add(listener: Listener, mayHear: Hearing): void {
    this.#listeners.set(listener, mayHear);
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

  tell(changes: Changes): void {
    for (const event of changes.events) {
      this.rev += 1;
      const { personId: _, ...shown } = event;
      const told: DomainEvent = { rev: this.rev, ...shown };
      const text = JSON.stringify(told);
      const audience = audienceOf(this.#store, event.topic);
      for (const [listener, mayHear] of [...this.#listeners])
        if (mayHear(event, audience)) listener(text);
    }
  }
}
