// The commands that install, restart and reconnect the program behind a linked
// computer. People paste them into a shell: nothing enters one unless it can mean
// only itself there.

import type { PairingDetails } from "@orvane/protocol/records/computers";

const HOST_INSTALL_SCRIPT_PATH = "/api/scripts/orvane-host/install.sh";
const HOST_SKILL_PATH = "/api/skills/orvane-host/SKILL.md";

const PAIRING_CODE = /^fr_[\w-]{43}$/;
// URL parsers let characters into hosts that shells act on, such as "$(…)" and "`".
const ORIGIN = /^(?:https:\/\/(?:[a-z\d.-]+|\[[\da-f:.]+\])|http:\/\/localhost)(?::\d+)?$/;
const REFUSED = "invalid local Runtime pairing code";

function commandOrigin(url: string): string {
  const { origin } = new URL(url);
  if (!ORIGIN.test(origin)) throw new Error(REFUSED);
  return origin;
}

/** The origin of an address that may stand in a command, else an empty text. */
export function safeCommandOrigin(url: string): string {
  const origin = URL.canParse(url) ? new URL(url).origin : "";
  return ORIGIN.test(origin) ? origin : "";
}

export function hostInstallCommand(url: string): string {
  return `curl -fsSL "${commandOrigin(url)}${HOST_INSTALL_SCRIPT_PATH}" | sh`;
}

export function hostPairingInstallCommand(serverUrl: string, code: string): string {
  if (!PAIRING_CODE.test(code)) throw new Error(REFUSED);
  return `curl -fsSL "${commandOrigin(serverUrl)}${HOST_INSTALL_SCRIPT_PATH}?code=${code}" | sh`;
}

/** Null when the service names what must not reach a shell. */
export function pairingCommandOf({ server_url: url, code }: PairingDetails): string | null {
  try {
    return hostPairingInstallCommand(url, code);
  } catch {
    return null;
  }
}

interface HostClient {
  readonly name: string;
  readonly dev: boolean;
}

export function hostStartCommand(client: HostClient | null = null): string {
  if (client?.name !== "orvane-host") return '"$HOME/.vyn/bin/vyn" start';
  return `"$HOME/${client.dev ? ".orvane-dev" : ".orvane"}/host/bin/orvane-host" start`;
}

/** Where an assistant reads what to do: on the service that the command itself names. */
export function hostSkillUrl(command: string, origin: string): string {
  const named = /https?:\/\/[^/"'\s]+/.exec(command)?.[0];
  return (named ?? origin) + HOST_SKILL_PATH;
}
