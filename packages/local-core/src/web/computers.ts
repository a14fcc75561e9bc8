// Linked computers and browsers. Only this computer is known, and no program links
// it: what would act on another one says that it is offline or not there.

import type { UserBrowser, UserComputer } from "@orvane/protocol/records/computers";
import { fail, notFound } from "../failure.ts";
import { setComputerFlags, thisComputer } from "../machine.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebHandlers } from "./routes.ts";

/**
 * Shared by every path that would act on a linked computer. It looks at neither the id nor the
 * body, so the answer is the same for any of them.
 */
const offline = () =>
  fail("conflict", "computer_offline", "No computer is linked to this workspace");
/**
 * The list of browsers is always empty, so whatever id is given cannot be in it.
 */
const noBrowser = () => notFound("The browser");

/**
 * Two groups of paths: those under computers speak of the workspace's linked computers, those
 * under me of the caller's own, where this computer is the single entry.
 */
export const computerRoutes = {
  "GET /api/app/computers": ({ call, workspaceId }) => {
    // No role is named, so belonging to the workspace is enough.
    requireRole(call.store, workspaceId, call.account.id);
    return { computers: [] };
  },
  "POST /api/app/computers": offline,
  "PATCH /api/app/computers/{id}": offline,
  "DELETE /api/app/computers/{id}": offline,
  "POST /api/app/computers/{id}/reconnect": offline,
  "POST /api/app/computers/{id}/refresh": offline,
  "POST /api/app/computers/{id}/update": offline,
  "PUT /api/app/computers/{id}/auto-allow": offline,
  "POST /api/app/computers/{id}/agents": offline,
  "DELETE /api/app/computers/{id}/agents/{agentId}": offline,

  "GET /api/app/me/computers": ({ call }): { readonly computers: readonly UserComputer[] } => ({
    computers: [thisComputer(call)],
  }),
  "PATCH /api/app/me/computers/{id}": ({ call, params, body, changes }) => {
    // The id must be checked before the flags are written, because setComputerFlags is not given
    // it and would change this computer whichever one was meant.
    if (params.id !== thisComputer(call).id) notFound("The computer");
    setComputerFlags(call, body, changes);
    // Names the list that shows these flags, so that it counts as changed.
    changes.lists("/api/app/me/computers");
    return {};
  },
  "GET /api/app/me/browsers": (): { readonly browsers: readonly UserBrowser[] } => ({
    browsers: [],
  }),
  "PUT /api/app/me/browsers/{id}/auto-allow": noBrowser,
  "DELETE /api/app/me/browsers/{id}/sites": noBrowser,
  "DELETE /api/app/me/browsers/{id}": noBrowser,
} satisfies Partial<WebHandlers>;
