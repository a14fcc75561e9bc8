// This computer. The host program that would link it to a workspace, and speech
// recognition, are services that a local core does not have: it says so.

import { randomUUID } from "node:crypto";
import { hostname } from "node:os";
import type { Command, LocalCore, Query } from "../core.ts";
import { fail } from "../failure.ts";
import { flag, optionalText } from "../input.ts";

/**
 * The id is made on the first request and stored before it is returned, so later calls, from
 * either status query, give the same one.
 */
function installId(core: LocalCore): string {
  const known = core.state("install_id");
  if (known) return known;
  const made = randomUUID();
  core.setState("install_id", made);
  return made;
}

/**
 * The return type never lets this stand wherever a query or a command is expected, as it has no
 * result to fit.
 */
export const hostMissing = (): never =>
  fail("not_found", "host_not_running", "The host program is not installed on this computer");

export const hostStatus: Query = ({ core }, args) => ({
  workspace_link: {
    workspace_id: optionalText(args, "workspaceId") ?? "",
    state: "off",
    computer_id: null,
  },
  install_state: "missing",
  machine_id: installId(core),
  keep_awake_on_ac: false,
  permissions: {},
});

/**
 * Client and install share one id. Only the stored "1" counts as paused; a missing value means
 * running.
 */
export const computerStatus: Query = ({ core }) => ({
  client_id: installId(core),
  install_id: installId(core),
  name: hostname(),
  online: true,
  connecting: false,
  paused: core.state("computer_paused") === "1",
  auto_allow_read: false,
  auto_allow_all: false,
  screen_enabled: false,
});

export const setPaused: Command = (call, args, changes) => {
  // Must come before the status is built below, which reads the value back from core. A missing
  // flag is treated like false and ends the pause.
  call.core.setState("computer_paused", flag(args, "paused") ? "1" : null);
  changes.tell(
    "computer",
    "computer_status_changed",
    computerStatus(call, args) as Record<string, unknown>,
  );
};

/**
 * The limits are zero and the type list empty to agree with enabled being false.
 */
export const speechCapabilities: Query = () => ({
  enabled: false,
  realtime: { enabled: false, max_duration_ms: 0 },
  accepted_mime_types: [],
  max_file_bytes: 0,
  max_duration_ms: 0,
});

export const speechMissing = (): never =>
  fail("not_found", "speech_disabled", "Voice input needs a service that is not connected");
