// An agent proposes to add a ready-made agent or team. Nothing is created before
// somebody agrees.

import type {
  MarketplaceApproval,
  MarketplaceApprovalNotice,
} from "@orvane/protocol/records/approvals";
import { Store } from "lucide-react";
import { resolveLink } from "../data/web-origin.ts";
import { useNamespacedT } from "../i18n/provider.tsx";
import { AppLink } from "../prose/app-link.tsx";
import type { LinkNavigation } from "../prose/prose-context.ts";
import { ApprovalState, DecisionButtons, useApproval } from "./actions/approval.tsx";
import { CardFrame } from "./actions/card-frame.tsx";

interface MarketplaceApprovalCardProps {
  readonly approval: MarketplaceApprovalNotice;
  readonly workspaceId: string;
  readonly onNavigateLink: (navigation: LinkNavigation) => void;
}

/**
 * The notice lets the card draw its title at once; the record that useApproval loads then takes
 * over and brings the state, the details and the link.
 */
export function MarketplaceApprovalCard({
  approval,
  workspaceId,
  onNavigateLink,
}: MarketplaceApprovalCardProps) {
  const text = useNamespacedT("agent-marketplace.approval");
  // This one object drives the whole card: ApprovalState gets it entire, while the buttons use its
  // busy flag and its decide.
  const question = useApproval(
    "marketplace",
    { id: approval.id, workspaceId },
    { failed: text("error"), reasons: { already_decided: null } },
  );
  // Until the record is there data is undefined, so what reads it below needs a fallback or a
  // check.
  const { data, busy, decide } = question;
  // The title's entry falls back in the same way, also when the record's entry is null: the title
  // then keeps the name from the notice while the add button is disabled. Rejecting stays
  // possible.
  const kind = data?.kind ?? approval.kind;
  const link = data?.link ?? "";
  // A link is offered afterwards only if it resolves to a conversation; a target of another kind
  // shows none.
  const target = resolveLink(link, workspaceId);
  return (
    <CardFrame
      icon={<Store />}
      title={text(kind === "group" ? "title_group" : "title_agent", {
        entry: data?.entry ?? approval.entry,
      })}
      asks={data?.status === "pending" && approval.id}
    >
      <ApprovalState
        approval={question}
        unavailable={text("unavailable")}
        running={text("running")}
        outcomeText={(end) => text(end === "stopped" ? "failed" : end)}
        decisions={
          <DecisionButtons
            choices={[
              {
                decision: "once",
                label: text("add"),
                look: "default",
                disabled: data?.entry === null,
              },
              { decision: "reject", label: text("reject"), look: "ghost" },
            ]}
            busy={busy}
            onDecide={(decision) => void decide(decision)}
          />
        }
        afterwards={
          target.kind === "conversation" && (
            <AppLink
              href={link}
              target={target}
              onNavigateLink={onNavigateLink}
              className="font-medium text-link hover:underline"
            >
              {text(kind === "group" ? "open_group" : "open_chat")}
            </AppLink>
          )
        }
      >
        {data && <Details record={data} />}
      </ApprovalState>
    </CardFrame>
  );
}

/**
 * A null entry always differs from the name, so the name is then shown, and the last line says
 * that the entry is gone instead of counting slots. If both are "Writer", the name is left out, as
 * the title has it already.
 */
function Details({ record }: { readonly record: MarketplaceApproval }) {
  const text = useNamespacedT("agent-marketplace.approval");
  const { name, entry, members, slots } = record;
  return (
    <div className="flex flex-col gap-0.5 text-muted-foreground">
      {name !== entry && <p>{text("name", { name })}</p>}
      {members.length > 0 && <p>{text("members", { members: members.join(text("separator")) })}</p>}
      <p>{entry === null ? text("entry_gone") : text("slots", { count: slots })}</p>
    </div>
  );
}
