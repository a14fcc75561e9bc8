// An agent wants to change something in an account, or to use the account where others
// may see what it reads. The card shows the whole call and how far a yes reaches.

import type {
  ConnectorApproval,
  ConnectorApprovalNotice,
} from "@orvane/protocol/records/approvals";
import { ChevronRight } from "lucide-react";
import { useMemo, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useToast } from "../../design/toast.tsx";
import {
  type NamespacedText,
  type PlainRestOf,
  useI18n,
  useNamespacedT,
} from "../../i18n/provider.tsx";
import { useApiResource } from "../actions/api-resource.ts";
import {
  CardFrame,
  OutcomeLine,
  outcomeOf,
  useCardActions,
  Waiting,
} from "../actions/card-frame.tsx";
import { argumentRole, formatToolArguments, summarizeToolArguments } from "./arguments.ts";
import { type OpenFile, ToolArgumentsView } from "./arguments-view.tsx";
import { CONNECTORS_TOPIC, useConnectorErrorText } from "./error-text.ts";
import { ConnectorLogo } from "./logo.tsx";
import { canonicalToolAction, connectorToolLabel, humanizeKey } from "./tool-names.ts";

type Decision = "once" | "account" | "tool" | "reject";

interface ConnectorApprovalCardProps {
  readonly approval: ConnectorApprovalNotice;
  readonly workspaceId: string;
  readonly onOpenFile?: OpenFile | undefined;
}

export function ConnectorApprovalCard({
  approval,
  workspaceId,
  onOpenFile,
}: ConnectorApprovalCardProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const toast = useToast();
  const errorText = useConnectorErrorText();
  const which = { id: approval.id, workspaceId };
  const { data, error, isError, mutate } = useApiResource(
    "GET /api/app/connector-approvals/{id}",
    which,
    { topics: [CONNECTORS_TOPIC] },
  );
  const { execute: approve } = useCoreCommand("POST /api/app/connector-approvals/{id}/approve", {
    reasons: errorText,
  });
  const { execute: reject } = useCoreCommand("POST /api/app/connector-approvals/{id}/reject", {
    reasons: errorText,
  });
  const { busy, run } = useCardActions<Decision>();
  const decide = (decision: Decision) =>
    void run(decision, async () => {
      const result =
        decision === "reject"
          ? await reject(which)
          : await approve({
              ...which,
              ...(decision !== "once" && { body: { remember: decision } }),
            });
      if (!result.ok) return;
      mutate(result.data);
      if (decision === "tool")
        toast.message(text(data?.place?.kind === "group" ? "tool_allowed_group" : "tool_allowed"));
    });

  const labelOf = (action: string) => {
    const key = `actions.${action}`;
    return text.has(key) ? text(key) : undefined;
  };
  const action = canonicalToolAction(data?.tool ?? "", approval.connector);
  const actionLabel = action && labelOf(action);
  const restricted = data?.place?.allowed === false ? data.place : undefined;
  const outcome = outcomeOf(data?.status);
  return (
    <CardFrame
      icon={<ConnectorLogo name={approval.connector} title={approval.title} />}
      title={titleOf(text, approval.title, restricted, actionLabel)}
      hint={
        data && (restricted || !actionLabel)
          ? connectorToolLabel(data.tool, approval.connector, labelOf)
          : undefined
      }
    >
      {data ? (
        <CallDetails
          key={outcome ? "finished" : "open"}
          record={data}
          connector={approval.connector}
          isFinished={outcome !== undefined}
          onOpenFile={onOpenFile}
        />
      ) : isError ? (
        <p className="text-muted-foreground">{errorText(error)}</p>
      ) : (
        <Waiting />
      )}
      {data?.status === "pending" && (
        <Decisions restricted={restricted} busy={busy} onDecide={decide} />
      )}
      {data?.status === "running" && <Waiting text={text("running")} />}
      {outcome && <OutcomeLine outcome={outcome} text={text(outcome)} />}
    </CardFrame>
  );
}

type Place = NonNullable<ConnectorApproval["place"]>;

function titleOf(
  text: NamespacedText<"settings.connectors.approval">,
  title: string,
  place: Place | undefined,
  action: string | undefined,
): string {
  if (place?.kind === "group") return text("group_title", { title, group: place.name });
  if (place) return text("agent_title", { title, agent: place.name });
  return action ? text("title_action", { title, action }) : text("title", { title });
}

interface CallDetailsProps {
  readonly record: ConnectorApproval;
  readonly connector: string;
  readonly isFinished: boolean;
  readonly onOpenFile?: OpenFile | undefined;
}

/** What was decided needs one line; the rest can be unfolded. */
function CallDetails({ record, connector, isFinished, onOpenFile }: CallDetailsProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const { locale } = useI18n();
  const [expanded, setExpanded] = useState(false);
  const { input, tool, account_name: accountName, status } = record;
  const projection = useMemo(
    () => formatToolArguments(input, { connector, tool, accountName, locale }),
    [input, connector, tool, accountName, locale],
  );
  const label = (key: string) => {
    const field = `fields.${argumentRole(key)}`;
    return text.has(field) ? text(field) : humanizeKey(key);
  };
  const { rows, blocks, attachments } = projection;
  if (rows.length + blocks.length + attachments.length === 0) return null;
  const view = (
    <ToolArgumentsView
      projection={projection}
      label={label}
      cardExpired={status === "expired"}
      onOpenFile={onOpenFile}
    />
  );
  if (!isFinished) return view;
  return (
    <>
      <button
        type="button"
        aria-expanded={expanded}
        aria-label={text(expanded ? "collapse" : "expand")}
        onClick={() => setExpanded(!expanded)}
        className="flex min-w-0 items-center gap-1 text-left text-muted-foreground hover:text-foreground"
      >
        <ChevronRight
          className={mergeClassNames(
            "size-3.5 shrink-0 transition-transform",
            expanded && "rotate-90",
          )}
        />
        <span className="truncate">
          {expanded ? text("collapse") : summarizeToolArguments(projection, label)}
        </span>
      </button>
      {expanded && view}
    </>
  );
}

interface DecisionsProps {
  readonly restricted: Place | undefined;
  readonly busy: Decision | undefined;
  readonly onDecide: (decision: Decision) => void;
}

function Decisions({ restricted, busy, onDecide }: DecisionsProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const button = (
    decision: Decision,
    label: PlainRestOf<"settings.connectors.approval.">,
    variant: "default" | "outline" | "ghost" | "link",
  ) => (
    <Button
      variant={variant}
      loading={busy === decision}
      disabled={busy !== undefined}
      className={decision === "tool" ? "ml-auto px-0 text-xs" : undefined}
      onClick={() => onDecide(decision)}
    >
      {text(label)}
    </Button>
  );
  if (!restricted) {
    return (
      <div className="flex flex-wrap gap-2">
        {button("once", "approve", "default")}
        {button("reject", "reject", "ghost")}
        {button("tool", "allow_tool", "link")}
      </div>
    );
  }
  const { kind, name: agent, creator_name: creator } = restricted;
  const isGroup = kind === "group";
  const hint = isGroup ? "group_hint" : creator ? "agent_hint" : "agent_hint_unknown";
  return (
    <>
      <div className="flex flex-wrap gap-2">
        {button("once", "allow_once", "default")}
        {button("account", isGroup ? "allow_always" : "allow_always_agent", "outline")}
        {button("reject", "reject", "ghost")}
      </div>
      <p className="text-warning text-xs">{text(hint, { agent, creator })}</p>
    </>
  );
}
