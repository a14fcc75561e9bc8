// What a new user finds: four teammates, a group, and a conversation that shows
// what an answer can be.

import { randomUUID } from "node:crypto";
import type { AvatarValue } from "../../../../apps/desktop/shared/records/avatar.ts";
import { addMessage, plainTextOf } from "../conversations.ts";
import type { AccountRow } from "../rows.ts";
import type { Store } from "../store/database.ts";
import { replyTo } from "./replies.ts";

interface Persona {
  readonly callsign: string;
  readonly script: string;
  readonly tagline: string;
  readonly description: string;
  readonly avatar: string;
}

const personas: readonly Persona[] = [
  {
    callsign: "Orvane",
    script: "guide",
    tagline: "Knows her way around and shows you",
    description:
      "Shows new people what this workspace can do, and finds the right teammate for a wish.",
    avatar: "/avatars/orvane/corner-smile-yellow.svg",
  },
  {
    callsign: "Vave",
    script: "writer",
    tagline: "Makes texts shorter and kinder",
    description: "Writes and edits: announcements, answers, pages. Always asks who will read it.",
    avatar: "/avatars/orvane/tee-pink.svg",
  },
  {
    callsign: "Zivu",
    script: "analyst",
    tagline: "Counts only what changes a decision",
    description:
      "Finds the numbers behind a question and draws them so that they can be read at a glance.",
    avatar: "/avatars/orvane/fold-orange.svg",
  },
  {
    callsign: "Zaza",
    script: "engineer",
    tagline: "Builds the smallest thing that works",
    description: "Writes and reviews code, and says beforehand what usually goes wrong.",
    avatar: "/avatars/orvane/arch-blue.svg",
  },
];

export function addAgent(
  store: Store,
  workspaceId: string,
  agent: Omit<Persona, "avatar"> & {
    readonly avatar: AvatarValue | null;
    readonly model?: string | null;
  },
  facts: {
    readonly createdBy: string | null;
    readonly now: number;
    readonly systemOwned?: boolean;
  },
): string {
  const id = randomUUID();
  store
    .prepare(
      `INSERT INTO agents
         (id, workspace_id, callsign, tagline, description, avatar, model, script, system_owned, created_by, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      workspaceId,
      agent.callsign,
      agent.tagline,
      agent.description,
      agent.avatar && JSON.stringify(agent.avatar),
      agent.model ?? null,
      agent.script,
      Number(facts.systemOwned ?? false),
      facts.createdBy,
      facts.now,
    );
  return id;
}

export function furnishWorkspace(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  now: number,
): void {
  const ids = personas.map((persona, index) =>
    addAgent(
      store,
      workspaceId,
      { ...persona, avatar: { kind: "image", value: persona.avatar, color: null } },
      { createdBy: null, now: now + index, systemOwned: persona.script === "guide" },
    ),
  );
  welcomeGroup(store, workspaceId, owner, ids, now);
  exampleSession(store, workspaceId, owner, ids[2] ?? "", now);
  greeting(store, workspaceId, owner, ids[0] ?? "", now);
}

function welcomeGroup(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  ids: readonly string[],
  now: number,
): void {
  const groupId = randomUUID();
  const conversationId = `group:${groupId}`;
  store
    .prepare(
      `INSERT INTO groups (id, workspace_id, name, avatar, visibility, created_by, created_at)
       VALUES (?, ?, 'Everyone', ?, 'public', ?, ?)`,
    )
    .run(
      groupId,
      workspaceId,
      JSON.stringify({ kind: "emoji", value: "👋", color: "#fbe6cf" }),
      owner.id,
      now,
    );
  store
    .prepare(
      "INSERT INTO conversations (id, workspace_id, kind, last_activity_at) VALUES (?, ?, 'group', ?)",
    )
    .run(conversationId, workspaceId, now);
  const say = (index: number, content: string, minutesAgo: number) =>
    addMessage(store, {
      conversationId,
      author: { kind: "agent", id: ids[index] ?? null, name: personas[index]?.callsign ?? "" },
      now: now - minutesAgo * 60_000,
      plainText: content,
      body: { content },
    });
  say(
    0,
    `Welcome, ${owner.name}! This group is for everybody. Write **@** and a name, and that teammate answers here.`,
    6,
  );
  say(1, "I'll take anything that has to be shorter.", 5);
  say(3, "And I'll take anything that has to work.", 4);
}

function session(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  agentId: string,
  title: string,
  now: number,
) {
  const id = `session:${randomUUID()}`;
  store
    .prepare(
      `INSERT INTO conversations (id, workspace_id, kind, owner_id, agent_id, title, last_activity_at)
       VALUES (?, ?, 'session', ?, ?, ?, ?)`,
    )
    .run(id, workspaceId, owner.id, agentId, title, now);
  return id;
}

function exampleSession(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  agentId: string,
  now: number,
): void {
  const question = "How did last week's sign-ups go?";
  const conversationId = session(store, workspaceId, owner, agentId, question, now);
  addMessage(store, {
    conversationId,
    author: { kind: "user", id: owner.id, name: owner.name },
    now: now - 180_000,
    plainText: question,
    body: { blocks: [{ type: "text", text: question }] },
  });
  const reply = replyTo({ script: "analyst" }, { content: question, files: [] });
  const blocks = [{ type: "text", text: reply.text } as const, ...(reply.blocks ?? [])];
  addMessage(store, {
    conversationId,
    author: { kind: "agent", id: agentId, name: "Zivu" },
    now: now - 170_000,
    plainText: plainTextOf(blocks),
    body: { blocks },
  });
}

function greeting(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  agentId: string,
  now: number,
): void {
  const conversationId = session(store, workspaceId, owner, agentId, "Welcome", now);
  const text = `Hello ${owner.name}, and welcome to your workspace.

You have four teammates: **Vave** writes, **Zivu** counts, **Zaza** builds, and I show you around. Write to one of us as you would to a colleague. To begin, try one of these:

- *Make a plan for our next launch*
- *Write a page that announces it*
- *Show me the numbers of last week*`;
  addMessage(store, {
    conversationId,
    author: { kind: "agent", id: agentId, name: "Orvane" },
    now,
    plainText: text,
    body: { blocks: [{ type: "text", text }] },
  });
}
