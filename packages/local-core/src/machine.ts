// This computer. The host program that would link it to a workspace, and speech
// recognition, belong to a service that a local core does not have: it says so.

import { randomUUID } from "node:crypto";
import { statSync } from "node:fs";
import { hostname } from "node:os";
import { isAbsolute } from "node:path";
import type { ComputerStatus, HostStatus, UserComputer } from "@orvane/protocol/records/computers";
import type { SpeechCapabilities } from "@orvane/protocol/records/speech";
import { revealOutside } from "../../../scripts/open-outside.mjs";
import type { Call, Command, LastingCommand, Query } from "./call.ts";
import type { Changes } from "./changes.ts";
import type { LocalCore } from "./core.ts";
import { fail, notFound } from "./failure.ts";
import { flag, optionalText, text, type Unchecked } from "./input.ts";

/**
 * Made on the first call and kept in the core's state, so that later calls give the same one.
 * Statuses name this computer by it, and revealFile compares against it.
 */
export function installId(core: LocalCore): string {
  const known = core.state("install_id");
  if (known) return known;
  const made = randomUUID();
  core.setState("install_id", made);
  return made;
}

export const hostMissing = (): never =>
  fail("not_found", "host_not_running", "The host program is not installed on this computer");

/**
 * Apart from the workspace that was asked about and the install id, the answer is fixed. Asking
 * may write, as installId keeps a new id on first use.
 */
export const hostStatus: Query<"host.getStatus"> = ({ core }, args): HostStatus => ({
  workspace_link: {
    workspace_id: optionalText(args, "workspaceId") ?? "",
    state: "off",
    computer_id: null,
    computer_use_enabled: false,
    active_computer_use: null,
  },
  install_state: "missing",
  machine_id: installId(core),
  keep_awake_on_ac: false,
  permissions: {},
});

/**
 * These names serve three times: as arguments, as fields of the status, and, behind "computer_",
 * as keys of the state.
 */
const computerFlags = ["auto_allow_read", "auto_allow_all", "screen_enabled"] as const;

export function thisComputer({ core }: Pick<Call, "core">): UserComputer {
  // Only "1" means on. Turning a flag off stores null, so one that was never set reads the same as
  // one turned off.
  const on = (name: string) => core.state(`computer_${name}`) === "1";
  const id = installId(core);
  return {
    id,
    install_id: id,
    name: hostname(),
    // Nothing links it.
    online: false,
    auto_allow_read: on("auto_allow_read"),
    auto_allow_all: on("auto_allow_all"),
    screen_enabled: on("screen_enabled"),
  };
}

/**
 * The same facts as thisComputer, with its id handed on as client_id and the pause added.
 */
export function computerStatus({ core }: Pick<Call, "core">): ComputerStatus {
  const { id, ...facts } = thisComputer({ core });
  const paused = core.state("computer_paused") === "1";
  return { client_id: id, ...facts, connecting: false, paused };
}

/**
 * A missing or malformed flag counts as false here and ends the pause, unlike in setComputerFlags,
 * which leaves such flags alone.
 */
export const setPaused: Command<"computer.setPaused"> = (call, args, changes) => {
  call.core.setState("computer_paused", flag(args, "paused") ? "1" : null);
  // Told after the state is set, because the status is read back from it.
  changes.tell("computer", "computer_status_changed", { ...computerStatus(call) });
};

export function setComputerFlags(
  call: Call,
  args: Unchecked<Record<(typeof computerFlags)[number], boolean>>,
  changes: Changes,
): void {
  for (const name of computerFlags) {
    const wanted = flag(args, name);
    // False is a wish and undefined is none: with only screen_enabled: false given, that one is
    // cleared and the other two stay as they were.
    if (wanted !== undefined) call.core.setState(`computer_${name}`, wanted ? "1" : null);
  }
  changes.tell("computer", "computer_status_changed", { ...computerStatus(call) });
}

/** Shows a file in the system's file manager; only what lies on this very computer. */
export const revealFile: LastingCommand<"host.revealWorkspaceFile"> = async ({ core }, args) => {
  const path = text(args, "filePath");
  // A path means something only on the computer it belongs to, and a relative one would depend on
  // where the process was started.
  const isHere = text(args, "computerId") === installId(core) && isAbsolute(path);
  // Another computer, a relative path and a missing file all end in the same answer. The check for
  // the place comes first, so the disk isn't asked about paths from elsewhere.
  if (!isHere || !statSync(path, { throwIfNoEntry: false })) notFound("The file");
  await revealOutside(path);
  return {};
};

/**
 * Zeros and empty lists go with the disabled state, so that every field of the type is there to be
 * read.
 */
export const speechCapabilities: Query<"speech.getCapabilities"> = (): SpeechCapabilities => ({
  enabled: false,
  realtime: { enabled: false, max_duration_ms: 0 },
  accepted_mime_types: [],
  max_file_bytes: 0,
  max_duration_ms: 0,
});

export const speechMissing = (): never =>
  fail("not_found", "speech_disabled", "Voice input needs a service that is not connected");
