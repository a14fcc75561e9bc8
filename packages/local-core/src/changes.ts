// What a transaction changed, told once the disk has it.

import { containingConversation } from "@orvane/protocol/conv-stream-id";
import type { ConversationNews, RenamedPerson } from "@orvane/protocol/conversation-news";
import {
  type CoreEventKind,
  type CoreNews,
  type CoreTopic,
  coreNews,
  type PayloadOf,
} from "@orvane/protocol/core-events";
import type { KeptDraft } from "@orvane/protocol/records/drafts";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import type { Hearers } from "./audience.ts";
import { avatarFrom } from "./conversation/messages.ts";
import type { ConversationRow } from "./store/rows.ts";

/** News, and who is to hear it. Without hearers it is for everybody who may see its topic. */
export interface ToldNews {
  readonly news: CoreNews;
  readonly hearers?: Hearers;
}

export class Changes {
  readonly #told = new Map<string, ToldNews>();
  readonly #steps: (() => void)[] = [];
  /** Accounts, names, pictures or memberships have changed, on which everything else depends. */
  concernsPeople = false;
  /** With that, all conversations may have changed that anybody shows. */
  concernsConversations = false;
  /**
   * These people have another name or picture. Conversations that they take part in changed
   * by that alone.
   */
  readonly people = new Map<string, RenamedPerson>();
  /** Somebody has joined or left a workspace, or one has another name. */
  concernsWorkspaces = false;
  /** Somebody has deleted what they wrote or was remembered, and nothing is to bring it back. */
  deletesForGood = false;
  /** All that is new to the others is one more member of a workspace. */
  hasNewcomer = false;

  tell<Kind extends CoreEventKind>(
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    this.#told.set(`${topic} ${kind}`, { news: coreNews(topic, kind, payload) });
  }

  /** Tells what concerns one person alone. */
  tellPerson<Kind extends CoreEventKind>(
    personId: string,
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    const news = coreNews(topic, kind, payload);
    this.#told.set(`${topic} ${kind} ${personId}`, { news, hearers: new Set([personId]) });
  }

  /** Tells one of several news of the same kind, each of which counts. */
  tellAlso<Kind extends CoreEventKind>(
    hearers: Hearers | undefined,
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    if (typeof hearers === "object" && hearers.size === 0) return;
    const news = coreNews(topic, kind, payload);
    this.#told.set(`${topic} ${kind} ${this.#told.size}`, { news, ...(hearers && { hearers }) });
  }

  /** A thread's messages show in its group, too, so that both have changed. */
  conversation(convStreamId: string): void {
    for (const id of new Set([convStreamId, containingConversation(convStreamId)])) {
      this.tell(`conv:${id}`, "conversation_changed", { convStreamId: id });
    }
  }

  /** Says what exactly is new, so that those who show the conversation need not ask for it. */
  conversationNews(convStreamId: string, news: ConversationNews, hearers?: Hearers): void {
    const payload = { convStreamId, ...news };
    this.tellAlso(hearers, `conv:${convStreamId}`, "conversation_changed", payload);
  }

  /** The draft or the files in somebody's composer have changed. */
  composer(personId: string, kept: KeptDraft): void {
    const { convStreamId } = kept;
    this.tellPerson(personId, `conv:${convStreamId}`, "draft_changed", { convStreamId });
    this.tellAlso(new Set([personId]), "drafts", "drafts_changed", { kept });
  }

  /** These people have read the conversation, or can't open it or any of the workspace any more. */
  noticesOver(people: Iterable<string>, workspaceId: string, convStreamId?: string): void {
    const over = { workspaceId, ...(convStreamId !== undefined && { convStreamId }) };
    for (const accountKey of people)
      this.tellAlso(new Set([accountKey]), "notices", "notification_over", { accountKey, ...over });
  }

  outbox(personId: string, convStreamId: string, workspaceId: string): void {
    this.tellPerson(personId, `conv:${convStreamId}`, "outbox_changed");
    this.tellPerson(personId, `inbox:${workspaceId}`, "inbox_changed");
  }

  /** Only those hear of it who see the conversation: a session is its owner's alone. */
  inboxWith({ id, kind, owner_id, peer_id, workspace_id }: ConversationRow): void {
    if (kind === "group") {
      this.tellAlso(id, `inbox:${workspace_id}`, "inbox_changed");
      this.tellAlso(id, "list:/api/app/activity", "list_changed");
      return;
    }
    for (const personId of [owner_id, peer_id])
      if (personId !== null) this.ownInbox(personId, workspace_id, kind);
  }

  /** Somebody has read, pinned or muted a conversation. The list of topics holds sessions alone. */
  ownInbox(personId: string, workspaceId: string, kind?: ConversationRow["kind"]): void {
    this.tellPerson(personId, `inbox:${workspaceId}`, "inbox_changed");
    if (kind === undefined || kind === "session")
      this.tellPerson(personId, `topics:${workspaceId}`, "topics_changed");
    this.tellPerson(personId, "list:/api/app/activity", "list_changed");
  }

  /** The rows of the inbox have changed for everybody, or their previews. */
  inbox(workspaceId: string): void {
    this.tell(`inbox:${workspaceId}`, "inbox_changed");
    this.tell(`topics:${workspaceId}`, "topics_changed");
    this.lists("/api/app/activity");
  }

  members(workspaceId: string): void {
    this.concernsPeople = true;
    this.concernsConversations = true;
    this.concernsWorkspaces = true;
    this.tell(`members:${workspaceId}`, "members_changed");
    // Somebody's computers leave with them.
    this.lists("/api/app/computers");
  }

  newcomer(workspaceId: string, member: MemberRecord): void {
    this.hasNewcomer = true;
    this.#person(workspaceId, member, null);
  }

  /** Somebody has another name or picture. */
  renamed(workspaceId: string, member: MemberRecord, formerName: string): void {
    this.tellAlso(undefined, `inbox:${workspaceId}`, "inbox_changed", { person: member });
    this.lists("/api/app/activity");
    this.#person(workspaceId, member, formerName);
  }

  #person(workspaceId: string, member: MemberRecord, formerName: string | null): void {
    const { user_id: id, name, image } = member;
    this.concernsPeople = true;
    this.tellAlso(undefined, `members:${workspaceId}`, "members_changed", { member });
    this.people.set(id, { id, name, avatar: avatarFrom(image, true), former_name: formerName });
  }

  agents(workspaceId: string): void {
    this.concernsPeople = true;
    this.concernsConversations = true;
    this.tell(`agents:${workspaceId}`, "agents_changed");
  }

  /** Connectors are described in the language of this computer. */
  language(...payload: PayloadOf<"language_changed">): void {
    this.tell("settings", "language_changed", ...payload);
    this.lists("/api/app/connectors");
  }

  /** Somebody has used credits, which brings them closer to their limit. */
  spending(workspaceId: string, personId: string | undefined, agentId?: string | null): void {
    if (personId !== undefined)
      this.tellPerson(personId, `billing:${workspaceId}`, "billing_changed");
    this.lists("/api/app/billing/ledger", "/api/app/billing/members");
    if (agentId) this.lists(`/api/app/agents/${agentId}/assets`);
  }

  /** A file that an agent reads has changed, and with it perhaps what it has learned. */
  agentFile(agentId: string, file: string): void {
    const path = `/api/app/agents/${agentId}`;
    const encoded = file.split("/").map(encodeURIComponent).join("/");
    this.lists(
      `${path}/resources`,
      `${path}/resources/${encoded}`,
      `${path}/assets`,
      `${path}/learnings`,
    );
  }

  /** Records of the web interface have changed, which these paths list or show. */
  lists(...paths: string[]): void {
    for (const path of paths) this.tell(`list:${path}`, "list_changed");
  }

  /** The step runs after the commit. If there is none, it never runs. */
  afterwards(step: () => void): void {
    this.#steps.push(step);
  }

  runSteps(): void {
    for (const step of this.#steps) step();
  }

  get events(): Iterable<ToldNews> {
    // Who is told that all has changed needs no other news of it.
    return [...this.#told.values()].filter((told) => {
      const { topic, kind } = told.news;
      return [told, undefined].includes(this.#told.get(`${topic} ${kind}`));
    });
  }
}
