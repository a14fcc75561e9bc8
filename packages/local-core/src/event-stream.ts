// Everybody who listens hears the events that are for them, in order. Each event has a
// revision of its own: pages drop the second one of a revision.

import type { CoreNews, DomainEvent } from "@orvane/protocol/core-events";
import { Audiences, type Hearers } from "./audience.ts";
import { type Caller, saysWhatIsNew } from "./caller.ts";
import type { Changes } from "./changes.ts";
import type { Store } from "./store/store.ts";

type Listener = (eventText: string) => void;

const HERE = "here";
const personOf = ({ isHere, accountId }: Caller) => (isHere ? HERE : (accountId ?? ""));

export class EventStream {
  readonly #listeners = new Map<Listener, Caller>();
  /**
   * Listeners at other computers, by their account, which never changes. At this computer
   * it may.
   */
  readonly #byPerson = new Map<string, Set<Listener>>();
  /** The revision of the state as it was last told. */
  rev = 1;

  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  add(listener: Listener, caller: Caller): void {
    this.#listeners.set(listener, caller);
    const person = personOf(caller);
    const theirs = this.#byPerson.get(person) ?? new Set();
    this.#byPerson.set(person, theirs.add(listener));
  }

  remove(listener: Listener): void {
    const caller = this.#listeners.get(listener);
    if (!caller) return;
    this.#listeners.delete(listener);
    const person = personOf(caller);
    const theirs = this.#byPerson.get(person);
    theirs?.delete(listener);
    if (theirs?.size === 0) this.#byPerson.delete(person);
  }

  /** What a service told its account here. */
  retell(event: CoreNews): void {
    this.rev += 1;
    const text = JSON.stringify({ rev: this.rev, ...event });
    for (const listener of [...this.#listeners.keys()]) listener(text);
  }

  /** Gives those whose inbox has changed, and with it what they haven't read. */
  tell(changes: Changes): ReadonlySet<Caller> {
    const reached = new Set<Caller>();
    const audiences = new Audiences(this.#store);
    for (const { news, hearers } of changes.events) {
      this.rev += 1;
      const told: DomainEvent = { rev: this.rev, ...news };
      const text = JSON.stringify(told);
      const isUnread =
        news.kind === "inbox_changed" && !("person" in news.payload || "draft" in news.payload);
      for (const listener of this.#near(news, audiences, hearers)) {
        const caller = this.#listeners.get(listener);
        if (!caller?.mayHear(news, audiences, hearers)) continue;
        if (isUnread) reached.add(caller);
        listener(text);
      }
    }
    return reached;
  }

  /**
   * Most news are for a few of a thousand who listen. All others needn't be looked at, but when a
   * conversation has changed as a whole: whoever was shut out has to hear it.
   */
  #near(news: CoreNews, audiences: Audiences, hearers?: Hearers): readonly Listener[] {
    const people =
      hearers !== undefined
        ? audiences.of(hearers)
        : saysWhatIsNew(news) && audiences.ofTopic(news.topic);
    if (!people || people.size >= this.#byPerson.size) return [...this.#listeners.keys()];
    return [HERE, ...people].flatMap((person) => [...(this.#byPerson.get(person) ?? [])]);
  }
}
