// Nothing is paid for here: no credits are counted, and none can run out.

import type { BillingStatus } from "@orvane/protocol/records/workspace";
import type { Query } from "../call.ts";
import { text } from "../input.ts";
import { leads, requireRole } from "./access.ts";

export const getBilling: Query<"billing.get"> = ({ store, account }, args): BillingStatus => {
  const role = requireRole(store, text(args, "workspaceId"), account.id);
  return {
    enabled: false,
    plan: "local",
    balance: "0",
    depleted: false,
    member_limit: null,
    can: { manage_billing: leads(role) },
  };
};
