// What pages ask and change of this computer: its link to each workspace, what agents may do on
// it, and whether it stays awake for them.

import { statSync } from "node:fs";
import { hostname } from "node:os";
import { isAbsolute } from "node:path";
import type { ModelServers } from "@orvane/model-servers";
import type { ComputerStatus, UserComputer } from "@orvane/protocol/records/computers";
import { revealOutside } from "../../../../scripts/open-outside.mjs";
import { accountById } from "../account/accounts.ts";
import type { Call, Command, LastingCommand, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import { flag, type Given, optionalText, text } from "../input.ts";
import type { AskNeeds } from "../teammates/approvals.ts";
import { answerAllowed, type DecisionNeeds } from "../teammates/decisions.ts";
import type { Teammates } from "../teammates/teammates.ts";
import type { Turns } from "../teammates/turns.ts";
import { endGoneQuestions, type UnansweredNeeds } from "../teammates/unanswered.ts";
import type { Services } from "../visited-services/services.ts";
import { requireRole } from "../workspace/access.ts";
import { activeWorkspaceOf } from "../workspace/shell.ts";
import { accessFrom, accessOf, flagsOf, setAccess } from "./access.ts";
import { hostStatusIn } from "./host-status.ts";
import { installId, isPaused } from "./installation.ts";
import type { KeepAwake } from "./keep-awake.ts";
import {
  linkComputer,
  linkOf,
  linkToChange,
  unlinkComputer,
  workspacesWithComputerOf,
} from "./linked-computers.ts";
import type { LocalPrograms } from "./programs.ts";

/** Teammates work with files and commands here, and never with the screen. */
export const screenMissing = (): never =>
  fail("not_found", "host_not_running", "Agents can't use the screen of this computer");

export interface HostNeeds {
  readonly awake: KeepAwake;
}

/**
 * The link is looked up afresh on each call, so a status told within a command already shows a
 * link that the same command has made or removed.
 */
const statusOf = ({ core, store }: Pick<Call<HostNeeds>, "core" | "store">, workspaceId: string) =>
  hostStatusIn(core, workspaceId, linkOf(store, workspaceId));

/**
 * Refuses before anything is changed, then sets the wish at once and leaves the acting on it to
 * afterwards. For an account at a service, that service is told; otherwise the host status goes to
 * the pages here.
 */
export const setKeepAwake: Command<
  "host.setKeepAwakeOnAc",
  HostNeeds & { services: Services | undefined }
> = (call, args, changes) => {
  const { awake, services } = call.core;
  if (awake.isOn === null) fail("not_found", "host_not_running", "This system can't be kept awake");
  awake.set(flag(args, "enabled") === true);
  changes.afterwards(() => awake.follow());
  // How it stands to a service's workspace is told by what is lent there.
  if (services?.find(call.accountKey)) changes.afterwards(() => services.computerChanged());
  else tellHost(call, text(args, "workspaceId"), changes);
};

export const hostStatus: Query<"host.getStatus", HostNeeds> = (call, args) =>
  statusOf(
    call,
    optionalText(args, "workspaceId") ?? activeWorkspaceOf(call.store, call.account.id),
  );

/** Nothing to ask where the link exists. */
export const connectPrompt: Query<"host.getConnectPrompt"> = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  // Asked first, so that whoever has no role in the workspace learns neither its name nor whether
  // a link exists.
  requireRole(store, workspaceId, account.id);
  return {
    kind: linkOf(store, workspaceId) ? "none" : "new",
    site: "",
    workspace_name:
      store.value<string>("SELECT name FROM workspaces WHERE id = ?", workspaceId) ?? null,
    computer_use: null,
  };
};

/**
 * The link has to exist before teammates go on with it, and `tellHost` comes last because it reads
 * the link anew for the status that it tells.
 */
export const connectSpace: Command<
  "host.connectSpace",
  HostNeeds & { programs: LocalPrograms; teammates: Teammates }
> = (call, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(call.store, workspaceId, call.account.id);
  linkComputer(call, workspaceId, changes);
  call.core.teammates.goOnWithComputer(workspaceId, call.account, changes);
  tellHost(call, workspaceId, changes);
};

type UnlinkNeeds = AskNeeds & UnansweredNeeds & { readonly programs: LocalPrograms };

export const disconnectSpace: Command<"host.disconnectSpace", HostNeeds & UnlinkNeeds> = (
  call,
  args,
  changes,
) => {
  const workspaceId = text(args, "workspaceId");
  const found = linkOf(call.store, workspaceId) ?? notFound("The computer");
  // Goes by the link's id and not by the workspace. The status is told after it, as that is read
  // from the store again.
  disconnect(call, found.id, changes);
  tellHost(call, workspaceId, changes);
};

/** What runs there ends, and nothing is allowed ahead for whoever connects it again. */
export function disconnect(call: Call<UnlinkNeeds>, id: string, changes: Changes): void {
  // Read before it is unlinked: its workspace and account are still needed for ending what runs
  // and closing questions.
  const link = linkToChange(call, id);
  unlinkComputer(call, link, changes);
  changes.afterwards(() => call.core.programs.endLink(link.workspace_id));
  endGoneQuestions(call.core, link.account_id, changes);
}

/**
 * Tells nothing when the caller isn't at this computer. Otherwise both the workspace's host status
 * and the state of the whole computer are sent, as a link decides about `online` too.
 */
export function tellHost(call: Call<HostNeeds>, workspaceId: string, changes: Changes): void {
  if (!call.caller.isHere) return;
  changes.tell("host", "host_status_changed", statusOf(call, workspaceId));
  tellComputer(call, changes);
}

function tellComputer(call: Parameters<typeof thisComputer>[0], changes: Changes): void {
  changes.tell("computer", "computer_status_changed", computerStatus(call));
  changes.lists("/api/app/computers", "/api/app/me/computers");
  const { account } = call.caller;
  if (account) changes.lists(`/api/app/views/member/${account.id}`);
}

/**
 * Online for the workspace that the person is in: others know nothing of its link. Whoever uses an
 * account at a service has none here.
 */
export function thisComputer({
  core,
  store,
  caller: { account },
}: Pick<Call, "core" | "store" | "caller">): UserComputer {
  // Without an account there is no link either: `online` is then false, and the flags are those of
  // "ask".
  const link = account && linkOf(store, activeWorkspaceOf(store, account.id));
  const id = installId(core);
  return {
    id,
    install_id: id,
    name: hostname(),
    online: link !== undefined && !isPaused(core),
    ...flagsOf(account ? accessOf(store, account.id) : "ask"),
    screen_enabled: core.state("computer_screen_enabled") === "1",
  };
}

/**
 * A paused computer with a link has `online: false` and `paused: true`, one that merely lacks the
 * link `online: false` and `paused: false`, so pages can tell the two apart.
 */
export function computerStatus(call: Parameters<typeof thisComputer>[0]): ComputerStatus {
  const { id, ...facts } = thisComputer(call);
  const paused = isPaused(call.core);
  return { client_id: id, ...facts, connecting: false, paused, can_use_screen: false };
}

export const setPaused: Command<
  "computer.setPaused",
  HostNeeds &
    DecisionNeeds & {
      programs: LocalPrograms;
      services: Services | undefined;
      teammates: Teammates;
      turns: Turns;
    }
> = (call, args, changes) => {
  // Set first, since the steps below ask `isPaused` again. Resuming clears the state with `null`
  // instead of storing a "0".
  call.core.setState("computer_paused", flag(args, "paused") ? "1" : null);
  // Whoever has switched it goes on, though another account may have the window by now.
  const account = accountById(call.store, call.accountKey);
  if (account) tellHost(call, activeWorkspaceOf(call.store, account.id), changes);
  else tellComputer(call, changes);
  call.core.programs.accessChanged(!isPaused(call.core));
  // Turning off stops what runs, with or without an account. Going on needs one, because the
  // teammates go on in its name.
  if (isPaused(call.core)) changes.afterwards(() => call.core.turns.stopPrograms());
  else if (account) {
    answerAllowed(call, changes);
    for (const workspaceId of workspacesWithComputerOf(call))
      call.core.teammates.goOnWithComputer(workspaceId, account, changes);
  }
  changes.afterwards(() => call.core.services?.computerChanged());
};

/** What isn't named stays as it is. */
export function setComputerFlags(
  call: Call<DecisionNeeds>,
  args: Given<Record<"auto_allow_read" | "auto_allow_all" | "screen_enabled", boolean>>,
  changes: Changes,
): void {
  const { core, store, account } = call;
  // Known flags fill in for those not given: with reading allowed and all else not, a call that
  // names only `auto_allow_all: true` hands both as true to `accessFrom`.
  const known = flagsOf(accessOf(store, account.id));
  const access = accessFrom({
    auto_allow_read: flag(args, "auto_allow_read") ?? known.auto_allow_read,
    auto_allow_all: flag(args, "auto_allow_all") ?? known.auto_allow_all,
  });
  // Stored before `answerAllowed` runs, so that open questions are measured by the new access.
  setAccess(store, account.id, access);
  answerAllowed(call, changes);
  // Three cases: undefined leaves the state alone, true stores "1", false clears it.
  // `thisComputer` compares with "1".
  const usesScreen = flag(args, "screen_enabled");
  if (usesScreen !== undefined) core.setState("computer_screen_enabled", usesScreen ? "1" : null);
  tellComputer(call, changes);
}

/** Shows a file in the system's file manager; only what lies on this very computer. */
export const revealFile: LastingCommand<"host.revealWorkspaceFile"> = async (call, args) => {
  const { core, store } = call;
  const path = text(args, "filePath");
  const id = text(args, "computerId");
  const links = "SELECT id FROM computers UNION ALL SELECT id FROM lent_computers";
  // The id may be that of this installation or of a link, own or lent, since each of them stands
  // for this same computer.
  const isOurs = id === installId(core) || store.values<string>(links).includes(id);
  // A relative path would be taken from wherever this process runs, so it counts as not found.
  const isHere = isOurs && isAbsolute(path);
  // A missing file gives undefined here instead of an error, and ends in the same answer as a
  // foreign computer or a relative path.
  if (!isHere || !statSync(path, { throwIfNoEntry: false })) notFound("The file");
  await revealOutside(path);
};

export const findModels: LastingCommand<"host.findModels", { models: ModelServers }> = async ({
  core,
}) => {
  await core.models.search();
};
