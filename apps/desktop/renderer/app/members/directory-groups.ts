// Who stands where in the directory, and whom a search finds.

import type { MemberRecord } from "@orvane/protocol/records/workspace";
import type { WorkspaceAgent } from "../../data/workspace.ts";

export const directorySections = ["cloud", "local", "humans", "archived"] as const;
export type DirectorySection = (typeof directorySections)[number];

interface DirectoryGroups {
  readonly cloud: readonly WorkspaceAgent[];
  readonly local: readonly WorkspaceAgent[];
  readonly humans: readonly MemberRecord[];
  readonly archived: readonly WorkspaceAgent[];
}

export function displayNameOf({ name, email }: Pick<MemberRecord, "name" | "email">): string {
  return name || email || "";
}

/** A blank query finds everybody. */
export function directoryGroups(
  agents: readonly WorkspaceAgent[],
  people: readonly MemberRecord[],
  query: string,
): DirectoryGroups {
  const wanted = query.trim().toLowerCase();
  const has = (...texts: readonly (string | null)[]) =>
    texts.some((text) => text?.toLowerCase().includes(wanted));
  const found = agents
    .filter(({ name, summary }) => has(name, summary))
    .toSorted((one, other) => one.name.localeCompare(other.name));
  const active = found.filter(({ archived }) => !archived);
  return {
    cloud: active.filter(({ runtime_kind }) => runtime_kind !== "local"),
    local: active.filter(({ runtime_kind }) => runtime_kind === "local"),
    humans: people
      .filter(({ name, email }) => has(name, email))
      .toSorted((one, other) => displayNameOf(one).localeCompare(displayNameOf(other))),
    archived: found.filter(({ archived }) => archived),
  };
}
