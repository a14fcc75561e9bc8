// An agent wants to change something in an account, to use the account where others may see
// what it reads, or to reach beyond the conversation. The card shows the whole call and how far
// a yes reaches.

import { cutText } from "@orvane/protocol/cut-text";
import type {
  ConnectorApproval,
  ConnectorApprovalNotice,
} from "@orvane/protocol/records/approvals";
import { humanizeKey } from "@orvane/protocol/tool-words";
import { useMemo, useState } from "react";
import { FoldArrow } from "../../design/fold.tsx";
import { useToast } from "../../design/toast.tsx";
import {
  type NamespacedText,
  type PlainRestOf,
  useI18n,
  useNamespacedT,
} from "../../i18n/provider.tsx";
import {
  ApprovalState,
  type Choice,
  type Decision,
  DecisionButtons,
  DONE_BEFORE,
  doneBefore,
  useApproval,
} from "../actions/approval.tsx";
import { CardFrame } from "../actions/card-frame.tsx";
import { showControls } from "../visible-controls.ts";
import { argumentRole, formatToolArguments, summarizeToolArguments } from "./arguments.ts";
import { type OpenFile, ToolArgumentsView } from "./arguments-view.tsx";
import { useConnectorErrorText } from "./error-text.ts";
import { ConnectorLogo } from "./logo.tsx";
import { canonicalToolAction, connectorToolLabel } from "./tool-names.ts";

interface ConnectorApprovalCardProps {
  readonly approval: ConnectorApprovalNotice;
  readonly workspaceId: string;
  readonly onOpenFile?: OpenFile | undefined;
}

/**
 * The notice gives the id, the connector and a first title; useApproval then brings the full
 * record, and the call and its buttons appear once that is there. A press travels from Decisions
 * through decide to useApproval, and whatever comes back decides between a toast, a fresh question
 * and the finished view.
 */
export function ConnectorApprovalCard({
  approval,
  workspaceId,
  onOpenFile,
}: ConnectorApprovalCardProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const { t } = useI18n();
  const toast = useToast();
  const errorText = useConnectorErrorText();
  // Someone else may have answered first, so "already_decided" gets null in place of an error
  // text.
  const question = useApproval(
    "connector",
    { id: approval.id, workspaceId },
    { reasons: (failure) => (failure.code === "already_decided" ? null : errorText(failure)) },
  );
  const { data, error, outcome, busy } = question;
  // Counts how often an answer left the question open. It is part of the key of Decisions, so each
  // rise mounts the buttons anew.
  const [askedAnew, setAskedAnew] = useState(0);
  // Control characters are made visible, because an invisible one could make a title read as
  // something else.
  const title = showControls(data?.group ?? approval.title);
  const readers = data?.readers;
  const decide = async (decision: Decision) => {
    const decided = await question.decide(decision);
    if (decided && decision === "tool")
      toast.message(text(decided.place?.kind === "group" ? "tool_allowed_group" : "tool_allowed"));
    // No result, or any status but pending, ends here. A question that is still pending after an
    // answer is asked again, and the toast says why: the same was done before, or the readers are
    // now others.
    if (decided?.status !== "pending") return;
    setAskedAnew((times) => times + 1);
    const { before } = decided;
    toast.message(before ? t(DONE_BEFORE, doneBefore(before)) : text("other_readers"));
  };

  // Gives undefined for an action without a translation, so that callers can fall back instead of
  // showing a raw key.
  const labelOf = (action: string) => {
    const key = `actions.${action}`;
    return text.has(key) ? text(key) : undefined;
  };
  // Before the record has loaded, the tool is an empty string here.
  const action = canonicalToolAction(data?.tool ?? "", approval.connector);
  const actionLabel = action && labelOf(action);
  // Set only where the place is explicitly not allowed; an allowed place keeps the ordinary title
  // and hint.
  const restricted = data?.place?.allowed === false ? data.place : undefined;
  // What teammates do by themselves has no connector, and a sentence of its own once it is read.
  const isOwn = approval.connector === "";
  const own = `own.${data?.tool}`;
  // A tool that has no sentence of its own falls back to titleOf.
  const ownTitle = isOwn && text.has(own) ? text(own) : undefined;
  // The hint names the readers first of all. Without them it names the tool, but only where the
  // title doesn't already tell the action. CallDetails gets another key once there is an outcome,
  // so its state starts afresh and the finished call is folded.
  return (
    <CardFrame
      icon={<ConnectorLogo name={approval.connector} title={title} />}
      title={isOwn && !data ? title : (ownTitle ?? titleOf(text, title, restricted, actionLabel))}
      hint={
        readers
          ? `${t(`settings.chat.group_visibility_${readers.visibility}`)} · ${t("workspace.member_count", { count: readers.people })}`
          : data && !ownTitle && (restricted || !actionLabel)
            ? connectorToolLabel(data.tool, approval.connector, labelOf)
            : undefined
      }
      asks={data?.status === "pending" && approval.id}
    >
      <ApprovalState
        approval={question}
        unavailable={errorText(error)}
        running={text("running")}
        outcomeText={(end) => text(end)}
        decisions={
          data && (
            <Decisions
              // What is pressed twice is meant for what stood there first.
              key={`${askedAnew} ${data.before?.count}`}
              record={data}
              busy={busy}
              onDecide={(decision) => void decide(decision)}
            />
          )
        }
      >
        {data && (
          <CallDetails
            key={outcome ? "finished" : "open"}
            record={data}
            connector={approval.connector}
            isFinished={outcome !== undefined}
            onOpenFile={onOpenFile}
          />
        )}
      </ApprovalState>
    </CardFrame>
  );
}

type Place = NonNullable<ConnectorApproval["place"]>;

/**
 * Receives a place only when it is restricted, and then asks about the place instead of the
 * action. Every kind other than "group" is worded as an agent.
 */
function titleOf(
  text: NamespacedText<"settings.connectors.approval">,
  title: string,
  place: Place | undefined,
  action: string | undefined,
): string {
  const name = showControls(place?.name ?? "");
  if (place?.kind === "group") return text("group_title", { title, group: name });
  if (place) return text("agent_title", { title, agent: name });
  return action ? text("title_action", { title, action }) : text("title", { title });
}

interface CallDetailsProps {
  readonly record: ConnectorApproval;
  readonly connector: string;
  readonly isFinished: boolean;
  readonly onOpenFile?: OpenFile | undefined;
}

/** More than any line shows. */
const LONGEST_SUMMARY = 500;

/** What was decided needs one line; the rest can be unfolded. */
function CallDetails({ record, connector, isFinished, onOpenFile }: CallDetailsProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const { locale } = useI18n();
  const [expanded, setExpanded] = useState(false);
  const { input, tool, account_name: accountName, status } = record;
  // Kept between renders, so unfolding doesn't format the arguments again. Both the full view and
  // the one-line summary are made from this projection, and so they can't differ in what they
  // read.
  const projection = useMemo(
    () => formatToolArguments(input, { connector, tool, accountName, locale }),
    [input, connector, tool, accountName, locale],
  );
  // Looks for a label by the argument's role, then by its key, and last makes words of the key
  // itself. Such a key comes from the call, so its control characters are shown.
  const label = (key: string) => {
    const field = `fields.${argumentRole(key) ?? key}`;
    return text.has(field) ? text(field) : showControls(humanizeKey(key));
  };
  const { rows, blocks, attachments } = projection;
  // A call without arguments shows nothing. This return has to stay below the hooks, which React
  // needs in the same order at each render.
  if (rows.length + blocks.length + attachments.length === 0) return null;
  const view = (
    <ToolArgumentsView
      projection={projection}
      label={label}
      cardExpired={status === "expired"}
      onOpenFile={onOpenFile}
    />
  );
  // While the question is open the arguments are never folded, so nobody has to unfold them to see
  // what a yes allows.
  if (!isFinished) return view;
  // The summary is cut before its control characters are spelled out, so a mark such as [U+200D]
  // can't be cut in two. The arrow has a label only while folded, since the open button already
  // reads as "collapse".
  return (
    <>
      <button
        type="button"
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
        className="flex min-w-0 items-center gap-1 text-left text-muted-foreground hover:text-foreground"
      >
        <FoldArrow
          {...(!expanded && { role: "img", "aria-label": text("expand") })}
          open={expanded}
          className="size-3.5"
        />
        <span className="truncate">
          {expanded
            ? text("collapse")
            : showControls(cutText(summarizeToolArguments(projection, label), LONGEST_SUMMARY))}
        </span>
      </button>
      {expanded && view}
    </>
  );
}

interface DecisionsProps {
  readonly record: ConnectorApproval;
  /**
   * The decision that is on its way, or undefined when none is.
   */
  readonly busy: Decision | undefined;
  readonly onDecide: (decision: Decision) => void;
}

/**
 * Asks one of two questions. In a restricted place it is whether the account may be used there,
 * once or lastingly; otherwise it is whether this call may run, with an offer to allow the tool
 * from then on.
 */
function Decisions({ record: { place, covers, reach }, busy, onDecide }: DecisionsProps) {
  const text = useNamespacedT("settings.connectors.approval");
  const isRestricted = place?.allowed === false;
  // Marks the choices that the hint explains: in a restricted place both ways of saying yes,
  // elsewhere only "tool".
  const choice = (
    decision: Decision,
    label: PlainRestOf<"settings.connectors.approval.">,
    look: Choice["look"],
  ): Choice => ({
    decision,
    label: text(label),
    look,
    isExplained: isRestricted ? decision !== "reject" : decision === "tool",
  });
  const isGroup = place?.kind === "group";
  // Without a place all three are undefined, and the empty object keeps the destructuring from
  // throwing.
  const { name: agent, creator_name: creator, changed_by: person } = place ?? {};
  // Whoever changed the agent counts before its creator: with both known the text is
  // "agent_changed_hint", and with neither it is "agent_hint_unknown".
  const agentHint = person ? "agent_changed_hint" : creator ? "agent_hint" : "agent_hint_unknown";
  // Outside a restricted place the hint tells what allowing the tool covers. With reach set that
  // choice isn't offered, so its hint is dropped as well.
  const hint = isRestricted
    ? text(isGroup ? "group_hint" : agentHint, { agent, creator, person })
    : !reach && covers && text(`covers_${covers}`);
  // "account" is offered only in a restricted place and "tool" only outside one, while "once" and
  // "reject" are in both lists.
  const choices = isRestricted
    ? [
        choice("once", "allow_once", "default"),
        choice("account", isGroup ? "allow_always" : "allow_always_agent", "outline"),
        choice("reject", "reject", "ghost"),
      ]
    : [
        choice("once", "approve", "default"),
        choice("reject", "reject", "ghost"),
        ...(reach ? [] : [choice("tool", "allow_tool", "link")]),
      ];
  const look = isRestricted ? "text-warning" : "text-muted-foreground";
  // Where hint is empty or false no paragraph is made, and the buttons stand alone.
  return (
    <DecisionButtons
      choices={choices}
      reach={hint && <p className={`${look} text-xs`}>{hint}</p>}
      busy={busy}
      onDecide={onDecide}
    />
  );
}
