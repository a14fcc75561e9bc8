// An agent may run on somebody's computer. Whether that computer, the program and
// the model are there decides if it can answer; a notice says what is missing.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { TriangleAlert } from "lucide-react";
import { useComputersList } from "../../data/computers.ts";
import { LOCAL_DEFAULT_MODEL } from "../../data/models.ts";
import { Button } from "../../design/button.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n, useTextsFrom } from "../../i18n/provider.tsx";
import { useProgramDetection } from "./program-detection.ts";

interface IssuePlace {
  /**
   * Stays the id the agent asks for even if no such computer is in the list. It is null when the
   * agent names none.
   */
  readonly computerId: string | null;
  /** Null once the computer was disconnected: no return of it brings the agent back. */
  readonly computerName: string | null;
  /**
   * True for a computer that isn't in the list, as there is no record to deny it.
   */
  readonly canManageComputer: boolean;
}

interface DriverPlace extends IssuePlace {
  /**
   * Empty when the agent names no program.
   */
  readonly driverId: string;
  /**
   * The id stands in when the computer doesn't have the program.
   */
  readonly driverName: string;
}

export type LocalAgentIssue =
  | (IssuePlace & { readonly kind: "computer_offline" })
  | (DriverPlace & { readonly kind: "driver_unavailable"; readonly error: string | null })
  | (DriverPlace & { readonly kind: "model_unavailable"; readonly model: string | null });

type LocalAgent = Pick<
  AgentRecord,
  "runtime_kind" | "local_runtime_id" | "local_agent_driver" | "model"
>;
/**
 * Just the parts the check reads, so a caller can pass less than a whole record.
 */
export type AgentComputer = Pick<ComputerRecord, "id" | "name" | "state" | "capabilities"> & {
  readonly can: Pick<ComputerRecord["can"], "edit">;
};

/**
 * Looks at the computer, then the program, then the model, and returns the first thing missing,
 * because each step reads from the one before. An offline computer is reported as such even if the
 * model is unknown too. Null means that nothing is known to be missing.
 */
export function localAgentIssue(
  agent: LocalAgent | undefined,
  computers: readonly AgentComputer[] | undefined,
): LocalAgentIssue | null {
  // A list that wasn't read yet isn't an empty one: undefined gives null and so no notice, while
  // an empty list gives computer_offline.
  if (agent?.runtime_kind !== "local" || !computers) return null;
  const { local_runtime_id: wantedId, local_agent_driver: wantedDriver, model } = agent;
  const computer = wantedId ? computers.find(({ id }) => id === wantedId) : undefined;
  // Gathered before the checks so that each issue carries it. If the agent wants "gone" and the
  // list has only "c2", this holds the id "gone", a null name and true for canManageComputer.
  const place = {
    computerId: computer?.id ?? wantedId,
    computerName: computer?.name ?? null,
    canManageComputer: computer?.can.edit ?? true,
  };
  // A computer that wasn't found fails here as well and shares the kind of one that is offline.
  // Only the null name tells them apart.
  if (computer?.state !== "online") return { kind: "computer_offline", ...place };
  const driver = wantedDriver
    ? computer.capabilities.agents.find(({ id }) => id === wantedDriver)
    : undefined;
  // A program that isn't found and one that offers no models count as the same issue. Past this
  // point the driver exists and has at least one model.
  if (!driver?.models.length) {
    const driverId = wantedDriver ?? "";
    const driverName = driver?.name ?? driverId;
    const error = driver?.error || null;
    return { kind: "driver_unavailable", ...place, driverId, driverName, error };
  }
  // The default marker is accepted without being in the list, as the program chooses by itself. A
  // null model isn't: with "large" on offer, both null and "small" end in model_unavailable.
  const isKnown = model === LOCAL_DEFAULT_MODEL || driver.models.some(({ id }) => id === model);
  if (model && isKnown) return null;
  return {
    kind: "model_unavailable",
    ...place,
    driverId: driver.id,
    driverName: driver.name,
    model,
  };
}

/** The issue of the agent in view, and what asks for the computers again. */
export function useLocalAgentIssue(agent: AgentRecord | undefined) {
  // The flag is true only for a local agent, and false while there is no agent.
  const { data, refetch } = useComputersList(agent?.runtime_kind === "local");
  const computer = data?.computers.find(({ id }) => id === agent?.local_runtime_id);
  // Looked up apart from the issue, since a program can be fetching whether or not something is
  // missing.
  const program = computer?.capabilities.agents.find(({ id }) => id === agent?.local_agent_driver);
  return {
    issue: localAgentIssue(agent, data?.computers),
    /** The name of its program, while that isn't ready. */
    fetching: program?.fetching ? program.name : undefined,
    refetch,
  };
}

export function FetchingNote({ name }: { readonly name: string }) {
  const { t } = useI18n();
  return (
    <p role="status" className="mb-2 flex items-center gap-2 px-1 text-muted-foreground text-ui">
      <Spinner size={12} />
      {t("settings.threads.local_fetching", { name })}
    </p>
  );
}

function useIssueTexts(issue: LocalAgentIssue): readonly [title: string, body: string] {
  const { t } = useI18n();
  const say = useTextsFrom("settings.threads.local_unavailable_");
  const computer = issue.computerName ?? "";
  // Has to come before the kinds: a computer that is gone also has the kind computer_offline and
  // would otherwise get the text for one that is merely away.
  if (issue.computerName === null)
    return [say("offline_title"), t("desktop.turn_error.computer_gone")];
  if (issue.kind === "computer_offline")
    return [
      say("offline_title"),
      computer ? say("offline_body", { computer }) : say("offline_body_unnamed"),
    ];
  // The name is empty when the agent names no program, and the title then needs a general word.
  if (issue.kind === "driver_unavailable")
    return [say("driver_title", { driver: issue.driverName || "Local agent" }), say("driver_body")];
  return [say("model_title"), say("model_body", { computer, model: issue.model ?? "" })];
}

interface LocalAgentIssueBannerProps {
  readonly issue: LocalAgentIssue;
  readonly canEditAgent: boolean;
  readonly onEditAgent?: (() => void) | undefined;
  /** Windows of one conversation have no settings. */
  readonly onManageComputers?: (() => void) | undefined;
  /**
   * Runs once detect resolves, which it also does when the command's result isn't ok.
   */
  readonly onRefreshed?: () => void;
}

export function LocalAgentIssueBanner({
  issue,
  canEditAgent,
  onEditAgent,
  onManageComputers,
  onRefreshed,
}: LocalAgentIssueBannerProps) {
  const { isDetecting, detect } = useProgramDetection();
  const [title, body] = useIssueTexts(issue);
  const { kind, computerId } = issue;
  const isOffline = kind === "computer_offline";
  // A gone computer is also an offline one, so there is no button to detect programs. What remains
  // is to edit the agent's profile, if that is allowed, and to connect a computer, if a handler
  // was given.
  const isGone = issue.computerName === null;
  const { t } = useI18n();
  const buttonText = useTextsFrom("settings.threads.local_unavailable_");
  return (
    <div
      role="status"
      className="mb-2 flex gap-3 rounded-xl border-warning border-l-3 bg-warning-soft px-4 py-3"
    >
      <TriangleAlert className="mt-0.5 size-4 shrink-0 text-warning" />
      <div className="min-w-0 grow">
        <div className="font-medium">{title}</div>
        <p className="mt-0.5 text-muted-foreground">{body}</p>
        {kind === "driver_unavailable" && issue.error && (
          <p className="mt-1 break-words font-mono text-xs">{issue.error}</p>
        )}
        <div className="mt-2 flex flex-wrap gap-2">
          {!isOffline && issue.canManageComputer && (
            <Button
              size="sm"
              variant="outline"
              disabled={isDetecting}
              onClick={() => computerId && void detect(computerId).then(onRefreshed)}
            >
              {isDetecting && <Spinner size={12} />}
              {buttonText(isDetecting ? "detecting" : "detect_again")}
            </Button>
          )}
          {(kind === "model_unavailable" || isGone) && canEditAgent && onEditAgent && (
            <Button size="sm" variant="outline" onClick={onEditAgent}>
              {isGone ? t("settings.agents.page_edit_profile") : buttonText("edit_agent")}
            </Button>
          )}
          {onManageComputers && (
            <Button size="sm" variant="outline" onClick={onManageComputers}>
              {buttonText(isOffline ? "connect" : "manage_computer")}
            </Button>
          )}
        </div>
      </div>
    </div>
  );
}
