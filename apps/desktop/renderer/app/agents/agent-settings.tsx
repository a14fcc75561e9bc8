// The settings of one agent, in a dialog over whatever the workbench shows.

import { ChevronLeft, Files, type LucideIcon, TriangleAlert, UserRound } from "lucide-react";
import { useState } from "react";
import { coreErrorText } from "../../data/errors.ts";
import { unlessGone, useApiQuery } from "../../data/hooks.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useWorkspaceRecord } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Dialog, DialogContent, DialogTitle } from "../../design/dialog.tsx";
import { Problem } from "../../design/field.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentFilesPanel } from "./agent-files.tsx";
import { AgentDangerZone } from "./danger-zone.tsx";
import { useAgentText } from "./models.ts";
import { AgentProfileForm } from "./profile-form.tsx";

/**
 * Each name is also part of a text key, `settings_${tab}_title`. A new tab needs that text, a row
 * in `tabs` and a panel of its own in `AgentSettings`.
 */
type Tab = "profile" | "files" | "danger";

/**
 * The order here is the order of the buttons on screen.
 */
const tabs: readonly { readonly tab: Tab; readonly icon: LucideIcon }[] = [
  { tab: "profile", icon: UserRound },
  { tab: "files", icon: Files },
  { tab: "danger", icon: TriangleAlert },
];

interface AgentSettingsProps {
  readonly agentId: string;
  readonly onClose: () => void;
}

/**
 * Gets its agent by id and shows the tabs only to somebody who may edit it. Every other state
 * shares one small page with a way back, so the dialog can be left while the agent loads or after
 * loading has failed.
 */
function AgentSettings({ agentId, onClose }: AgentSettingsProps) {
  const workspaceId = useWorkspaceId();
  const { t } = useI18n();
  const text = useAgentText();
  // Undefined as long as there is no workspace record. The comparison with owner and admin then
  // fails, and the form is told that spending can't be managed.
  const role = useWorkspaceRecord()?.role;
  const { data, error, isError } = unlessGone(
    useApiQuery("GET /api/app/agents/{id}", { id: agentId, workspaceId }),
  );
  const [active, setActive] = useState<Tab>("profile");
  const agent = data?.agent;
  // Without an agent `can.edit` is undefined, so this one test covers loading, failure and a
  // missing right. Inside, the agent is asked about first: a record that is there means the right
  // is missing, even if an error is set too. Below this block the agent is known to exist.
  if (!agent?.can.edit) {
    return (
      <div className="mx-auto flex w-full max-w-[920px] flex-col items-start gap-4">
        <Button variant="ghost" onClick={onClose}>
          <ChevronLeft /> {text("profile_back")}
        </Button>
        {agent ? (
          <div className="rounded-xl border px-4 py-3">
            <h2 className="font-medium">{text("settings_not_yours_title")}</h2>
            <p className="text-muted-foreground">{text("settings_not_yours")}</p>
          </div>
        ) : isError ? (
          <Problem text={coreErrorText(t, error, text("error_load"))} />
        ) : (
          ["h-9 w-2/3", "h-9 w-full", "h-32 w-full"].map((size) => (
            <Skeleton key={size} className={size} />
          ))
        )}
      </div>
    );
  }
  // All three panels stay mounted and the inactive ones are merely hidden, so what is typed in the
  // profile survives a look at the files. Unmounting them on a change of tab would lose their
  // local state. React applies `autoFocus` on mount only, so focus starts on the profile button
  // and later clicks are left alone.
  return (
    <div className="@container w-full">
      <div className="flex @2xl:flex-row flex-col gap-6">
        <div className="flex @2xl:w-52 shrink-0 flex-col gap-4">
          <button
            type="button"
            aria-label={text("profile_back")}
            onClick={onClose}
            className="flex items-center gap-2 rounded-lg py-1.5 pr-2 text-left hover:bg-accent/60"
          >
            <ChevronLeft className="size-4 shrink-0 text-muted-foreground" />
            <EntityAvatar kind="agent" name={agent.callsign} avatar={agent.avatar} />
            <span className="min-w-0">
              <span className="block truncate font-medium">{agent.callsign}</span>
              <span className="block text-muted-foreground text-xs">
                {text("profile_settings")}
              </span>
            </span>
          </button>
          <nav
            aria-label={text("profile_settings")}
            className="flex @2xl:flex-col flex-row gap-0.5"
          >
            {tabs.map(({ tab, icon: Icon }) => (
              <button
                key={tab}
                type="button"
                // biome-ignore lint/a11y/noAutofocus: screen readers would read out the whole dialog
                autoFocus={tab === active}
                aria-current={tab === active ? "page" : undefined}
                onClick={() => setActive(tab)}
                className={mergeClassNames(
                  "flex h-8 items-center gap-2 rounded-lg px-2.5 text-left font-medium",
                  tab === active ? "bg-accent" : "text-muted-foreground hover:bg-accent/60",
                  tab === "danger" && "text-destructive",
                )}
              >
                <Icon className="size-4" /> {text(`settings_${tab}_title`)}
              </button>
            ))}
          </nav>
        </div>
        <div className="min-w-0 max-w-[920px] grow">
          <div hidden={active !== "profile"}>
            <AgentProfileForm
              key={agent.id}
              agent={agent}
              canManageSpending={role === "owner" || role === "admin"}
            />
          </div>
          <div hidden={active !== "files"}>
            <AgentFilesPanel agentId={agent.id} />
          </div>
          <div hidden={active !== "danger"}>
            <AgentDangerZone agent={agent} />
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * Whether the dialog is open is not kept here: an agent id in the workbench store opens it, and
 * null closes it. The id is also the key of the content, so going straight from one agent to
 * another mounts everything anew, with the profile tab in front and nothing left from the agent
 * before.
 */
export function AgentSettingsDialog() {
  const text = useAgentText();
  const editAgentId = useWorkbenchState((state) => state.editAgentId);
  const { setEditAgentId } = useWorkbenchActions();
  // Serves both the dialog and the back button. It ignores the value that `onOpenChange` passes,
  // since opening goes through the store and the dialog itself can only ask to be closed.
  const close = () => setEditAgentId(null);
  return (
    <Dialog open={editAgentId !== null} onOpenChange={close}>
      <DialogContent className="h-[min(760px,88vh)] sm:max-w-4xl">
        <DialogTitle className="sr-only">{text("profile_settings")}</DialogTitle>
        {editAgentId && <AgentSettings key={editAgentId} agentId={editAgentId} onClose={close} />}
      </DialogContent>
    </Dialog>
  );
}
