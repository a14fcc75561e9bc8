// What teammates ask before they act. An answer is final.

import { optionalText } from "../input.ts";
import type { ApprovalRecords } from "../teammates/approval-cards.ts";
import { findApproval, readComputerApproval, stopOutliving } from "../teammates/approvals.ts";
import { type DecisionNeeds, decideApproval } from "../teammates/decisions.ts";
import { computerGrants, takeBackGrant } from "../teammates/grants.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

/**
 * Answers the routes for approvals and for the grants that outlast them. `read` and `decide` run
 * once per route while the table is built, and each returns the handler for one kind. The
 * decisions and their effects lie with the teammates' modules, which get the call and, where
 * something is altered, its `changes`.
 */
type Kind = Exclude<keyof ApprovalRecords, "request">;

/**
 * Being generic in the kind, it keeps the record's exact type for each route instead of a union of
 * them.
 */
const read =
  <Asked extends Kind>(kind: Asked) =>
  ({ call, params }: WebRequest<"id">) =>
    findApproval(call, kind, params.id).record;

/**
 * Approving and rejecting differ only in `isApproved`, and `remember` is read for both. It arrives
 * as unknown, so `optionalText` has to check it before it is passed on.
 */
const decide =
  <Asked extends Kind>(kind: Asked, isApproved: boolean) =>
  ({
    call,
    params,
    body,
    changes,
  }: WebRequest<"id", DecisionNeeds> & { body: { remember?: unknown } }) =>
    decideApproval(
      call,
      kind,
      params.id,
      { isApproved, remember: optionalText(body, "remember") },
      changes,
    );

export const approvalRoutes = {
  "GET /api/app/computer-approvals/{id}": ({ call, params }) =>
    readComputerApproval(call, params.id),
  "POST /api/app/computer-approvals/{id}/approve": decide("computer", true),
  "POST /api/app/computer-approvals/{id}/reject": decide("computer", false),
  "POST /api/app/computer-approvals/{id}/stop": ({ call, params, changes }) =>
    stopOutliving(call, params.id, changes),
  "GET /api/app/computer-grants": ({ call, workspaceId }) => ({
    grants: computerGrants(call, workspaceId),
  }),
  "DELETE /api/app/computer-grants/{id}": ({ call, workspaceId, params, changes }) => {
    // The braces keep whatever this returns out of the answer.
    takeBackGrant(call, "computer", workspaceId, params.id, changes);
  },
  "GET /api/app/connector-approvals/{id}": read("connector"),
  "POST /api/app/connector-approvals/{id}/approve": decide("connector", true),
  "POST /api/app/connector-approvals/{id}/reject": decide("connector", false),
  "GET /api/app/marketplace-approvals/{id}": read("marketplace"),
  "POST /api/app/marketplace-approvals/{id}/approve": decide("marketplace", true),
  "POST /api/app/marketplace-approvals/{id}/reject": decide("marketplace", false),
} satisfies Partial<WebHandlers<DecisionNeeds>>;
