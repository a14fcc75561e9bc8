// An agent proposes to add a ready-made agent or team. Nothing is created before
// somebody agrees.

import type {
  MarketplaceApproval,
  MarketplaceApprovalNotice,
} from "@orvane/protocol/records/approvals";
import { Store } from "lucide-react";
import type { MouseEvent } from "react";
import { resolveLink } from "../data/web-origin.ts";
import { useNamespacedT } from "../i18n/provider.tsx";
import type { LinkNavigation } from "../prose/prose-context.ts";
import { ApprovalState, DecisionButtons, useApproval } from "./actions/approval.tsx";
import { CardFrame } from "./actions/card-frame.tsx";

interface MarketplaceApprovalCardProps {
  readonly approval: MarketplaceApprovalNotice;
  readonly workspaceId: string;
  readonly onNavigateLink: (navigation: LinkNavigation) => void;
}

export function MarketplaceApprovalCard({
  approval,
  workspaceId,
  onNavigateLink,
}: MarketplaceApprovalCardProps) {
  const text = useNamespacedT("agent-marketplace.approval");
  const question = useApproval(
    "marketplace",
    { id: approval.id, workspaceId },
    { failed: text("error"), reasons: { already_decided: null } },
  );
  const { data, busy, decide } = question;
  const kind = data?.kind ?? approval.kind;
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
          data?.link && (
            <ConversationLink
              link={data.link}
              label={text(kind === "group" ? "open_group" : "open_chat")}
              workspaceId={workspaceId}
              onNavigateLink={onNavigateLink}
            />
          )
        }
      >
        {data && <Details record={data} />}
      </ApprovalState>
    </CardFrame>
  );
}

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

interface ConversationLinkProps {
  readonly link: string;
  readonly label: string;
  readonly workspaceId: string;
  readonly onNavigateLink: (navigation: LinkNavigation) => void;
}

function ConversationLink({ link, label, workspaceId, onNavigateLink }: ConversationLinkProps) {
  const target = resolveLink(link, workspaceId);
  if (target.kind !== "conversation") return null;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    onNavigateLink({ target, openDetached: event.metaKey || event.ctrlKey });
  };
  return (
    <a href={link} onClick={open} className="font-medium text-link hover:underline">
      {label}
    </a>
  );
}
