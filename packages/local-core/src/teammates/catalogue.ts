// Ready-made teammates, and a team of them. They speak the general script.

import { randomUUID } from "node:crypto";
import type {
  MarketplaceEntry,
  MarketplaceTab,
  MarketplaceTarget,
} from "@orvane/protocol/records/marketplace";
import type { Changes } from "../changes.ts";
import { addSession } from "../conversation/beginnings.ts";
import type { AccountRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { addAgent, freeCallsign } from "../workspace/agents.ts";
import { addGroup, addGroupMember } from "../workspace/groups.ts";

type Tab = "work" | "writing" | "learning";

export const tabs: readonly MarketplaceTab[] = [
  {
    key: "featured",
    icon: "sparkles",
    names: inAllLanguages(
      "Featured",
      "精选",
      "精選",
      "おすすめ",
      "추천",
      "แนะนำ",
      "Destacados",
      "Destaques",
    ),
  },
  {
    key: "work",
    icon: "briefcase",
    names: inAllLanguages("Work", "工作", "工作", "仕事", "업무", "งาน", "Trabajo", "Trabalho"),
  },
  {
    key: "writing",
    icon: "book",
    names: inAllLanguages(
      "Writing",
      "写作",
      "寫作",
      "文章",
      "글쓰기",
      "งานเขียน",
      "Escritura",
      "Escrita",
    ),
  },
  {
    key: "learning",
    icon: "flask",
    names: inAllLanguages(
      "Learning",
      "学习",
      "學習",
      "学び",
      "배움",
      "การเรียนรู้",
      "Aprendizaje",
      "Aprendizado",
    ),
  },
];

function inAllLanguages(...names: readonly string[]): Readonly<Record<string, string>> {
  const codes = ["en", "zh-CN", "zh-HK", "ja", "ko", "th", "es", "pt"];
  return Object.fromEntries(codes.map((code, index) => [code, names[index] ?? ""]));
}

function single(
  id: string,
  tab: Tab,
  name: string,
  description: string,
  picture: string,
  featured = false,
): MarketplaceEntry & { readonly tab: Tab } {
  const avatar = { kind: "image", value: `/avatars/orvane/${picture}.svg`, color: null } as const;
  return { id, tab, kind: "agent", name, description, avatar, model: null, featured, members: [] };
}

const singles = [
  single(
    "researcher",
    "learning",
    "Sol",
    "Reads ten pages and tells you the one that matters",
    "square-smile-purple",
    true,
  ),
  single(
    "host",
    "work",
    "June",
    "Prepares meetings, and writes down what was decided",
    "bar-smile-coral",
    true,
  ),
  single(
    "support",
    "work",
    "Pax",
    "Answers customers as if each were the first today",
    "corner-smile-mint",
  ),
  single(
    "editor",
    "writing",
    "Bo",
    "Cuts a third of every text and keeps the best line",
    "tee-smile-cyan",
  ),
  single(
    "translator",
    "writing",
    "Lumi",
    "Says it in their language, the way they would",
    "fold-smile-mint",
  ),
  single("tutor", "learning", "Kit", "Explains with examples, one at a time", "arch-smile-orange"),
];

const launchTeam: MarketplaceEntry & { readonly tab: Tab } = {
  id: "launch-team",
  tab: "work",
  kind: "group",
  name: "Launch crew",
  description: "June keeps the plan, Bo the words, Pax the people who write back",
  avatar: { kind: "emoji", value: "🚀", color: "#d8e4f8" },
  model: null,
  featured: true,
  members: singles
    .filter(({ id }) => ["host", "editor", "support"].includes(id))
    .map(({ id, name, avatar, model }) => ({ id, name, avatar, model })),
};

const entries = [launchTeam, ...singles];

export function findEntry(id: string): MarketplaceEntry | undefined {
  return entries.find((entry) => entry.id === id);
}

export function searchEntries(tab: string, wanted: string): MarketplaceEntry[] {
  const words = wanted.trim().toLowerCase();
  return entries
    .filter((entry) => tab === "" || (tab === "featured" ? entry.featured : entry.tab === tab))
    .filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(words))
    .map(({ tab: _, ...entry }) => entry);
}

/** Brings an entry into the workspace, under this name. */
export function addEntry(
  store: Store,
  workspaceId: string,
  owner: AccountRow,
  entry: MarketplaceEntry,
  name: string,
  changes: Changes,
): MarketplaceTarget {
  const now = Date.now();
  const add = (member: Pick<MarketplaceEntry, "id" | "name" | "avatar">, callsign: string) => {
    const description = findEntry(member.id)?.description ?? "";
    return addAgent(store, workspaceId, {
      callsign: freeCallsign(store, workspaceId, callsign),
      tagline: description,
      description,
      avatar: member.avatar,
      script: "general",
      createdBy: owner.id,
      now,
    });
  };
  changes.agents(workspaceId);
  changes.inbox(workspaceId);
  changes.lists("/api/app/agents", "/api/app/groups");
  if (entry.kind === "agent") {
    const agent = add(entry, name);
    const sessionId = randomUUID();
    addSession(store, {
      id: `session:${sessionId}`,
      workspaceId,
      ownerId: owner.id,
      agentId: agent.id,
    });
    return { kind: "agent", agent_id: agent.id, session_id: sessionId };
  }
  const group = addGroup(store, {
    workspaceId,
    name,
    avatar: entry.avatar,
    visibility: "private",
    createdBy: owner.id,
    now,
  });
  addGroupMember(store, group.id, "user", owner.id);
  for (const member of entry.members)
    addGroupMember(store, group.id, "agent", add(member, member.name).id);
  return { kind: "group", group_id: group.id };
}
