// How far cloud agents may reach into the computer that the application runs on. What
// is being saved shows at once; afterwards only the service's word counts.

import type { HostStatus, UserComputer } from "@orvane/protocol/records/computers";
import { Laptop } from "lucide-react";
import { useState } from "react";
import { useApiQuery, useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useHostStatus } from "../../data/host-status.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { SegmentedControl } from "../../design/segmented-control.tsx";
import { LabeledControlRow, PageHeader, SettingsBox } from "../../design/settings.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { ConversationGrants } from "./conversation-grants.tsx";
import { usePolling } from "./polling.ts";
import { ThisComputerLinkPanel } from "./this-computer-link.tsx";

/**
 * Half a minute between two readings of the computer list.
 */
const REFETCH_MS = 30_000;

type AccessFlags = Pick<UserComputer, "auto_allow_read" | "auto_allow_all" | "screen_enabled">;
type ApprovalMode = "ask" | "read" | "all";

const approvalModes: readonly ApprovalMode[] = ["ask", "read", "all"];

/**
 * The wider flag wins: with both set the mode is "all", whatever auto_allow_read says. With
 * neither it is "ask".
 */
function approvalModeOf(
  flags: Pick<AccessFlags, "auto_allow_read" | "auto_allow_all">,
): ApprovalMode {
  if (flags.auto_allow_all) return "all";
  return flags.auto_allow_read ? "read" : "ask";
}

/**
 * Joins two views of this computer, the status from the core and its record in the service's list,
 * with the flags that are being saved laid over both. The rows below read their values from here
 * and write flags only through save.
 */
function useMyComputer() {
  const { t } = useI18n();
  const toast = useToast();
  const { data: status } = useCoreQuery(["computer"], "computer.getStatus", {});
  const { data: list, refetch } = useApiQuery("GET /api/app/me/computers", {});
  usePolling(refetch, REFETCH_MS);
  const { execute: change } = useCoreCommand(
    "PATCH /api/app/me/computers/{id}",
    t("settings.computers.my_computer.error"),
  );
  const [sent, setSent] = useState<Partial<AccessFlags> | null>(null);
  const computers = list?.computers ?? [];
  // The client id decides; the install id is tried only if no listed computer has that client id.
  const record =
    computers.find(({ id }) => id === status?.client_id) ??
    computers.find(({ install_id: install }) => install === status?.install_id);
  // A computer that isn't in the list can still be changed under the client id from its status.
  // With neither, the controls are locked and save gives an error.
  const id = record?.id ?? status?.client_id;
  const paused = status?.paused ?? false;
  // Either source is enough to count as online, but a pause overrules both.
  const online = !paused && (status?.online === true || record?.online === true);
  // Order matters: what is being sent, then the record, then the status. Only null and undefined
  // are passed over, so a false being sent hides a true in the record, and a switch turned off
  // shows as off at once.
  const flag = (name: keyof AccessFlags) =>
    sent?.[name] ?? record?.[name] ?? status?.[name] ?? false;

  // The sent flags are dropped only after the refetch, since the old record would otherwise show
  // through for a moment. If the change is refused there is no refetch, and the control falls back
  // to the last known value. The result is returned for callers that need to know how it went.
  const save = async (flags: Partial<AccessFlags>) => {
    if (!id) {
      toast.error(t("settings.computers.my_computer.error"));
      return { ok: false };
    }
    setSent((before) => ({ ...before, ...flags }));
    const result = await change({ id, body: flags });
    if (result.ok) await refetch();
    setSent(null);
    return result;
  };
  // A save under way, a pause or a missing id locks the controls. Screen use counts as possible
  // until the status says false, so its card also shows while the status is still unknown.
  return {
    name: record?.name ?? status?.name ?? t("desktop.computer.title"),
    paused,
    online,
    connecting: !paused && !online && status?.connecting === true,
    locked: sent !== null || paused || !id,
    mode: approvalModeOf({
      auto_allow_read: flag("auto_allow_read"),
      auto_allow_all: flag("auto_allow_all"),
    }),
    canUseScreen: status?.can_use_screen !== false,
    screenEnabled: flag("screen_enabled"),
    save,
  };
}

/**
 * Taken from what the hook returns, so a field added or renamed there carries over to the rows by
 * itself.
 */
type MyComputer = ReturnType<typeof useMyComputer>;

export function MyComputerSettings() {
  const text = useNamespacedT("settings.computers.my_computer");
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { data: status } = useHostStatus(workspaceId, true);
  // There is nothing to set if the program is missing.
  const host = status?.install_state === "missing" ? undefined : status;
  const known = useMyComputer();
  // False while the identity is absent, in which case the approval row is shown.
  const isAtService = useWorkspaceIdentity()?.at_service === true;
  const isLinked = host?.workspace_link.state === "linked";
  // In a workspace at a service, the link to that workspace decides whether the computer is
  // online: linked and not paused. The other fields are kept, so name, pause and flags still come
  // from the hook.
  const computer = isAtService ? { ...known, online: isLinked && !known.paused } : known;
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        icon={Laptop}
        title={text("nav")}
        description={t("desktop.my_computer.description")}
      />
      <SettingsBox>
        <AccessRow computer={computer} />
        {/* Others write what the agents of a service are told: those ask each time. */}
        {!isAtService && <ApprovalRow computer={computer} />}
      </SettingsBox>
      {host && <ThisComputerLinkPanel host={host} workspaceId={workspaceId} />}
      <ConversationGrants workspaceId={workspaceId} />
      {computer.canUseScreen && <ComputerUseCard computer={computer} host={host} />}
      {host && typeof host.keep_awake_on_ac === "boolean" && (
        <PowerCard isOn={host.keep_awake_on_ac} workspaceId={workspaceId} />
      )}
    </div>
  );
}

interface AccessRowProps {
  readonly computer: Pick<MyComputer, "name" | "paused" | "online" | "connecting">;
}

/**
 * The switch shows the opposite of paused, so turning it on sends paused: false. It waits for its
 * own command only and must not use locked: that is true during a pause, and the switch could then
 * never end one.
 */
export function AccessRow({ computer }: AccessRowProps) {
  const { t } = useI18n();
  const { execute: setPaused, pending } = useCoreCommand("computer.setPaused");
  const { paused, online, connecting, name } = computer;
  // Gives a text key. Pause is looked at first and connecting last, so a paused computer reads as
  // disabled whatever else is reported.
  const state = () => {
    if (paused) return "desktop.my_computer.disabled";
    if (online) return "settings.computers.my_computer.online";
    return connecting ? "desktop.my_computer.connecting" : "desktop.my_computer.disconnected";
  };
  const title = t("desktop.my_computer.access_title");
  return (
    <LabeledControlRow
      label={
        <span className="flex items-center gap-2">
          {title} <Badge tone={online ? "success" : "stamp"}>{t(state())}</Badge>
        </span>
      }
      hint={t("desktop.my_computer.access_hint", { name })}
    >
      <ToggleSwitch
        aria-label={title}
        checked={!paused}
        disabled={pending}
        onCheckedChange={(allowed) => void setPaused({ paused: !allowed })}
      />
    </LabeledControlRow>
  );
}

/**
 * Turns one choice of three into two flags: "ask" sends false for both, "read" sets only
 * auto_allow_read, and "all" sets both once the dialog is confirmed. The dialog gets the promise
 * of the save.
 */
function ApprovalRow({ computer }: { readonly computer: MyComputer }) {
  const text = useNamespacedT("settings.computers.my_computer");
  const [asking, setAsking] = useState(false);
  const { name, paused, locked, mode, save } = computer;
  // Choosing "all" only opens the question. The mode is still the old one until the save begins,
  // so cancelling has nothing to undo.
  const choose = (next: ApprovalMode) => {
    // Choosing the current mode again sends nothing and asks nothing.
    if (next === mode) return;
    if (next === "all") setAsking(true);
    else void save({ auto_allow_read: next === "read", auto_allow_all: false });
  };
  return (
    <div className={mergeClassNames("flex flex-col gap-2.5 px-3.5 py-2.5", paused && "opacity-60")}>
      <div>
        <div className="font-medium">{text("approval_title")}</div>
        <p className="text-muted-foreground text-xs">{text(`approval_${mode}_hint`)}</p>
      </div>
      <div>
        <SegmentedControl
          role="radiogroup"
          aria-label={text("approval_title")}
          value={mode}
          disabled={locked}
          onValueChange={choose}
          options={approvalModes.map((value) => ({
            value,
            label: text(`approval_${value}_title`),
          }))}
        />
      </div>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title={text("auto_allow_all_confirm_title", { name })}
        body={text("auto_allow_all_confirm_body")}
        confirmLabel={text("auto_allow_all_confirm")}
        cancelLabel={text("cancel")}
        onConfirm={() => save({ auto_allow_read: true, auto_allow_all: true })}
      />
    </div>
  );
}

interface ComputerUseCardProps {
  readonly computer: MyComputer;
  readonly host: HostStatus | undefined;
}

/**
 * The permissions are listed only with a host, screen use on and no pause. As the flag includes
 * what is being sent, the list unfolds when the switch is turned, before the service has answered,
 * and goes again if the save fails.
 */
function ComputerUseCard({ computer, host }: ComputerUseCardProps) {
  const { t } = useI18n();
  const { paused, locked, screenEnabled, save } = computer;
  const title = t("desktop.computer.computer_use_title");
  return (
    <SettingsBox className={paused ? "opacity-60" : ""}>
      <LabeledControlRow label={title} hint={t("desktop.computer.computer_use_hint")}>
        <ToggleSwitch
          aria-label={title}
          checked={screenEnabled}
          disabled={locked}
          onCheckedChange={(enabled) => void save({ screen_enabled: enabled })}
        />
      </LabeledControlRow>
      {host && screenEnabled && !paused && (
        <div className="px-3.5 py-2.5">
          <div className="mb-1 font-medium">{t("desktop.computer.permissions_title")}</div>
          <HostPermissions host={host} />
        </div>
      )}
    </SettingsBox>
  );
}

/**
 * Each word is a key in the host's permissions, the end of a text key and the argument of the
 * command that opens the settings, so it must fit all three.
 */
const permissionKinds = ["accessibility", "screen_recording"] as const;

function HostPermissions({ host }: { readonly host: HostStatus }) {
  const { t } = useI18n();
  const { execute: openSettings } = useCoreCommand("host.openPermissionSettings");
  return permissionKinds.map((kind) => {
    // Any other state counts as not granted and gets the "open" label. The button leads to the
    // settings either way, so a granted permission can be looked up there too.
    const isGranted = host.permissions[kind] === "granted";
    return (
      <div key={kind} className="flex items-center justify-between gap-3 py-1">
        {t(`desktop.computer.permission_${kind}`)}
        <Button size="sm" variant="outline" onClick={() => void openSettings({ kind })}>
          {t(`desktop.computer.permission_${isGranted ? "granted" : "open"}`)}
        </Button>
      </div>
    );
  });
}

interface PowerCardProps {
  readonly isOn: boolean;
  readonly workspaceId: string;
}

/**
 * Unlike the flags above, nothing is laid over the value while it is saved: the switch is disabled
 * and moves when the caller passes a new isOn. The caller shows this card only if the host reports
 * a boolean, so an absent setting isn't drawn as off.
 */
function PowerCard({ isOn, workspaceId }: PowerCardProps) {
  const { t } = useI18n();
  const { execute: keepAwake, pending } = useCoreCommand("host.setKeepAwakeOnAc");
  const title = t("desktop.computer.keep_awake_ac_title");
  return (
    <section className="flex flex-col gap-2">
      <h2 className="font-medium text-muted-foreground text-xs">
        {t("desktop.computer.power_title")}
      </h2>
      <SettingsBox>
        <LabeledControlRow label={title} hint={t("desktop.computer.keep_awake_ac_hint")}>
          <ToggleSwitch
            aria-label={title}
            checked={isOn}
            disabled={pending}
            onCheckedChange={(enabled) => void keepAwake({ workspaceId, enabled })}
          />
        </LabeledControlRow>
      </SettingsBox>
    </section>
  );
}
