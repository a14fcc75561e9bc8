// Which program links a computer, how old it is, and what can be done about that.
// Versions that begin with "vyn " keep themselves up to date.

import type { ComputerRecord } from "@orvane/protocol/records/computers";

export type HostVersion = readonly number[];

/** Older programs can neither detect agents again nor take custom ones. */
export const MANAGED_HOST_VERSION: HostVersion = [0, 4, 16];

export function isHostVersionOutdated(
  version: string | null | undefined,
  minimum: HostVersion,
): boolean {
  if (!version) return true;
  if (version.startsWith("vyn ")) return false;
  const parts = version.split(".").map((part) => Number.parseInt(part, 10));
  if (parts.some(Number.isNaN)) return true;
  for (const [index, least] of minimum.entries()) {
    const part = parts[index] ?? 0;
    if (part !== least) return part < least;
  }
  return false;
}

/** The connection program that came before: it can't bring a computer back by itself. */
function isOrvaneHostVersion(version: string | null | undefined): boolean {
  return Boolean(version) && !version?.startsWith("vyn ");
}

export function needsReconnecting({ state, version }: ComputerRecord): boolean {
  return state === "offline" && isOrvaneHostVersion(version);
}

export type ComputerUpdateAction = "reconnect" | "upgrade" | null;

export function computerUpdateAction(state: string, outdated: boolean): ComputerUpdateAction {
  if (state === "offline") return "reconnect";
  return state === "online" && outdated ? "upgrade" : null;
}

export function describeHostClient({ client, version }: ComputerRecord): string {
  if (!client) return /^\d/.test(version) ? `v${version}` : version || "—";
  const name = client.name === "orvane-desktop" ? "Orvane Desktop" : "Orvane Host";
  return [name, client.dev && "Dev", client.version].filter(Boolean).join(" ");
}
