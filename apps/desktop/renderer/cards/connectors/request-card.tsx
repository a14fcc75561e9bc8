// An agent needs an account, or access to what the account holds. The person finishes
// the step in the browser; the card follows along.

import type { ConnectorRequest, ConnectorRequestNotice } from "@orvane/protocol/records/approvals";
import { Check } from "lucide-react";
import { useCoreCommand } from "../../data/hooks.ts";
import { openWebPage } from "../../data/web-page.ts";
import { Button } from "../../design/button.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { useToast } from "../../design/toast.tsx";
import { type NamespacedText, useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useApiResource } from "../actions/api-resource.ts";
import { CardEnd, CardFrame, useCardActions, useEndAloud } from "../actions/card-frame.tsx";
import { showControls } from "../visible-controls.ts";
import { CONNECTORS_TOPIC, useConnectorErrorText } from "./error-text.ts";
import { ConnectorLogo } from "./logo.tsx";

interface ConnectorRequestCardProps {
  readonly request: ConnectorRequestNotice;
  readonly groupName?: string;
  readonly workspaceId: string;
}

/**
 * Two sources feed the card: the notice it was given, which supplies the names and the kind, and
 * the live record, which supplies the status. Each command writes the record it gets back through
 * mutate, so the card moves on without waiting for the next poll.
 */
export function ConnectorRequestCard({
  request: asked,
  groupName,
  workspaceId,
}: ConnectorRequestCardProps) {
  const { t } = useI18n();
  // The logo, wordsOf and the server hint all read this copy, so title and host pass through
  // showControls in one place. New text should take them from here and not from the notice.
  const request = {
    ...asked,
    // Which one is yet to be chosen: teammates name it in the language they were asked in.
    title: asked.connector === "" ? t("desktop.card.tool_server") : showControls(asked.title),
    host: asked.host && showControls(asked.host),
  };
  const text = useNamespacedT("settings.connectors.card");
  const toast = useToast();
  const errorText = useConnectorErrorText();
  const which = { id: request.id, workspaceId };
  // Polling goes on only while the record is pending, when the person is busy in the browser and
  // the outcome arrives from outside the card.
  const { data, mutate } = useApiResource("GET /api/app/connector-requests/{id}", which, {
    poll: (record) => record?.status === "pending",
    topics: [CONNECTORS_TOPIC],
  });
  const failure = { reasons: errorText };
  const opening = useCoreCommand("POST /api/app/connector-requests/{id}/open", failure);
  const recheck = useCoreCommand("POST /api/app/connector-requests/{id}/recheck", failure);
  const cancelling = useCoreCommand("POST /api/app/connector-requests/{id}/cancel", failure);
  const { busy, run } = useCardActions<"recheck" | "cancel">();

  // A failed command leaves the record as it was and opens no page. The first try, "open again"
  // and retry all come through here, so each asks for a fresh result and uses the address in it.
  const open = async () => {
    const result = await opening.execute(which);
    if (!result.ok) return;
    mutate(result.data.request);
    // The shell hands the address to the system's browser.
    openWebPage(result.data.url);
  };
  const act = (action: "recheck" | "cancel") => () =>
    void run(action, async () => {
      // Both commands answer with the record itself, while opening wraps it as "request" beside
      // the address.
      const result = await (action === "recheck" ? recheck : cancelling).execute(which);
      if (!result.ok) return;
      mutate(result.data);
      // A recheck that is still pending leaves the card looking the same, so the toast is the only
      // sign that the click did something.
      if (action === "recheck" && result.data.status === "pending") toast.message(text("not_yet"));
    });

  // Until the record has loaded the card counts as "requested" and already offers its first
  // button.
  const status = data?.status ?? "requested";
  const words = wordsOf(request, data, groupName, text);
  // Only buttons with an action take part in the busy state: while a recheck runs it alone shows
  // the loading mark, but cancel is disabled too. The buttons that open the page pass no action
  // and stay usable. "Open again" has none either, so its label is compared to give it the quieter
  // look.
  const button = (label: string, onClick: () => void, action?: "recheck" | "cancel") => (
    <Button
      variant={action || label === text("open_again") ? "ghost" : "default"}
      loading={action !== undefined && busy === action}
      disabled={action !== undefined && busy !== undefined}
      onClick={onClick}
    >
      {label}
    </Button>
  );
  const cancel = button(text("cancel"), act("cancel"), "cancel");

  const isOpen = status === "requested" || status === "pending";
  const isGiven = status === "connected" || status === "granted";
  // Stays undefined while the request is open, because wordsOf fills in an outcome even then: a
  // pending record would read "expired".
  const end = isGiven ? text(status, { title: request.title }) : isOpen ? undefined : words.outcome;
  // The status is merely assumed before the record loads, hence the check on data: a request that
  // had already ended isn't first reported as open.
  useEndAloud(data !== undefined && isOpen, end);
  const body = () => {
    switch (status) {
      case "connected":
      case "granted":
        return (
          <CardEnd className="flex items-center gap-1.5 text-success">
            <Check className="size-4 shrink-0" /> {end}
          </CardEnd>
        );
      case "pending":
        return (
          <>
            <p className="flex items-center gap-2 text-muted-foreground">
              <Spinner size={14} /> {text("waiting")}
            </p>
            <div className="flex flex-wrap gap-1">
              {button(text("finished"), act("recheck"), "recheck")}
              {button(text("open_again"), () => void open())}
              {cancel}
            </div>
          </>
        );
      // Retry runs the same open as the first try. With a final outcome both it and the hint about
      // the place are left out.
      case "expired":
      case "cancelled":
      case "error":
        return (
          <>
            <CardEnd className="text-muted-foreground">{end}</CardEnd>
            {!words.isFinal && (
              <>
                {words.placeHint && <p className="text-muted-foreground">{words.placeHint}</p>}
                <div>{button(text("button_retry"), () => void open())}</div>
              </>
            )}
          </>
        );
      default:
        return (
          <>
            <p className="text-muted-foreground">{words.hint}</p>
            <div className="flex flex-wrap gap-2">
              {button(words.action, () => void open())}
              {cancel}
            </div>
          </>
        );
    }
  };
  return (
    <CardFrame
      icon={<ConnectorLogo name={request.connector} title={request.title} />}
      title={words.title}
      hint={
        request.kind === "add_server" && request.host
          ? text("add_server_host", { host: request.host })
          : undefined
      }
      asks={data && status === "requested" && request.id}
    >
      {body()}
    </CardFrame>
  );
}

/**
 * All the words are worked out for every status, and the card picks those it needs.
 */
interface RequestWords {
  readonly title: string;
  readonly hint: string;
  readonly action: string;
  readonly outcome: string;
  /** Nothing is left to try. */
  readonly isFinal: boolean;
  /** Who else may read the account then. */
  readonly placeHint: string | undefined;
}

function wordsOf(
  { kind, title, host }: ConnectorRequestNotice,
  record: ConnectorRequest | undefined,
  groupName: string | undefined,
  text: NamespacedText<"settings.connectors.card">,
): RequestWords {
  // A kind not listed here gets the "connect" words, so the text keys built below always exist in
  // one of four sets: "access" leads to access_title, access_hint and button_access.
  const known = ["access", "reconnect", "add_server"].includes(kind) ? kind : "connect";
  const agent = record?.place?.kind === "agent" ? record.place.name : undefined;
  // Only "connect" has a place hint. The group's name goes before the agent's, which comes from
  // the record and so is unknown until that has loaded.
  const placeHint =
    known !== "connect"
      ? undefined
      : groupName
        ? text("connect_hint_group", { title, group: groupName })
        : agent && text("connect_hint_agent", { title, agent });
  // A cancelled record reads as "cancelled_by_you", whereas an error with the code "access_denied"
  // reads as "cancelled". Other errors read as "failed", and whatever remains as "expired". Only a
  // cancelled "add_server" is final.
  const isRefusal = record?.status === "cancelled";
  const isDenied = record?.status === "error" && record.error_code === "access_denied";
  const isFinal = isRefusal && known === "add_server";
  const outcome = isFinal
    ? "add_server_cancelled"
    : isRefusal
      ? "cancelled_by_you"
      : isDenied
        ? "cancelled"
        : record?.status === "error"
          ? "failed"
          : "expired";
  return {
    title: text(`${known}_title`, { title }),
    hint: placeHint ?? text(`${known}_hint`, { title, host: host ?? title }),
    action: text(`button_${known}`),
    outcome: text(outcome),
    isFinal,
    placeHint,
  };
}
