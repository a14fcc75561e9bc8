// An agent proposes to add a ready-made agent or team. Nothing is created before
// somebody agrees.

import type {
  MarketplaceApproval,
  MarketplaceApprovalNotice,
} from "@orvane/protocol/records/approvals";
import { Store } from "lucide-react";
import type { MouseEvent } from "react";
import { useCoreCommand } from "../data/hooks.ts";
import { resolveLink } from "../data/web-origin.ts";
import { Button } from "../design/button.tsx";
import { useNamespacedT } from "../i18n/provider.tsx";
import type { LinkNavigation } from "../prose/prose-context.ts";
import { useApiResource } from "./actions/api-resource.ts";
import {
  CardFrame,
  OutcomeLine,
  outcomeOf,
  useCardActions,
  Waiting,
} from "./actions/card-frame.tsx";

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
  const which = { id: approval.id, workspaceId };
  const { data, isError, mutate, refetch } = useApiResource(
    "GET /api/app/marketplace-approvals/{id}",
    which,
    { poll: (record) => !record || record.status === "pending" || record.status === "running" },
  );
  // Answered elsewhere: the card shows how.
  const failure = { failed: text("error"), reasons: { already_decided: null } };
  const { execute: approve } = useCoreCommand(
    "POST /api/app/marketplace-approvals/{id}/approve",
    failure,
  );
  const { execute: reject } = useCoreCommand(
    "POST /api/app/marketplace-approvals/{id}/reject",
    failure,
  );
  const { busy, run } = useCardActions<"approve" | "reject">();
  const decide = (action: "approve" | "reject") =>
    void run(action, async () => {
      const result = await (action === "approve" ? approve : reject)(which);
      if (result.ok) mutate(result.data);
      else void refetch();
    });

  const kind = data?.kind ?? approval.kind;
  const outcome = outcomeOf(data?.status);
  return (
    <CardFrame
      icon={<Store />}
      title={text(kind === "group" ? "title_group" : "title_agent", {
        entry: data?.entry ?? approval.entry,
      })}
    >
      {data ? (
        <Details record={data} />
      ) : isError ? (
        <p className="text-muted-foreground">{text("unavailable")}</p>
      ) : (
        <Waiting />
      )}
      {data?.status === "pending" && (
        <div className="flex gap-2">
          <Button
            loading={busy === "approve"}
            disabled={busy !== undefined || data.entry === null}
            onClick={() => decide("approve")}
          >
            {text("add")}
          </Button>
          <Button
            variant="ghost"
            loading={busy === "reject"}
            disabled={busy !== undefined}
            onClick={() => decide("reject")}
          >
            {text("reject")}
          </Button>
        </div>
      )}
      {data?.status === "running" && <Waiting text={text("running")} />}
      {outcome && (
        <div className="flex flex-wrap items-center gap-3">
          <OutcomeLine outcome={outcome} text={text(outcome)} />
          {data?.link && (
            <ConversationLink
              link={data.link}
              label={text(kind === "group" ? "open_group" : "open_chat")}
              workspaceId={workspaceId}
              onNavigateLink={onNavigateLink}
            />
          )}
        </div>
      )}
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
