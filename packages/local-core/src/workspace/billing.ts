// Credits are counted here, and none are bought: only limits can pause somebody.

import type { BillingStatus } from "@orvane/protocol/records/workspace";
import type { Query } from "../call.ts";
import { text } from "../input.ts";
import { leads, requireRole } from "./access.ts";
import { endOfMonth, memberSpending } from "./spending.ts";

export const getBilling: Query<"billing.get"> = ({ store, account }, args): BillingStatus => {
  const workspaceId = text(args, "workspaceId");
  const role = requireRole(store, workspaceId, account.id);
  const { used, limit, isOver } = memberSpending(store, workspaceId, account.id);
  // `limit` is null for owners and admins, which makes `enabled` false and `member_limit` null.
  // Otherwise amounts are millionths of a credit, written as strings because JSON has no bigint.
  // With a limit of 5 credits and 1,200,000 used, `left` is "3800000"; past the limit it stays
  // "0".
  return {
    enabled: limit !== null,
    plan: "local",
    balance: "0",
    depleted: false,
    member_limit:
      limit === null
        ? null
        : {
            reached: isOver,
            limit: String(limit),
            left: String(isOver ? 0 : limit - used),
            resets_at: endOfMonth(),
          },
    can: { manage_billing: leads(role) },
  };
};
