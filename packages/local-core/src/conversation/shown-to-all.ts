// The latest messages of groups, and the people of groups and workspaces, as pages get them.
// All who show a group ask for the same at the same moment, when it has changed, and all who
// come in the morning for the same people.

import { getOrMake } from "@orvane/core/get-or-make";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { type ConversationNews, FIRST_MESSAGES } from "@orvane/protocol/conversation-news";
import type { PageQueries } from "@orvane/protocol/core-operations";
import type { GroupMeta } from "@orvane/protocol/records/conversation";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import type { GroupRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { membersOf } from "../workspace/members.ts";
import type { ConversationPlace } from "./access.ts";
import { groupPeople } from "./group-people.ts";
import { toGroupMessages } from "./messages.ts";
import { messagesOf, type Stretch } from "./stretches.ts";

export interface ShownPage {
  readonly messages: readonly GroupMessage[];
  readonly hasOlder: boolean;
}

type MembersAnswer = PageQueries["members.get"]["answer"];

const MOST_KEPT = 100;
/** Hardly two people have gone equally far back. */
const MOST_SHARED = 2 * FIRST_MESSAGES;

export class ShownToAll {
  readonly #pages = new Map<string, ShownPage>();
  readonly #people = new Map<string, GroupMeta["members"]>();
  readonly #members = new Map<string, MembersAnswer>();
  /** The texts of answers that everybody is given alike. */
  readonly #texts = new WeakMap<object, string>();

  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  of(place: ConversationPlace, stretch: Stretch): ShownPage {
    const key = `${place.streamId} ${stretch.length}`;
    const isShared = stretch.end === undefined && stretch.length <= MOST_SHARED;
    const known = isShared && this.#pages.get(key);
    if (known) return known;
    const { rows, hasOlder } = messagesOf(this.#store, place, stretch);
    const page = { messages: toGroupMessages(this.#store, rows), hasOlder };
    if (!isShared) return page;
    if (this.#pages.size >= MOST_KEPT) this.#pages.clear();
    this.#pages.set(key, page);
    return page;
  }

  peopleOf(group: GroupRow): GroupMeta["members"] {
    const key = `group:${group.id}`;
    return getOrMake(this.#people, key, () => groupPeople(this.#store, group));
  }

  membersOf(workspaceId: string): MembersAnswer {
    return getOrMake(this.#members, workspaceId, () => {
      const answer = { members: membersOf(this.#store, workspaceId) };
      this.#texts.set(answer, JSON.stringify(answer));
      return answer;
    });
  }

  /** Undefined for all that has to be written out each time. */
  textOf(answer: unknown): string | undefined {
    return typeof answer === "object" && answer ? this.#texts.get(answer) : undefined;
  }

  forgetAll(): void {
    this.#members.clear();
    this.#people.clear();
    this.#pages.clear();
  }

  /** Forgets the conversation and all its threads. Its people stay when only messages are new. */
  forget(streamId: string, { messages, work }: ConversationNews): void {
    if (work) return;
    const id = containingConversation(streamId);
    if (!messages) this.#people.delete(id);
    for (const key of this.#pages.keys())
      if (containingConversation(key.split(" ", 1)[0] ?? "") === id) this.#pages.delete(key);
  }
}
