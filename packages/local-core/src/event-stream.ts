// Everybody who listens hears the events that are for them, in order. Each event has a revision of its
// own: pages drop the second one of a revision.

import type { DomainEvent } from "@orvane/protocol/core-protocol";
import type { News } from "./caller.ts";
import type { Changes } from "./changes.ts";

type Listener = (eventText: string) => void;

export class EventStream {
  private readonly listeners = new Map<Listener, (event: News) => boolean>();
  /** Of the state as it was last told. */
  rev = 1;

  add(listener: Listener, mayHear: (event: News) => boolean): void {
    this.listeners.set(listener, mayHear);
  }

  remove(listener: Listener): void {
    this.listeners.delete(listener);
  }

  /** What a service told its account here. */
  retell(event: Omit<DomainEvent, "rev">): number {
    this.rev += 1;
    const text = JSON.stringify({ rev: this.rev, ...event });
    for (const listener of [...this.listeners.keys()]) listener(text);
    return this.rev;
  }

  tell(changes: Changes): void {
    for (const event of changes.events) {
      this.rev += 1;
      const { personId: _, ...shown } = event;
      const told: DomainEvent = { rev: this.rev, ...shown };
      const text = JSON.stringify(told);
      for (const [listener, mayHear] of [...this.listeners]) if (mayHear(event)) listener(text);
    }
  }
}
