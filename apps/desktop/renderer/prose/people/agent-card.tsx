/*
 * Draws a trigger that opens a card about an agent: its name and kind, where it runs, its model,
 * and ways to message it or open its profile. Whether the card is open is state of the popover
 * component here, so that an action taken from the card can close it before doing its work. The
 * offline badge and the computer's name both find the computer by the agent's computer_id, through
 * the same hook, and both cope with not finding it.
 */
import { type ReactElement, useState } from "react";
import { localModelName } from "../../data/models.ts";
import type { WorkspaceAgent } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { RoleBadge } from "../../design/badge.tsx";
import { ModelBadge } from "../../design/model-badge.tsx";
import { RuntimeIcon } from "../../design/runtime-icon.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useAgentComputer } from "./agent-computer.ts";
import { OfflineBadge } from "./offline-badge.tsx";
import { ProfileCardLayout, ProfilePopover } from "./profile-popover.tsx";

interface AgentPopoverProps {
  /**
   * These four fields are sure to be there, the others may be missing. The card therefore leaves
   * out a summary or a model that it wasn't given.
   */
  readonly agent: Pick<WorkspaceAgent, "id" | "name" | "avatar" | "runtime_kind"> &
    Partial<WorkspaceAgent>;
  readonly onMessageAgent?: ((agentId: string) => void) | undefined;
  readonly onOpenAgentProfile?: ((agentId: string) => void) | undefined;
  readonly onNavigate?: () => void;
  readonly trigger: ReactElement;
}

export function AgentPopover({
  agent,
  onMessageAgent,
  onOpenAgentProfile,
  onNavigate,
  trigger,
}: AgentPopoverProps) {
  const { t, isAtHome } = useI18n();
  const [open, setOpen] = useState(false);
  const isLocal = agent.runtime_kind === "local";
  // Without a callback this gives undefined, and the layout then leaves the button out instead of
  // showing one that does nothing. With one, the card closes first, then the surroundings hear of
  // it through onNavigate, and the action runs last with the agent's id.
  const action = (run: ((agentId: string) => void) | undefined) =>
    run &&
    (() => {
      setOpen(false);
      onNavigate?.();
      run(agent.id);
    });
  // Only a can_talk of false takes the message button away; an agent that doesn't say keeps it.
  // The offline badge is there only while the card is open, so its lookup doesn't run for each
  // closed card.
  return (
    <ProfilePopover open={open} onOpenChange={setOpen} trigger={trigger}>
      <ProfileCardLayout
        onMessage={agent.can_talk === false ? undefined : action(onMessageAgent)}
        onOpenProfile={action(onOpenAgentProfile)}
        header={
          <>
            <EntityAvatar kind="agent" name={agent.name} avatar={agent.avatar} size={48} />
            <span className="min-w-0">
              <span className="flex items-center gap-2">
                <span className="truncate font-semibold text-sm">{agent.name}</span>
                <RoleBadge kind={agent.runtime_kind} />
                {open && <OfflineBadge computerId={agent.computer_id} />}
              </span>
            </span>
          </>
        }
        body={
          <>
            {agent.summary && <p className="text-muted-foreground">{agent.summary}</p>}
            <dl className="flex flex-col gap-1.5 rounded-lg bg-muted/60 px-3 py-2 empty:hidden [&_dd]:flex [&_dd]:items-center [&_dd]:gap-1.5 [&_dt]:text-muted-foreground [&_svg]:size-3.5">
              {(isLocal || !isAtHome) && (
                <div className="flex justify-between gap-3">
                  <dt>{t("settings.agents.create.runtime_label")}</dt>
                  <dd className="min-w-0">
                    <RuntimeIcon kind={agent.runtime_kind} />
                    {isLocal ? (
                      <ComputerName computerId={agent.computer_id} />
                    ) : (
                      t("settings.agents.profile_runtime_cloud")
                    )}
                  </dd>
                </div>
              )}
              {agent.model_id && (
                <div className="flex justify-between gap-3">
                  <dt>{t("settings.agents.field_model")}</dt>
                  <dd className="min-w-0">
                    <ModelBadge
                      modelId={agent.model_id}
                      label={localModelName(t, undefined, agent.model_id) ?? agent.model_id}
                      size="xs"
                      showLabel
                    />
                  </dd>
                </div>
              )}
            </dl>
          </>
        }
      />
    </ProfilePopover>
  );
}

function ComputerName({ computerId }: { readonly computerId: string | null | undefined }) {
  const { t } = useI18n();
  // Undefined while the list of computers isn't there, and also when the computer is no longer in
  // it. An empty name counts as none too, hence || and not ?? below.
  const name = useAgentComputer(computerId)?.name;
  return <span className="truncate">{name || t("settings.agents.profile_runtime_local")}</span>;
}
