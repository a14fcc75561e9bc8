// Linked computers and browsers. This computer is linked by the application, and those of a
// service's members by theirs: no request here links one, or reaches into it. Members' computers
// can be renamed and removed.

import type { ComputerRecord, UserComputer } from "@orvane/protocol/records/computers";
import type { Call } from "../call.ts";
import { setAccess } from "../computer/access.ts";
import {
  computerRecord,
  type LinkRow,
  linkById,
  linkOf,
  linkToChange,
} from "../computer/linked-computers.ts";
import type { MemberComputers } from "../computer/member-computers.ts";
import type { LocalPrograms } from "../computer/programs.ts";
import {
  disconnect,
  type HostNeeds,
  setComputerFlags,
  tellHost,
  thisComputer,
} from "../computer/this-computer.ts";
import { fail, notFound } from "../failure.ts";
import { flag, optionalText, requiredName, text } from "../input.ts";
import type { AskNeeds } from "../teammates/approvals.ts";
import { answerAllowed, type DecisionNeeds } from "../teammates/decisions.ts";
import type { UnansweredNeeds } from "../teammates/unanswered.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebHandlers } from "./web-request.ts";

/**
 * Stands as the whole handler for connecting and reconnecting: both end in this conflict, whatever
 * the body says.
 */
const onlyThisOne = () =>
  fail("conflict", "computer_offline", "Only the computer that runs Orvane can be connected");
const noBrowser = () => notFound("The browser");

const NAME_LENGTH = 120;
const DESCRIPTION_LENGTH = 1000;

export interface ComputerRouteNeeds extends HostNeeds, DecisionNeeds, AskNeeds, UnansweredNeeds {
  readonly memberComputers: MemberComputers | undefined;
  readonly programs: LocalPrograms;
}

/** Those that this person connected; without one, everybody's. */
export function computersIn(
  call: Call<Pick<ComputerRouteNeeds, "memberComputers" | "programs">>,
  workspaceId: string,
  ownerId?: string,
): ComputerRecord[] {
  const link = linkOf(call.store, workspaceId);
  // Without `ownerId` the link's owner is compared with itself, so the link counts. With `ownerId`
  // "a" and a link of "b", it is left out. A workspace without a link gives a falsy value here.
  const isWanted = link && (ownerId ?? link.account_id) === link.account_id;
  const others = call.core.memberComputers?.of(call, workspaceId, ownerId) ?? [];
  return [...(isWanted ? [computerRecord(call, link)] : []), ...others];
}

export const computerRoutes = {
  "GET /api/app/computers": ({ call, workspaceId }) => {
    requireRole(call.store, workspaceId, call.account.id);
    return { computers: computersIn(call, workspaceId), can_pair: false };
  },
  "POST /api/app/computers": onlyThisOne,
  "PATCH /api/app/computers/{id}": ({ call, workspaceId, params, body, changes }) => {
    const name = requiredName(body, "name", NAME_LENGTH);
    // A longer description is cut to the limit, not refused. One that wasn't sent stays undefined,
    // and the stored text is then kept below.
    const description = optionalText(body, "description")?.slice(0, DESCRIPTION_LENGTH);
    // Members' computers are tried first. `linkToChange` runs only if none matches, so the id is
    // settled before anything is written, and `member` goes on to decide the table and who is
    // told.
    const member = call.core.memberComputers?.toChange(call, params.id);
    const computer = member ?? linkToChange(call, params.id);
    // A table name can't be a bound parameter, so it is picked from two fixed words, while the
    // request's values are bound. `logo_url` is replaced whenever the body has that key, whatever
    // `optionalText` makes of it; leaving the key out keeps the stored one.
    call.store.run(
      `UPDATE ${member ? "member_computers" : "computers"}
       SET name = ?, description = ?, logo_url = ? WHERE id = ?`,
      name,
      description ?? computer.description,
      Object.hasOwn(body, "logo_url") ? optionalText(body, "logo_url") : computer.logo_url,
      computer.id,
    );
    if (member) changes.lists("/api/app/computers");
    else tellHost(call, workspaceId, changes);
  },
  "DELETE /api/app/computers/{id}": ({ call, workspaceId, params, changes }) => {
    const member = call.core.memberComputers?.toChange(call, params.id);
    // The early return matters: without it, the id of a member's computer would go on to
    // `disconnect`, which is meant for the linked one.
    if (member) {
      call.core.memberComputers?.remove(member);
      changes.lists("/api/app/computers");
      return;
    }
    disconnect(call, params.id, changes);
    tellHost(call, workspaceId, changes);
  },
  "POST /api/app/computers/{id}/reconnect": onlyThisOne,
  "POST /api/app/computers/{id}/refresh": {
    lasts: async ({ call, params }) => {
      // Looked up before the wait, so a request that may not change this computer doesn't start a
      // refresh. The row is read again afterwards, because it may have changed in the meantime.
      const link = linkToChange(call, params.id);
      await call.core.programs.refresh();
      return { computer: computerRecord(call, linkById(call, link.id)) };
    },
  },
  /** The application is the host, and updates itself. */
  "POST /api/app/computers/{id}/update": ({ call, params }) => {
    // The row itself isn't used: the call is here for the checks that come with looking up a link
    // to change.
    linkToChange(call, params.id);
    return { current: call.core.config.version };
  },
  "PUT /api/app/computers/{id}/auto-allow": ({ call, workspaceId, params, body, changes }) => {
    const link = linkById(call, params.id);
    requireOwner(call, link);
    // Anything but a true `enabled` means "ask". The setting is written before `answerAllowed`
    // runs, so that questions still open are judged by the new access and not the old.
    setAccess(call.store, call.account.id, flag(body, "enabled") === true ? "all" : "ask");
    answerAllowed(call, changes);
    tellHost(call, workspaceId, changes);
  },
  "POST /api/app/computers/{id}/agents": {
    lasts: async ({ call, params, body }) => {
      // Ownership comes before the program is added, because this decides what may run on the
      // computer. Leading the workspace isn't enough.
      requireOwner(call, linkById(call, params.id));
      await call.core.programs.add(text(body, "executable"));
    },
  },
  "DELETE /api/app/computers/{id}/agents/{agentId}": ({ call, params, changes }) => {
    linkToChange(call, params.id);
    call.core.programs.remove(params.agentId, changes);
  },

  "GET /api/app/me/computers": ({ call }): { readonly computers: readonly UserComputer[] } => ({
    computers: [thisComputer(call)],
  }),
  "PATCH /api/app/me/computers/{id}": ({ call, params, body, changes }) => {
    // The id must be the one that `thisComputer` reports, since `setComputerFlags` is given no id
    // and couldn't tell that another computer was meant.
    if (params.id !== thisComputer(call).id) notFound("The computer");
    setComputerFlags(call, body, changes);
  },
  "GET /api/app/me/browsers": () => ({ browsers: [], agents_have_browsers: false }),
  "PUT /api/app/me/browsers/{id}/auto-allow": noBrowser,
  "DELETE /api/app/me/browsers/{id}/sites": noBrowser,
  "DELETE /api/app/me/browsers/{id}": noBrowser,
} satisfies Partial<WebHandlers<ComputerRouteNeeds>>;

/** Whoever leads the workspace may rename a computer, but not say what runs on it. */
function requireOwner({ account }: Pick<Call, "account">, link: LinkRow): void {
  // Compares accounts alone and asks for no role, so an owner or admin of the workspace is refused
  // as well unless the link is theirs.
  if (link.account_id !== account.id)
    fail("permission", "forbidden", "Only the computer's owner can allow that");
}
