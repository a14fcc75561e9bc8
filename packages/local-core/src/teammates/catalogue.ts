// Ready-made teammates, and a team of them. They speak the general script.

import { randomUUID } from "node:crypto";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type {
  MarketplaceEntry,
  MarketplaceTab,
  MarketplaceTarget,
} from "@orvane/protocol/records/marketplace";
import { nameFilter } from "@orvane/protocol/search-text";
import type { Changes } from "../changes.ts";
import { addSession } from "../conversation/beginnings.ts";
import type { CoreBase } from "../core-base.ts";
import { requireRoomFor } from "../house-rules.ts";
import { type AccountRow, toStored } from "../store/rows.ts";
import { addAgent, freeCallsign } from "../workspace/agents.ts";
import { addGroup, addGroupMember } from "../workspace/groups.ts";
import { say, spokenLocales } from "./spoken/spoken.ts";

/**
 * Featured is left out on purpose: an offer has one tab of its own here, and the `featured` flag
 * can show it under that heading as well.
 */
type Tab = "work" | "writing" | "learning";

/**
 * The names in all spoken locales are worked out once, when the module loads, so each key needs
 * its `tab.` line in the script.
 */
const tab = (key: "featured" | Tab, icon: MarketplaceTab["icon"]): MarketplaceTab => ({
  key,
  icon,
  names: Object.fromEntries(spokenLocales.map((locale) => [locale, say(locale, `tab.${key}`)])),
});

export const tabs: readonly MarketplaceTab[] = [
  tab("featured", "sparkles"),
  tab("work", "briefcase"),
  tab("writing", "book"),
  tab("learning", "flask"),
];

interface Offer {
  /**
   * The id does three jobs: teams name their members by it, `findEntry` looks offers up by it, and
   * `offer.` plus the id is the script key of the description.
   */
  readonly id:
    | "researcher"
    | "host"
    | "support"
    | "editor"
    | "translator"
    | "tutor"
    | "launch-team";
  readonly tab: Tab;
  /** A team has its own in every language. */
  readonly name?: string;
  readonly avatar: AvatarValue;
  readonly featured?: true;
  /**
   * Its presence, not the id, is what makes an entry a group rather than an agent.
   */
  readonly members?: readonly Offer["id"][];
}

const face = (name: string): AvatarValue => ({
  kind: "image",
  value: `/avatars/orvane/${name}.svg`,
  color: null,
});

/**
 * The order counts: search results and the members of a team both come out in it.
 */
const offers: readonly Offer[] = [
  {
    id: "launch-team",
    tab: "work",
    avatar: { kind: "emoji", value: "📣", color: "#fbe6cf" },
    featured: true,
    members: ["host", "support", "editor"],
  },
  {
    id: "researcher",
    tab: "learning",
    name: "Sol",
    avatar: face("square-smile-purple"),
    featured: true,
  },
  { id: "host", tab: "work", name: "June", avatar: face("bar-smile-coral"), featured: true },
  { id: "support", tab: "work", name: "Pax", avatar: face("corner-smile-mint") },
  { id: "editor", tab: "writing", name: "Bo", avatar: face("tee-smile-cyan") },
  { id: "translator", tab: "writing", name: "Lumi", avatar: face("fold-smile-mint") },
  { id: "tutor", tab: "learning", name: "Kit", avatar: face("arch-smile-orange") },
];

function entryOf(offer: Offer, locale: string): MarketplaceEntry {
  // The fallback is the launch team's name, whichever offer lacks one, so a second team would need
  // a name line of its own.
  const { id, name = say(locale, "offer.launch-team.name"), avatar, featured = false } = offer;
  // Filtering the offers puts members in the order of that list, not of `members`. An offer
  // without members gets an empty list.
  const members = offers.filter((one) => offer.members?.includes(one.id));
  return {
    id,
    kind: offer.members ? "group" : "agent",
    name,
    avatar,
    model: null,
    featured,
    description: say(locale, `offer.${id}`),
    members: members.map((member) => ({
      id: member.id,
      name: member.name ?? "",
      avatar: member.avatar,
      model: null,
    })),
  };
}

export function findEntry(id: string, locale: string): MarketplaceEntry | undefined {
  const offer = offers.find((one) => one.id === id);
  return offer && entryOf(offer, locale);
}

/**
 * An empty tab lets every offer through, and an unknown one none. "work" gives launch-team, host
 * and support; "featured" goes by the flag and gives launch-team, researcher and host.
 */
export function searchEntries(tab: string, wanted: string, locale: string): MarketplaceEntry[] {
  const isWanted = nameFilter(wanted);
  return offers
    .filter((offer) => tab === "" || (tab === "featured" ? offer.featured : offer.tab === tab))
    .map((offer) => entryOf(offer, locale))
    .filter(({ name, description }) => isWanted(name, description));
}

/** Brings an entry into the workspace, under this name. */
export function addEntry(
  core: Pick<CoreBase, "config" | "store">,
  workspaceId: string,
  owner: AccountRow,
  entry: MarketplaceEntry,
  { name, locale }: { readonly name: string; readonly locale: string },
  changes: Changes,
): MarketplaceTarget {
  const { store } = core;
  // Room is asked for before anything is written. A group needs it on both counts, as its members
  // become agents too.
  requireRoomFor(core, "agents", owner.id);
  if (entry.kind === "group") requireRoomFor(core, "groups", owner.id);
  const now = Date.now();
  const add = (member: Pick<MarketplaceEntry, "id" | "name" | "avatar">, callsign: string) => {
    // Members carry no description of their own, so it is looked up by id in the language of
    // whoever adds them.
    const description = findEntry(member.id, locale)?.description ?? "";
    return addAgent(store, {
      workspace_id: workspaceId,
      callsign: freeCallsign(store, workspaceId, callsign),
      tagline: description,
      description,
      avatar: toStored(member.avatar),
      script: "general",
      created_by: owner.id,
      created_at: now,
    });
  };
  changes.agents(workspaceId);
  changes.inbox(workspaceId);
  changes.lists("/api/app/agents", "/api/app/groups", `/api/app/views/member/${owner.id}`);
  if (entry.kind === "agent") {
    const agent = add(entry, name);
    // The row is stored under `session:` plus this id, while the caller gets the bare id back.
    const sessionId = randomUUID();
    addSession(store, {
      id: `session:${sessionId}`,
      workspace_id: workspaceId,
      owner_id: owner.id,
      agent_id: agent.id,
    });
    return { kind: "agent", agent_id: agent.id, session_id: sessionId };
  }
  const group = addGroup(store, {
    workspace_id: workspaceId,
    name,
    avatar: toStored(entry.avatar),
    visibility: "private",
    created_by: owner.id,
    created_at: now,
  });
  addGroupMember(store, group.id, "user", owner.id);
  // Each member becomes a new agent under its own name, and the chosen name goes to the group
  // alone: the launch team brings June, Pax and Bo, in that order.
  for (const member of entry.members)
    addGroupMember(store, group.id, "agent", add(member, member.name).id);
  return { kind: "group", group_id: group.id };
}
