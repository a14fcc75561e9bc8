// Everybody who listens hears every event, in order. Each event has a revision of its
// own: pages drop the second one of a revision.

import type { DomainEvent } from "@orvane/protocol/core-protocol";
import type { Changes } from "./changes.ts";

type Listener = (eventText: string) => void;

export class EventStream {
  private readonly listeners = new Set<Listener>();
  /** Of the state as it was last told. */
  rev = 1;

  add(listener: Listener): void {
    this.listeners.add(listener);
  }

  remove(listener: Listener): void {
    this.listeners.delete(listener);
  }

  tell(changes: Changes): void {
    for (const event of changes.events) {
      this.rev += 1;
      const told: DomainEvent = { rev: this.rev, ...event };
      const text = JSON.stringify(told);
      for (const listener of this.listeners) listener(text);
    }
  }
}
