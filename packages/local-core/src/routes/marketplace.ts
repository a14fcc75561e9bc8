/*
 * Serves the agent marketplace over the web: its tabs, a search over its entries, and the use of
 * an entry in a workspace. Both reads hand on the catalogue's data, and the search comes as one
 * page without a cursor. A use checks the role in the target workspace before it looks up and adds
 * the entry.
 */
import type { MarketplaceConfig, MarketplacePage } from "@orvane/protocol/records/marketplace";
import { notFound } from "../failure.ts";
import { optionalName, optionalText } from "../input.ts";
import { addEntry, findEntry, searchEntries, tabs } from "../teammates/catalogue.ts";
import { requireRole } from "../workspace/access.ts";
import { activeWorkspaceOf } from "../workspace/shell.ts";
import type { WebHandlers } from "./web-request.ts";

export const marketplaceRoutes = {
  "GET /api/app/agent-marketplace/config": (): MarketplaceConfig => ({
    tabs,
    default_tab: "featured",
  }),
  "GET /api/app/agent-marketplace": ({ query }): MarketplacePage => ({
    items: searchEntries(
      optionalText(query, "filter") ?? "",
      optionalText(query, "q") ?? "",
      optionalText(query, "locale") ?? "en",
    ),
    next_cursor: null,
  }),
  "POST /api/app/agent-marketplace/{id}/use": ({ call, workspaceId, params, body, changes }) => {
    const { store, account } = call;
    // Earlier applications name none, and mean the one that the person opened last.
    const target = workspaceId || activeWorkspaceOf(store, account.id);
    requireRole(store, target, account.id);
    const locale = optionalText(body, "locale") ?? "en";
    const entry = findEntry(params.id, locale) ?? notFound("The entry");
    // `||` lets an empty name fall back to the entry's own, as a left-out one does.
    const name = optionalName(body, "name", 80) || entry.name;
    return { target: addEntry(call.core, target, account, entry, { name, locale }, changes) };
  },
} satisfies Partial<WebHandlers>;
