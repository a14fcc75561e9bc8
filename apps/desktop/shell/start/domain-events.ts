// The changes that the core and the shell itself report. The shell does its own part
// first, then the pages hear of it. The core may speak before those who listen
// exist: what they miss they ask for.

import { EventEmitter } from "node:events";
import type { CoreEventKind, CoreEvents, DomainEvent } from "@orvane/protocol/core-events";

/** These tell the shell alone what to show outside its windows. */
const shellOnly: ReadonlySet<CoreEventKind> = new Set<CoreEventKind>([
  "badge_changed",
  "files_moved",
  "notification_due",
  "notification_over",
  "window_wanted",
]);

export class DomainEvents {
  readonly #reactions = new EventEmitter();
  #toPages = (_event: DomainEvent) => {};

  on<Kind extends CoreEventKind>(kind: Kind, react: (payload: CoreEvents[Kind]) => void): void {
    this.#reactions.on(kind, react);
  }

  forwardTo(pages: (event: DomainEvent) => void): void {
    this.#toPages = pages;
  }

  readonly handle = (event: DomainEvent): void => {
    try {
      this.#reactions.emit(event.kind, event.payload);
    } catch (error) {
      // The pages must hear of the change all the same.
      console.error("[Main] the shell's own step failed:", event.kind, error);
    }
    if (!shellOnly.has(event.kind)) this.#toPages(event);
  };
}
