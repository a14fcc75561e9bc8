// The page of one agent: who it is, what to ask it, what it did, and how it runs.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import { MessageSquare, Pencil, Sparkles } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { coreErrorText } from "../../data/errors.ts";
import { unlessGone, useApiQuery } from "../../data/hooks.ts";
import { localModelName, resolveModelId, useModelsQuery } from "../../data/models.ts";
import { useStartAgentSession } from "../../data/open-conversation.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useTopicsQuery, useWorkspaceMembers, useWorkspaceRecord } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Dialog, DialogContent, DialogTitle } from "../../design/dialog.tsx";
import { RuntimeIcon } from "../../design/runtime-icon.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { OfflineBadge } from "../../prose/people/offline-badge.tsx";
import { useComputerName } from "../computers/computer-identity.tsx";
import { AgentActivity } from "./agent-activity.tsx";
import { AgentOverview } from "./agent-overview.tsx";
import { BusyDots } from "./busy-dots.tsx";
import { defaultThinkingLevelFor, useAgentText } from "./models.ts";
import { AgentProfileForm, type FormPart } from "./profile-form.tsx";
import { ProfileSection } from "./profile-section.tsx";

interface AgentProfilePageProps {
  readonly agentId: string;
  readonly atTexts: boolean;
}

/**
 * Shows one of three things: the profile once there is an agent, the skeleton while there is
 * neither agent nor error, and otherwise an alert.
 */
export function AgentProfilePage({ agentId, atTexts }: AgentProfilePageProps) {
  const workspaceId = useWorkspaceId();
  const { t } = useI18n();
  const text = useAgentText();
  const { data, error, isError } = unlessGone(
    useApiQuery("GET /api/app/agents/{id}", { id: agentId, workspaceId }),
  );
  // Asked before isError, so an agent that is at hand is shown even if the query also reports an
  // error.
  if (data?.agent) return <Profile agent={data.agent} atTexts={atTexts} />;
  if (!isError) return <ProfileHeaderSkeleton />;
  // An agent that is not found gets its own title and hint; other errors are put into words by
  // coreErrorText.
  const isUnknown = error?.code === "not_found";
  return (
    <div className={column}>
      <div role="alert" className="rounded-xl border border-destructive/40 px-4 py-3">
        <h1 className="font-medium">{text(isUnknown ? "not_found" : "error_load")}</h1>
        <p className="text-muted-foreground">
          {isUnknown ? t("desktop.state.gone_hint") : coreErrorText(t, error)}
        </p>
      </div>
    </div>
  );
}

/**
 * Shared by the profile, the alert and the skeleton, so the page keeps its width and spacing when
 * one replaces another.
 */
const column = "mx-auto flex max-w-[760px] flex-col gap-7 px-5 @xl:px-6 py-10";

/** Where a local agent runs: on which computer, and what there. */
function useLocalRuntime({ runtime_kind, local_runtime_id, local_agent_driver }: AgentRecord) {
  const isLocal = runtime_kind === "local";
  const { data } = useComputersList(isLocal);
  // For a cloud agent nothing matches, even if a list of computers is there. Computer and program
  // are also undefined while the list loads or when the computer is not in it, so callers have to
  // do without them.
  const computer = data?.computers.find(({ id }) => isLocal && id === local_runtime_id);
  // Looked up within the computer found, since each computer reports its own programs.
  const program = computer?.capabilities.agents.find(({ id }) => id === local_agent_driver);
  return { isLocal, computer, program };
}

/**
 * Names the model for the overview: program and model for a local agent, model and perhaps
 * thinking level for a cloud agent. Undefined means there is nothing to name yet.
 */
function useModelLabel(agent: AgentRecord): string | undefined {
  const { t } = useI18n();
  const { isLocal, program } = useLocalRuntime(agent);
  // Called for local agents too, because React needs the same hooks in each render; the two kinds
  // part only below.
  const catalogue = useModelsQuery(!isLocal);
  if (isLocal) {
    const model = localModelName(t, program, agent.model);
    // Missing parts leave no stray dot: "A" and "B" give "A · B", "B" alone gives "B", and neither
    // gives undefined instead of an empty text.
    return [program?.name, model].filter(Boolean).join(" · ") || undefined;
  }
  const standard = catalogue?.default_model_id;
  // The agent's model is resolved against the workspace's default before the search, as the agent
  // may name none itself.
  const wanted = resolveModelId(agent.model, standard);
  const model = catalogue?.models.find(({ id }) => id === wanted);
  // Covers two cases: a model the catalogue does not have, or not yet, gives undefined, and one
  // without reasoning gives its bare name.
  if (!model?.reasoning) return model?.name;
  const level = agent.thinking_level ?? defaultThinkingLevelFor(agent.model, standard);
  // The level is left out only if the agent sets none and the model picks it itself. A model "M"
  // with no level set and a default of "medium" reads "M (medium)" if it does not pick; with
  // "high" set it reads "M (high)" either way.
  return agent.thinking_level === null && model.picks_level
    ? model.name
    : `${model.name} (${level})`;
}

interface ProfileProps {
  readonly agent: AgentRecord;
  readonly atTexts: boolean;
}

/**
 * Puts the page together and owns the edit dialog. Header and overview only ask for editing
 * through onEdit; the form is drawn here, and only for those who may edit.
 */
function Profile({ agent, atTexts }: ProfileProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const { openSettings } = useWorkbenchActions();
  // Says both whether the dialog is open and where the form begins: undefined is closed. The
  // dialog is opened only by setting a part, so onOpenChange can ignore its argument and just
  // close.
  const [edited, setEdited] = useState<FormPart>();
  // False until the workspace record is there, so the limit is not offered too early.
  const canManageSpending = useWorkspaceRecord()?.can.manage_spending ?? false;
  const { isLocal, computer } = useLocalRuntime(agent);
  const nameOf = useComputerName();
  // Asked for only where the agent runs in the cloud and may be edited; otherwise assets stays
  // undefined unless it is already at hand.
  const { data: assets } = useApiQuery(
    "GET /api/app/agents/{id}/assets",
    { id: agent.id, workspaceId },
    { enabled: agent.can.edit && !isLocal },
  );
  const modelLabel = useModelLabel(agent);
  const budget = agent.monthly_budget_credits;
  // Only null is unlimited; a budget of 0 is shown as "0".
  const budgetLabel = budget === null ? text("page_unlimited") : String(budget);
  // The key of AgentOverview joins agent and atTexts, so a change of either mounts it anew and its
  // state starts over.
  return (
    <article className={column}>
      <ProfileHeader agent={agent} onEdit={() => setEdited("top")} />
      <SuggestedAsks agent={agent} />
      <AgentActivity agent={agent} />
      <AgentOverview
        key={`${agent.id} ${atTexts}`}
        agent={agent}
        atTexts={atTexts}
        assets={assets}
        modelLabel={modelLabel}
        budgetLabel={budgetLabel}
        canSetLimit={canManageSpending && !isLocal}
        onEdit={setEdited}
        computerName={computer && nameOf(computer)}
        onOpenComputer={
          isLocal && agent.local_runtime_id ? () => openSettings("computers") : undefined
        }
      />
      {agent.can.edit && (
        <Dialog open={edited !== undefined} onOpenChange={() => setEdited(undefined)}>
          <DialogContent className="max-h-[90vh] sm:max-w-4xl">
            <DialogTitle>{text("page_edit_profile")}</DialogTitle>
            <AgentProfileForm
              agent={agent}
              canManageSpending={canManageSpending}
              begin={edited ?? "top"}
              onSaved={() => setEdited(undefined)}
            />
          </DialogContent>
        </Dialog>
      )}
    </article>
  );
}

interface ProfileHeaderProps {
  readonly agent: AgentRecord;
  readonly onEdit: () => void;
}

/**
 * Without a tagline, those who may edit get a button that opens the form, and others see nothing.
 * An archived agent keeps its chat button even if it cannot be talked to, under another label;
 * where neither holds, a note takes the place of the button.
 */
function ProfileHeader({ agent, onEdit }: ProfileHeaderProps) {
  const text = useAgentText();
  const startSession = useStartAgentSession();
  const isArchived = agent.archived_at !== null;
  const canEdit = agent.can.edit;
  return (
    <header className="flex flex-wrap items-start @xl:gap-5 gap-4">
      <LargeFace agent={agent} muted={isArchived} />
      <div className="min-w-40 grow basis-0">
        <h1 className="wrap-anywhere font-semibold text-xl">{agent.callsign}</h1>
        {agent.tagline ? (
          <p className="mt-0.5 text-muted-foreground text-sm">{agent.tagline}</p>
        ) : (
          canEdit && (
            <button
              type="button"
              onClick={onEdit}
              className="mt-0.5 text-left text-muted-foreground underline-offset-2 hover:underline"
            >
              {text("page_no_intro")}
            </button>
          )
        )}
        <Facts agent={agent} />
        <div className="mt-4 flex flex-wrap gap-2">
          {agent.can.talk || isArchived ? (
            <Button onClick={() => startSession(agent.id)}>
              <MessageSquare /> {text(isArchived ? "profile_open_chat" : "profile_start_thread")}
            </Button>
          ) : (
            <p className="self-center text-muted-foreground">{text("page_others_computer")}</p>
          )}
          {canEdit && (
            <Button variant="outline" onClick={onEdit}>
              <Pencil /> {text("page_edit_profile")}
            </Button>
          )}
        </div>
      </div>
    </header>
  );
}

/** The face of the lists, drawn larger: its parts keep their proportions. */
function LargeFace({ agent, muted }: { readonly agent: AgentRecord; readonly muted: boolean }) {
  // Scaling does not change the room an element takes, so the outer box grows by the same factor,
  // 20 × 1.2 = 24, and keeps the larger face off its neighbours.
  return (
    <span className="grid @xl:size-24 size-20 shrink-0 place-items-center">
      <span className={mergeClassNames("@xl:scale-120", muted && "opacity-65 grayscale")}>
        <EntityAvatar kind="agent" name={agent.callsign} avatar={agent.avatar} size="xl" />
      </span>
    </span>
  );
}

function Facts({ agent }: Pick<ProfileHeaderProps, "agent">) {
  const { formatDateTime } = useI18n();
  const text = useAgentText();
  const activeWorkspaceId = useWorkspaceId();
  // Undefined if the creator is not among the members; the line then shows the joining date alone.
  const creator = useWorkspaceMembers().find(({ user_id }) => user_id === agent.created_by);
  const topics = useTopicsQuery(activeWorkspaceId, agent.id).data;
  const isArchived = agent.archived_at !== null;
  // An archived agent does not count as busy, even with a session still running.
  const isBusy = !isArchived && topics?.sessions.some(({ running }) => running);
  const { isLocal, computer } = useLocalRuntime(agent);
  // A local agent is named with its computer only once that computer is found and has a name;
  // until then the general label stands.
  const runtime = !isLocal
    ? text("page_pill_cloud")
    : computer?.name
      ? text("page_pill_local_on", { computer: computer.name })
      : text("page_pill_local");
  // Built-in agents name no creator. For others the email steps in where the name is empty.
  const origin = agent.system_owned
    ? text("page_builtin_agent")
    : creator && text("page_created_by", { name: creator.name || creator.email });
  const joined = formatDateTime(agent.created_at, {
    year: "numeric",
    month: "short",
    day: "numeric",
  });
  return (
    <p className="wrap-anywhere mt-2 flex flex-wrap items-center gap-x-2 gap-y-1 text-muted-foreground text-xs">
      {isArchived && <Badge>{text("badge_archived")}</Badge>}
      <Badge>
        <RuntimeIcon kind={agent.runtime_kind} className="size-3" /> {runtime}
      </Badge>
      <OfflineBadge computerId={agent.local_runtime_id} />
      <span>{[origin, text("member_joined", { date: joined })].filter(Boolean).join(" · ")}</span>
      {isBusy && (
        <span className="inline-flex items-center gap-1.5 text-link">
          <BusyDots /> {text("page_busy")}
        </span>
      )}
    </p>
  );
}

/**
 * Repeats the face sizes of the header, so little moves when the agent arrives. It is hidden from
 * screen readers, as the bars say nothing.
 */
function ProfileHeaderSkeleton() {
  const bar = (className: string): ReactNode => <Skeleton className={className} />;
  return (
    <div className={column} aria-hidden="true">
      <div className="flex items-start @xl:gap-5 gap-4">
        {bar("@xl:size-24 size-20 shrink-0 rounded-full")}
        <div className="flex grow flex-col gap-2.5 pt-1">
          {bar("h-6 w-40")}
          {bar("h-4 w-64 max-w-full")}
          {bar("h-4 w-32")}
        </div>
      </div>
      <div className="flex flex-col gap-3">
        {bar("h-4 w-28")}
        {bar("h-32 rounded-xl")}
      </div>
    </div>
  );
}

/**
 * Offers ready-made questions; a click starts a session with that text. The locale is part of the
 * query, so another language asks for other suggestions.
 */
function SuggestedAsks({ agent }: { readonly agent: AgentRecord }) {
  const workspaceId = useWorkspaceId();
  const { locale } = useI18n();
  const text = useAgentText();
  const startSession = useStartAgentSession();
  const canTalk = agent.can.talk;
  const { data, isError } = useApiQuery(
    "GET /api/app/agents/{id}/asks",
    { id: agent.id, workspaceId, query: { locale } },
    { enabled: canTalk },
  );
  const asks = data?.asks;
  // An error hides the whole section, since the page works without it. While loading, asks is
  // undefined and its length is not 0, so the section stays and shows three placeholders.
  if (!canTalk || isError || asks?.length === 0) return null;
  // The text of an ask is also its key, so the texts have to differ from one another.
  return (
    <ProfileSection id="asks" icon={Sparkles} title={text("page_try_title")}>
      <div className="flex flex-wrap gap-2">
        {!asks &&
          ["w-44", "w-40", "w-36"].map((width) => (
            <Skeleton key={width} className={mergeClassNames("h-8 rounded-full", width)} />
          ))}
        {asks?.map((ask) => (
          <button
            key={ask}
            type="button"
            onClick={() => startSession(agent.id, ask)}
            className="rounded-full border bg-card px-3.5 py-1.5 text-left hover:bg-accent/60"
          >
            {ask}
          </button>
        ))}
      </div>
    </ProfileSection>
  );
}
