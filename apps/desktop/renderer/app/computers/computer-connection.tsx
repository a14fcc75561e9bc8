// How a computer is connected, and what brings it back or up to date. What was opened
// or prepared here is about the computer's present condition and goes with it.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { CircleCheck, type LucideIcon, PlugZap, Server, ShieldCheck } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { Fact, Facts, LabeledControlRow, SettingsBox } from "../../design/settings.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useToast } from "../../design/toast.tsx";
import { type PlainRestOf, useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useComputerName } from "./computer-identity.tsx";
import { CommandStep, FoldingPanel } from "./folding-panel.tsx";
import { hostStartCommand, pairingCommandOf } from "./host-commands.ts";
import {
  computerUpdateAction,
  describeHostClient,
  isHostVersionOutdated,
  MANAGED_HOST_VERSION,
  needsReconnecting,
} from "./host-version.ts";
import { RuntimeInstallPanel } from "./install-panel.tsx";
import { AccessRow } from "./my-computer.tsx";
import { UpdatePanel } from "./update-panel.tsx";

interface ComputerProps {
  readonly computer: ComputerRecord;
}

interface ComputerConnectionProps extends ComputerProps {
  /** The application runs on it. */
  readonly isThisOne: boolean;
}

/**
 * Chooses what to offer from the state, the pending updates and whether access was turned off
 * here. The facts are shown in any case, and the switch for cloud agents wherever the record
 * permits it.
 */
export function ComputerConnection({ computer, isThisOne }: ComputerConnectionProps) {
  const text = useNamespacedT("settings.computers");
  // Asked only for the computer the application runs on, since the answer tells nothing of another
  // one. The key and command are those of UnlessAccessIsOff, so keep the two alike.
  const { data: own } = useCoreQuery(
    ["computer"],
    "computer.getStatus",
    {},
    { enabled: isThisOne },
  );
  // Either update field may be empty. A record that names no client counts as a host of its own,
  // not as the application, and so gets the update panel and the note at the bottom.
  const { id, state, version, vyn_update: vynUpdate, host_update: hostUpdate } = computer;
  const isOutdated = isHostVersionOutdated(version, MANAGED_HOST_VERSION);
  const action = computerUpdateAction(state, isOutdated);
  // Where the application itself is the host, it also brings the host up to date.
  const hasUpdates = computer.client?.name !== "orvane-desktop" || Boolean(vynUpdate || hostUpdate);
  // Part of the keys below: when it changes, React mounts the panels anew and drops what was
  // opened or prepared in them. A missing update and one that is null are written alike, so going
  // from one to the other resets nothing. The words before it keep the keys of the two neighbours
  // apart.
  const condition = JSON.stringify([id, action, vynUpdate, hostUpdate]);
  // Its person turned it off, and only has to turn it on again.
  const isTurnedOff = isThisOne && own?.paused === true;
  // Being turned off hides both panels, as the switch is all that is needed. Otherwise an offline
  // computer gets recovery, and also the update panel if it has updates. An application that is
  // online with nothing pending gets no section at all, which avoids a heading with nothing under
  // it.
  return (
    <div className="flex flex-col gap-5">
      {isTurnedOff && (
        <SettingsBox>
          <AccessRow computer={own} />
        </SettingsBox>
      )}
      {!isTurnedOff && (state === "offline" || (state === "online" && hasUpdates)) && (
        <section className="flex flex-col gap-2">
          <h2 className="font-medium">{text("actions_title")}</h2>
          {state === "offline" && (
            <RecoveryPanel key={`recovery ${condition}`} computer={computer} />
          )}
          {hasUpdates && (
            <UpdatePanel
              key={`update ${condition}`}
              computer={computer}
              isWanted={action === "upgrade" || Boolean(vynUpdate || hostUpdate)}
            />
          )}
        </section>
      )}
      {computer.can.auto_allow && <CloudAgentsAccess computer={computer} />}
      <ConnectionFacts computer={computer} />
      {computer.client?.name !== "orvane-desktop" && (
        <p className="flex items-start gap-2 text-muted-foreground text-xs">
          <CircleCheck className="size-4 shrink-0 text-success" /> {text("outbound_note")}
        </p>
      )}
    </div>
  );
}

/**
 * Mounted only while the computer is offline, so what was prepared in it also goes once the
 * computer is back.
 */
function RecoveryPanel({ computer }: ComputerProps) {
  const text = useNamespacedT("settings.computers");
  const origin = useWorkspaceIdentity()?.origin ?? "";
  const { client, can } = computer;
  // Goes before the question of what runs there: a retired one gets its own title, hint and steps
  // even if it is the application.
  const isRetired = needsReconnecting(computer);
  const runsApplication = client?.name === "orvane-desktop";
  // There are three ways. A retired computer is paired anew by whoever may edit it, and others are
  // told to ask the owner. One that isn't retired is started again, by hand for the application
  // and by a command for other hosts.
  const steps = () => {
    // Returns before the restart steps, so no start command is offered next to the advice to
    // reconnect.
    if (isRetired)
      return can.edit ? (
        <ReconnectStep computer={computer} hint="retired_runtime_step_hint" />
      ) : (
        <p>{text("retired_runtime_ask_owner")}</p>
      );
    // Starting again comes first. Pairing anew is folded away as a fallback and left out for those
    // who may not edit the computer.
    return (
      <>
        {runsApplication ? (
          <p>{text("restart_desktop_hint")}</p>
        ) : (
          <CommandStep title={text("restart_title")} description={text("restart_hint")}>
            <RuntimeInstallPanel
              action="restart"
              command={hostStartCommand(client)}
              origin={origin}
            />
          </CommandStep>
        )}
        {can.edit && (
          <FoldingPanel title={text("reconnect_fallback")}>
            <ReconnectStep computer={computer} hint="reconnect_step_hint" />
          </FoldingPanel>
        )}
      </>
    );
  };
  return (
    <FoldingPanel
      icon={PlugZap}
      title={text(isRetired ? "needs_reconnect" : "connection_recovery_title")}
      // There is no command for the application.
      hint={
        isRetired
          ? text("retired_runtime_hint")
          : !runsApplication && text("connection_recovery_hint")
      }
      initiallyOpen
    >
      {steps()}
    </FoldingPanel>
  );
}

interface ReconnectStepProps extends ComputerProps {
  /**
   * The key of a text, not the text itself; ReconnectStep looks it up and puts the name of the
   * computer behind it.
   */
  readonly hint: PlainRestOf<"settings.computers.">;
}

/**
 * The pairing command isn't fetched on opening. It is asked for when the panel calls onPrepare,
 * then held here and passed back down to be shown.
 */
function ReconnectStep({ computer, hint }: ReconnectStepProps) {
  const text = useNamespacedT("settings.computers");
  const name = useComputerName()(computer);
  const origin = useWorkspaceIdentity()?.origin ?? "";
  const workspaceId = useWorkspaceId();
  const { execute: reconnect, pending: busy } = useCoreCommand(
    "POST /api/app/computers/{id}/reconnect",
    text("reconnect_failed"),
  );
  const toast = useToast();
  // Empty until one was prepared. It lives only in this component, so a changed condition, which
  // mounts the panel anew, also discards it.
  const [command, setCommand] = useState("");
  const prepare = async () => {
    // A second click while the first is under way, or with a command already there, asks for
    // nothing. So one mounting holds at most one command.
    if (busy || command) return;
    const result = await reconnect({ id: computer.id, workspaceId });
    // The text for this failure was handed to useCoreCommand, so nothing is told here. The command
    // stays empty, which allows another try.
    if (!result.ok) return;
    // An answer can succeed and still yield no command. The hook knows nothing of that, so the
    // toast has to be raised here.
    const safe = pairingCommandOf(result.data);
    if (safe) setCommand(safe);
    else toast.error(text("reconnect_failed"));
  };
  const { hostname } = computer;
  // Tells on which machine the command has to be run. A computer named "Studio" with the hostname
  // "mini-3" reads "Studio (mini-3)"; without a hostname the name stands alone.
  const target = text("reconnect_target", { computer: hostname ? `${name} (${hostname})` : name });
  return (
    <CommandStep title={text("reconnect_title")} description={`${text(hint)} ${target}`}>
      <RuntimeInstallPanel
        action="reconnect"
        command={command}
        origin={origin}
        busy={busy}
        onPrepare={() => void prepare()}
      />
    </CommandStep>
  );
}

/**
 * The parent shows this only if the record permits the change. The switch follows the record and
 * not a state of its own, so it moves when the record does and not on the click.
 */
function CloudAgentsAccess({ computer }: ComputerProps) {
  const text = useNamespacedT("settings.computers");
  const name = useComputerName()(computer);
  const workspaceId = useWorkspaceId();
  const { execute, pending: saving } = useCoreCommand(
    "PUT /api/app/computers/{id}/auto-allow",
    text("auto_allow_error"),
  );
  // Only turning on is asked about first. Turning off saves at once, as it takes access away and
  // gives none.
  const [asking, setAsking] = useState(false);
  // Hands back the promise of the command, which the dialog gets from its onConfirm.
  const save = (enabled: boolean) => execute({ id: computer.id, workspaceId, body: { enabled } });
  return (
    <section className="flex flex-col gap-2">
      <h2 className="flex items-center gap-2 font-medium">
        <ShieldCheck className="size-4 text-muted-foreground" /> {text("auto_allow_section")}
      </h2>
      <SettingsBox>
        <LabeledControlRow
          label={text("auto_allow_title")}
          hint={text(computer.auto_allow ? "auto_allow_on_hint" : "auto_allow_off_hint")}
        >
          <ToggleSwitch
            aria-label={text("auto_allow_title")}
            checked={computer.auto_allow}
            disabled={saving}
            onCheckedChange={(on) => (on ? setAsking(true) : void save(false))}
          />
        </LabeledControlRow>
      </SettingsBox>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title={text("auto_allow_confirm_title", { name })}
        body={text("auto_allow_confirm_body")}
        confirmLabel={text("auto_allow_confirm")}
        cancelLabel={text("cancel")}
        onConfirm={() => save(true)}
      />
    </section>
  );
}

/**
 * Reads everything from the record and asks for nothing itself. The label of the state is looked
 * up by a key built from its value, so a new state also needs a text of its own.
 */
function ConnectionFacts({ computer }: ComputerProps) {
  const { formatDateTime } = useI18n();
  const text = useNamespacedT("settings.computers");
  const { id, state, hostname, last_seen_at: lastSeen, created_at: created } = computer;
  const date = (time: number) => formatDateTime(time, { dateStyle: "medium", timeStyle: "short" });
  // While online the stored time isn't looked at, since it may lag behind a connection that
  // stands. Otherwise it is shown as a date, or as a dash if there is none.
  const seen = () => {
    if (state === "online") return text("just_now");
    return lastSeen ? date(lastSeen) : "—";
  };
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(min(15rem,100%),1fr))] gap-4">
      <FactGroup icon={PlugZap} title={text("connection_title")}>
        <Fact term={text("connection_status")}>{text(`state_${state}`)}</Fact>
        <Fact term={text("last_seen")}>{seen()}</Fact>
        <Fact term={text("connected_at")}>{date(created)}</Fact>
      </FactGroup>
      <FactGroup icon={Server} title={text("runtime_title")}>
        <Fact term={text("runtime_version")} mono>
          {describeHostClient(computer)}
        </Fact>
        <Fact term={text("hostname")} mono>
          {hostname || "—"}
        </Fact>
        <Fact term={text("runtime_id")} mono>
          {id}
        </Fact>
      </FactGroup>
    </div>
  );
}

interface FactGroupProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly children: ReactNode;
}

/**
 * The icon is renamed on the way in because JSX takes a lowercase tag for an HTML element and
 * would not render the component.
 */
function FactGroup({ icon: Icon, title, children }: FactGroupProps) {
  return (
    <section className="min-w-0">
      <h2 className="flex items-center gap-1.5 pb-1.5 font-medium text-[0.6875rem] text-muted-foreground uppercase tracking-wide">
        <Icon className="size-3.5" /> {title}
      </h2>
      <Facts>{children}</Facts>
    </section>
  );
}
