// What teammates ask before they act. An answer is final.

import { decideApproval, findApproval } from "../teammates/approvals.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

/**
 * The first {id} of the path names the approval, and a missing one becomes "". The caller gets the
 * record alone, not the rest of what findApproval returns.
 */
const read = (kind: string) => (request: WebRequest) =>
  findApproval(request.call, kind, request.ids[0] ?? "").record;

/**
 * The verdict is bound when the table is built, so it comes from the path and never from the body.
 */
const decide = (kind: string, approved: boolean) => (request: WebRequest) =>
  decideApproval(request.call, kind, request.ids[0] ?? "", approved, request.changes);

/**
 * For "computer" this yields "GET api/app/computer-approvals/{id}" and its approve and reject
 * paths.
 */
export const approvalRoutes: WebRoutes = Object.fromEntries(
  ["computer", "marketplace", "connector"].flatMap((kind) => [
    [`GET api/app/${kind}-approvals/{id}`, read(kind)],
    [`POST api/app/${kind}-approvals/{id}/approve`, decide(kind, true)],
    [`POST api/app/${kind}-approvals/{id}/reject`, decide(kind, false)],
  ]),
);
