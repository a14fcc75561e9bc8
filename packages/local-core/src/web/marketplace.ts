// Ready-made teammates to add. They speak the general script.

import { notFound } from "../failure.ts";
import { optionalText } from "../input.ts";
import { requireRole } from "../people.ts";
import { addAgent } from "../teammates/first-workspace.ts";
import type { WebRoutes } from "./routes.ts";

/**
 * Each row is id, name, summary, category and colour. The colour only picks the picture: "blue"
 * gives /avatars/orvane/square-smile-blue.svg, while the avatar's own color stays null.
 */
const entries = [
  ["reviewer", "Reviewer", "Reads your code as a colleague would", "engineering", "blue"],
  ["editor", "Editor", "Cuts a third of every text", "writing", "pink"],
  ["planner", "Planner", "Turns wishes into steps", "work", "mint"],
  ["researcher", "Researcher", "Reads ten pages and tells you one", "work", "purple"],
  ["tutor", "Tutor", "Explains with examples, never with jargon", "learning", "cyan"],
  ["host", "Host", "Prepares meetings and writes down what was decided", "work", "coral"],
].map(([id = "", name = "", summary = "", category = "", color = ""]) => ({
  id,
  kind: "agent",
  name,
  summary,
  category,
  avatar: {
    kind: "image",
    value: `/avatars/orvane/square-smile-${color}.svg`,
    color: null,
  } as const,
}));

/**
 * The tabs come from the entries, so a new category brings its own. A Set keeps the order of first
 * appearance: all, engineering, writing, work, learning.
 */
export const marketplaceRoutes: WebRoutes = {
  "GET api/app/agent-marketplace/config": () => ({
    tabs: [
      { key: "all" },
      ...[...new Set(entries.map(({ category }) => category))].map((key) => ({ key })),
    ],
    default_tab: "all",
  }),
  "GET api/app/agent-marketplace": ({ query }) => {
    // A missing filter and an empty one both mean all; an unknown category simply finds nothing.
    const filter = optionalText(query, "filter") ?? "all";
    // Lower case on both sides makes "TEN" find the Researcher, who reads ten pages. Without a
    // search text this is "", which every string includes, so nothing is filtered out.
    const wanted = (optionalText(query, "q") ?? "").trim().toLowerCase();
    const items = entries.filter(
      ({ category, name, summary }) =>
        (filter === "all" || filter === "" || category === filter) &&
        `${name} ${summary}`.toLowerCase().includes(wanted),
    );
    return { items, next_cursor: null };
  },
  "POST api/app/agent-marketplace/{id}/use": ({ call, workspaceId, ids, body, changes }) => {
    // The request may have named no workspace, in which case nothing has been checked before this
    // point.
    requireRole(call.store, workspaceId, call.account.id);
    // An unknown id ends here, before an agent is made.
    const entry = entries.find(({ id }) => id === ids[0]) ?? notFound("The entry");
    // The name is trimmed and cut to 60 characters; a blank one falls back to the entry's. Summary
    // and picture are handed over at this moment, and the entry's id is not.
    const agent_id = addAgent(
      call.store,
      workspaceId,
      {
        callsign: optionalText(body, "name")?.trim().slice(0, 60) || entry.name,
        tagline: entry.summary,
        description: entry.summary,
        script: "general",
        avatar: entry.avatar,
      },
      { createdBy: call.account.id, now: Date.now() },
    );
    changes.tell(`agents:${workspaceId}`, "agents_changed");
    return { target: { kind: "agent", agent_id } };
  },
};
