// An agent needs somebody's computer or browser, and none is connected. The card
// connects this computer at once, and tells when the connection stands, however it
// was made.

import type {
  ComputerRecord,
  ComputerStatus,
  HostStatus,
  UserBrowser,
} from "@orvane/protocol/records/computers";
import { AppWindow, Check, Monitor } from "lucide-react";
import type { PropsWithChildren } from "react";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useHostStatus } from "../../data/host-status.ts";
import { Button } from "../../design/button.tsx";
import { platformName } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useApiResource } from "../actions/api-resource.ts";
import { CardFrame, useEndAloud, Waiting } from "../actions/card-frame.tsx";

/** What working on this computer's screen needs of its system. */
const SETUP_PERMISSION_KINDS = ["accessibility", "screen_recording"] as const;

/**
 * The kinds without a name are those that the card answers with a button. A connected computer may
 * lack a name, because the link alone can prove the connection before the status says online.
 */
type SetupState =
  | { readonly kind: "access_off" | "control_off" | "host_trouble" | "missing" }
  | { readonly kind: "connected"; readonly name: string | undefined }
  | { readonly kind: "elsewhere"; readonly name: string };

/**
 * The first check that fits wins, so their order is part of the rule. With nothing loaded yet the
 * result is "missing", which is why the card also asks whether its data is known before it treats
 * the question as open.
 */
export function setupState(
  status: ComputerStatus | undefined,
  host: HostStatus | undefined,
  computers: readonly ComputerRecord[],
): SetupState {
  const link = host?.workspace_link;
  const isOnline = status?.online === true;
  const isLinked = link?.state === "linked";
  // Has to come before the check for a connection, or a linked computer that is paused would be
  // called connected.
  if (isLinked && status?.paused) return { kind: "access_off" };
  // Being online outweighs this: a computer that is online counts as connected even where its link
  // has computer use disabled.
  if (!isOnline && isLinked && !link.computer_use_enabled) return { kind: "control_off" };
  // The name comes from the status, and only while that is online; a mere link gives undefined,
  // and the card puts its own words there.
  if (isOnline || isLinked) return { kind: "connected", name: isOnline ? status.name : undefined };
  // A stopped install is trouble only where the link was confirmed. Without that, the search goes
  // on to other computers and may end in "missing".
  const isStopped = link?.confirmed === true && host?.install_state === "stopped";
  if (link?.state === "error" || link?.state === "connecting" || isStopped)
    return { kind: "host_trouble" };
  // This computer's own record must be skipped by its machine id, or the card would call it a
  // different computer. The record must also be online, have a client and be allowed to bind an
  // agent.
  const other = computers.find(
    ({ can, client, state, machine_id: machine }) =>
      can.bind_agent && client !== null && state === "online" && machine !== host?.machine_id,
  );
  return other ? { kind: "elsewhere", name: other.name } : { kind: "missing" };
}

/** The words for a Mac are its own; the others hear what agents need of them. */
const isMac = platformName === "macos";

/**
 * Kinds without an entry here get the card's general hint.
 */
const hints = {
  access_off: "desktop.setup.access_off",
  control_off: "desktop.setup.control_off",
  host_trouble: "desktop.setup.host_unavailable",
} as const;

interface SetupCardProps {
  readonly workspaceId: string;
}

/**
 * Three sources feed setupState: the status of this computer, its host's link to the workspace,
 * and the polled list of computers. Nothing is stored in the card, so a connection made elsewhere
 * shows up as soon as one of them changes.
 */
export function ComputerSetupCard({ workspaceId }: SetupCardProps) {
  const { t } = useI18n();
  const { data: status } = useCoreQuery(["computer"], "computer.getStatus", {});
  const { data: host } = useHostStatus(workspaceId, true);
  const isHere = status?.online === true || host?.workspace_link.state === "linked";
  // Asked every 15 seconds for as long as this computer is neither online nor linked; after that
  // the list can't change the answer.
  const { data: list } = useApiResource(
    "GET /api/app/computers",
    { workspaceId },
    { poll: () => !isHere, intervalMs: 15_000 },
  );
  const state = setupState(status, host, list?.computers ?? []);

  const linking = useCoreCommand("host.connectSpace");
  const allowing = useCoreCommand("host.setComputerUse");
  const opening = useCoreCommand("computer.setPaused");
  // One flag for all three commands, since any of them replaces the button with the waiting line.
  const busy = linking.pending || allowing.pending || opening.pending;
  // Links the computer and asks for control of it in one step, for a first connection as well as
  // for a reconnection.
  const connect = () => void linking.execute({ workspaceId, computerUse: true });

  const isAnswered = state.kind === "connected" || state.kind === "elsewhere";
  const connected = isAnswered
    ? t("settings.computers.setup.connected", {
        name: state.name ?? t(isMac ? "desktop.setup.this_mac" : "desktop.computer.title"),
      })
    : undefined;
  // Until all three answers are in, "missing" may just mean not loaded, so useEndAloud isn't told
  // of an open question yet.
  const isKnown = status !== undefined && host !== undefined && list !== undefined;
  useEndAloud(isKnown && !isAnswered, connected);
  // While a command runs, the link may be "connecting", which setupState counts as trouble. The
  // hint about trouble is held back for that time.
  const isMended = busy && state.kind === "host_trouble";
  const hint = state.kind in hints && !isMended ? hints[state.kind as keyof typeof hints] : null;
  // Needs an entry for each kind that isn't answered, because the button is looked up by kind.
  const ways = {
    access_off: {
      label: t("desktop.my_computer.access_title"),
      go: () => void opening.execute({ paused: false }),
    },
    control_off: {
      label: t("desktop.setup.allow_control"),
      go: () => void allowing.execute({ workspaceId, enabled: true }),
    },
    host_trouble: { label: t("desktop.setup.reconnect"), go: connect },
    missing: {
      label: t(isMac ? "desktop.setup.connect" : "desktop.computer.connect"),
      go: connect,
    },
  };
  const body = () => {
    // Comes first, so that the button is gone while a command runs and can't be pressed again.
    if (busy)
      return (
        <Waiting text={t(isMac ? "desktop.setup.connecting" : "desktop.my_computer.connecting")} />
      );
    // Testing the kinds themselves narrows the type of state, which lets the lookup in ways below
    // compile. Permissions are checked for this computer alone, not for one elsewhere.
    if (state.kind === "connected" || state.kind === "elsewhere")
      return (
        <>
          <ConnectedLabel>{connected}</ConnectedLabel>
          {state.kind === "connected" && <MissingPermissions host={host} />}
        </>
      );
    const { label, go } = ways[state.kind];
    return (
      <>
        <Button
          className="w-fit"
          variant={state.kind === "host_trouble" ? "outline" : "default"}
          onClick={go}
        >
          {label}
        </Button>
        <p className="text-muted-foreground">{t("settings.computers.setup.after")}</p>
      </>
    );
  };
  return (
    <CardFrame
      icon={<Monitor />}
      title={t("settings.computers.setup.title_computer")}
      hint={t(hint ?? (isMac ? "desktop.setup.hint_computer" : "desktop.setup.hint_files"))}
      asks={status && host && !busy && !isAnswered && "computer"}
    >
      {body()}
    </CardFrame>
  );
}

function ConnectedLabel({ children }: PropsWithChildren) {
  return (
    <p className="flex items-center gap-1.5 text-success">
      <Check className="size-4 shrink-0" /> {children}
    </p>
  );
}

/**
 * Stays empty unless this computer is linked with control enabled and the system has denied
 * something that control needs.
 */
function MissingPermissions({ host }: { readonly host: HostStatus | undefined }) {
  const { t, formatList } = useI18n();
  const { execute: openSettings } = useCoreCommand("host.openPermissionSettings");
  const link = host?.workspace_link;
  const isUsed = link?.state === "linked" && link.computer_use_enabled;
  // Only "denied" counts; a permission in any other state isn't reported as missing.
  const missing = SETUP_PERMISSION_KINDS.filter(
    (kind) => isUsed && host?.permissions[kind] === "denied",
  );
  // The text names all that is missing, but the button opens one page of settings. With both
  // denied that is accessibility; once it is granted, the same button leads to screen recording.
  const [first] = missing;
  if (!first) return null;
  const items = formatList(missing.map((kind) => t(`desktop.computer.permission_${kind}`)));
  return (
    <>
      <p className="text-warning">{t("desktop.setup.permissions_missing", { items })}</p>
      <Button
        className="w-fit"
        variant="outline"
        onClick={() => void openSettings({ kind: first })}
      >
        {t("desktop.setup.open_settings")}
      </Button>
    </>
  );
}

/**
 * Tells whether a browser is connected and offers no button, so polling is what moves it on.
 */
export function BrowserSetupStatus({ workspaceId }: SetupCardProps) {
  const { t } = useI18n();
  // A list that hasn't loaded counts as none online, which keeps the polling going.
  const isAnyOnline = (list?: { readonly browsers: readonly UserBrowser[] }) =>
    list?.browsers.some(({ online }) => online) === true;
  const { data } = useApiResource(
    "GET /api/app/me/browsers",
    { workspaceId },
    { poll: (list) => !isAnyOnline(list), intervalMs: 30_000 },
  );
  const connected = data?.browsers.find(({ online }) => online);
  // Tells a browser that is known but offline from having none; while the list loads, the plain
  // hint stands.
  const isOffline = !connected && (data?.browsers.length ?? 0) > 0;
  return (
    <CardFrame
      icon={<AppWindow />}
      title={t("settings.computers.setup.title_browser")}
      hint={t(`settings.computers.setup.${isOffline ? "offline" : "hint"}_browser`)}
    >
      {connected ? (
        <ConnectedLabel>
          {t("settings.computers.setup.connected", { name: connected.name })}
        </ConnectedLabel>
      ) : (
        <p className="text-muted-foreground">{t("settings.computers.setup.coming_soon_browser")}</p>
      )}
    </CardFrame>
  );
}
