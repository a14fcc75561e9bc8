// What a transaction changed, told once the disk has it.

import { containingConversation } from "@orvane/protocol/conv-stream-id";
import {
  type CoreEventKind,
  type CoreNews,
  type CoreTopic,
  coreNews,
  type PayloadOf,
} from "@orvane/protocol/core-events";
import type { Hearers } from "./audience.ts";
import type { ConversationRow } from "./store/rows.ts";

/** What is to be told. Without hearers it is for everybody who may see its topic. */
export interface ToldNews {
  readonly news: CoreNews;
  readonly hearers?: Hearers;
}

export class Changes {
  readonly #told = new Map<string, ToldNews>();
  readonly #steps: (() => void)[] = [];
  /** Names, pictures and memberships, which conversations show too. */
  concernsPeople = false;
  /** The workspaces that somebody belongs to, what they are called, or who else is there. */
  concernsWorkspaces = false;

  tell<Kind extends CoreEventKind>(
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    this.#told.set(`${topic} ${kind}`, { news: coreNews(topic, kind, payload) });
  }

  /** What is one person's alone. */
  tellPerson<Kind extends CoreEventKind>(
    personId: string,
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    const news = coreNews(topic, kind, payload);
    this.#told.set(`${topic} ${kind} ${personId}`, { news, hearers: new Set([personId]) });
  }

  /** What several people hear at once, and nobody else. */
  tellPeople<Kind extends CoreEventKind>(
    people: ReadonlySet<string>,
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    if (people.size === 0) return;
    const news = coreNews(topic, kind, payload);
    this.#told.set(`${topic} ${kind} ${this.#told.size} of them`, { news, hearers: people });
  }

  /** A thread's messages show in its group too. */
  conversation(convStreamId: string): void {
    for (const id of new Set([convStreamId, containingConversation(convStreamId)])) {
      this.tell(`conv:${id}`, "conversation_changed", { convStreamId: id });
    }
  }

  draft(personId: string, convStreamId: string, workspaceId: string): void {
    this.tellPerson(personId, `conv:${convStreamId}`, "draft_changed", { convStreamId });
    this.tellPerson(personId, `inbox:${workspaceId}`, "inbox_changed");
  }

  outbox(personId: string, convStreamId: string, workspaceId: string): void {
    this.tellPerson(personId, `conv:${convStreamId}`, "outbox_changed");
    this.tellPerson(personId, `inbox:${workspaceId}`, "inbox_changed");
  }

  /** Of those who see the conversation: a session is its owner's alone. */
  inboxWith({ id, kind, owner_id, peer_id, workspace_id }: ConversationRow): void {
    if (kind === "group") {
      for (const news of [
        coreNews(`inbox:${workspace_id}`, "inbox_changed", []),
        coreNews("list:/api/app/activity", "list_changed", []),
      ])
        this.#told.set(`${news.topic} ${news.kind} ${id}`, { news, hearers: id });
      return;
    }
    for (const personId of [owner_id, peer_id])
      if (personId !== null) this.ownInbox(personId, workspace_id, kind);
  }

  /** What somebody has read, pinned or muted. Topics are lists of sessions alone. */
  ownInbox(personId: string, workspaceId: string, kind?: ConversationRow["kind"]): void {
    this.tellPerson(personId, `inbox:${workspaceId}`, "inbox_changed");
    if (kind === undefined || kind === "session")
      this.tellPerson(personId, `topics:${workspaceId}`, "topics_changed");
    this.tellPerson(personId, "list:/api/app/activity", "list_changed");
  }

  /** Rows and previews. */
  inbox(workspaceId: string): void {
    this.tell(`inbox:${workspaceId}`, "inbox_changed");
    this.tell(`topics:${workspaceId}`, "topics_changed");
    this.lists("/api/app/activity");
  }

  members(workspaceId: string): void {
    this.concernsPeople = true;
    this.concernsWorkspaces = true;
    this.tell(`members:${workspaceId}`, "members_changed");
  }

  agents(workspaceId: string): void {
    this.concernsPeople = true;
    this.tell(`agents:${workspaceId}`, "agents_changed");
  }

  /** What was used, and how far limits reach. */
  spending(workspaceId: string): void {
    this.tell(`billing:${workspaceId}`, "billing_changed");
    this.lists("/api/app/billing/ledger", "/api/app/billing/members");
  }

  /** What it reads, and what it learned by that. */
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

  /** Records of the web interface by the paths that list or show them. */
  lists(...paths: string[]): void {
    for (const path of paths) this.tell(`list:${path}`, "list_changed");
  }

  /** Runs after the commit, and never when there is none. */
  afterwards(step: () => void): void {
    this.#steps.push(step);
  }

  runSteps(): void {
    for (const step of this.#steps) step();
  }

  get events(): Iterable<ToldNews> {
    // Whoever hears it with everybody needn't hear it alone.
    return [...this.#told.values()].filter(
      ({ news: { topic, kind }, hearers }) =>
        hearers === undefined || !this.#told.has(`${topic} ${kind}`),
    );
  }
}
