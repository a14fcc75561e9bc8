// What each window holds open, and how much of it: conversations, threads, and lists of
// them. A person sees what of it stands on the screen of the window with the focus, at the computer
// where they are. A group shows none of its threads: each of them is seen by itself.

import { parseConvStreamId } from "@orvane/protocol/conv-stream-id";
import { FIRST_MESSAGES } from "@orvane/protocol/conversation-news";
import type { NotificationDue } from "@orvane/protocol/core-events";
import { TOPIC_LIMIT } from "@orvane/protocol/core-protocol";
import { putLast } from "@orvane/protocol/put-last";
import { mostOfOne } from "../house-rules.ts";
import type { Stretch } from "./stretches.ts";

interface Held extends Stretch {
  /** The entries of a list, as it was last shown at this length. */
  readonly entries?: ReadonlySet<string>;
}

/** A message that was told while its person looked at the place where it comes. */
interface Arrival {
  readonly seq: number;
  readonly streamId: string;
  /** The latest revision before it. */
  readonly rev: number;
  /** Should they have left by the time it arrives. */
  readonly notice: NotificationDue;
}

export class OpenConversations {
  /** What was opened last stands at the end. */
  readonly #held = new Map<string, Map<string, Held>>();
  /** What stands on the screen of each window that has said so. Any other shows all that it holds. */
  readonly #inSight = new Map<string, ReadonlySet<string>>();
  arrivals: readonly Arrival[] = [];
  focusedWindow: string | null = null;
  /** The person did something at another computer since. */
  isLeft = false;

  /** What the window shows of it: at first so many of the latest entries. */
  open(windowId: string, id: string, firstLength = FIRST_MESSAGES): Stretch {
    const window = this.#held.get(windowId) ?? new Map<string, Held>();
    const held = window.get(id) ?? { length: firstLength };
    putLast(this.#held, windowId, window, mostOfOne.windows);
    putLast(window, id, held, mostOfOne.openInWindow);
    return held;
  }

  /** The entries of a list that the window shows. What comes in pushes none out at the end. */
  list(
    windowId: string,
    id: string,
    firstLength: number,
    latest: (length: number) => readonly string[],
  ): readonly string[] {
    const { length } = this.open(windowId, id, firstLength);
    const before = this.#held.get(windowId)?.get(id)?.entries;
    const entries = latest(length);
    const added = before ? entries.filter((entry) => !before.has(entry)).length : 0;
    const shown = added > 0 ? latest(length + added) : entries;
    this.#held
      .get(windowId)
      ?.set(id, { length: Math.max(length, shown.length), entries: new Set(shown) });
    return shown;
  }

  /** Doubles how much of a list is shown. */
  widen(windowId: string, id: string): void {
    const { length } = this.open(windowId, id);
    this.show(windowId, id, { length: Math.min(length * 2, mostOfOne.shownInList) });
  }

  show(windowId: string, id: string, stretch: Stretch): void {
    this.#held.get(windowId)?.set(id, stretch);
  }

  close(windowId: string, id: string): void {
    this.#held.get(windowId)?.delete(id);
  }

  see(windowId: string, ids: readonly string[]): void {
    const known = ids.slice(0, mostOfOne.openInWindow).filter((id) => id.length <= TOPIC_LIMIT);
    putLast(this.#inSight, windowId, new Set(known), mostOfOne.windows);
  }

  /** Undefined where the window with the focus has never said. */
  get inSight(): ReadonlySet<string> | undefined {
    return this.#inSight.get(this.focusedWindow ?? "");
  }

  holds(id: string): boolean {
    return [...this.#held.values()].some((window) => window.has(id));
  }

  /** Closes the conversation in every window. The answer tells whether any held it. */
  drop(id: string): boolean {
    return [...this.#held.values()].map((window) => window.delete(id)).includes(true);
  }

  closeWindow(windowId: string): void {
    this.#held.delete(windowId);
    this.#inSight.delete(windowId);
    if (this.focusedWindow === windowId) this.focusedWindow = null;
  }

  letGo(): void {
    this.#held.clear();
    this.#inSight.clear();
  }

  /** The conversations that are open in any window. */
  ids(): ReadonlySet<string> {
    return new Set([...this.#held.values()].flatMap((window) => [...window.keys()]).filter(isOne));
  }

  isBeingRead(id: string): boolean {
    return this.beingRead().has(id);
  }

  beingRead(): ReadonlySet<string> {
    return this.isLeft ? new Set() : this.inFront();
  }

  /** Whoever looks at what was said long ago doesn't see what comes. */
  inFront(): ReadonlySet<string> {
    const window = this.focusedWindow === null ? undefined : this.#held.get(this.focusedWindow);
    const { inSight } = this;
    const current = [...(window ?? [])].filter(
      ([id, { end }]) => isOne(id) && end === undefined && inSight?.has(id) !== false,
    );
    return new Set(current.map(([id]) => id));
  }
}

function isOne(id: string): boolean {
  return parseConvStreamId(id) !== undefined;
}
