// Who stands where in the directory, and whom a search finds.

import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { nameFilter } from "@orvane/protocol/search-text";
import type { WorkspaceAgent } from "../../data/workspace.ts";

/**
 * Sorts agents and people into the four sections of the directory and narrows them by a search.
 * directoryGroups sorts and splits; searchDirectory filters its result, which keeps that order.
 * Neither changes its input. This array also sets the order in which sections are listed and is
 * the source of their type.
 */
export const directorySections = ["cloud", "local", "humans", "archived"] as const;
export type DirectorySection = (typeof directorySections)[number];

interface DirectoryGroups {
  readonly cloud: readonly WorkspaceAgent[];
  readonly local: readonly WorkspaceAgent[];
  readonly humans: readonly MemberRecord[];
  readonly archived: readonly WorkspaceAgent[];
}

/**
 * An empty name falls back to the email too, which ?? would not do.
 */
export function displayNameOf({ name, email }: Pick<MemberRecord, "name" | "email">): string {
  return name || email;
}

/** Everybody, in the order of the language. */
export function directoryGroups(
  agents: readonly WorkspaceAgent[],
  people: readonly MemberRecord[],
  locale: string,
): DirectoryGroups {
  // One collator serves all comparisons. The language decides the order: "ä" stands near "a" in
  // German but after "z" in Swedish.
  const names = new Intl.Collator(locale);
  // Sorted before the split, since filter keeps the order.
  const sorted = agents.toSorted((one, other) => names.compare(one.name, other.name));
  const active = sorted.filter(({ archived }) => !archived);
  return {
    cloud: active.filter(({ runtime_kind }) => runtime_kind !== "local"),
    local: active.filter(({ runtime_kind }) => runtime_kind === "local"),
    humans: people.toSorted((one, other) =>
      names.compare(displayNameOf(one), displayNameOf(other)),
    ),
    archived: sorted.filter(({ archived }) => archived),
  };
}

/** A blank query finds everybody. */
export function searchDirectory(groups: DirectoryGroups, query: string): DirectoryGroups {
  const has = nameFilter(query);
  const isFound = ({ name, summary }: WorkspaceAgent) => has(name, summary);
  return {
    cloud: groups.cloud.filter(isFound),
    local: groups.local.filter(isFound),
    humans: groups.humans.filter(({ name, email }) => has(name, email)),
    archived: groups.archived.filter(isFound),
  };
}
