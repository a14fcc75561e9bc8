// People choose their names as they like, also that of a colleague, of an agent, or of the
// application itself. Where such a name stands alone, its address tells whose it is.

import { glanceOf, posesAsUs } from "@orvane/protocol/lookalikes";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { useCallback, useMemo } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { useWorkspaceAgents, useWorkspaceMembers } from "./workspace.ts";

/** The addresses of all whose names look like another one, by their ids. */
export function useUnclearNames(): ReadonlyMap<string, string> {
  const { t } = useI18n();
  const members = useWorkspaceMembers();
  const agents = useWorkspaceAgents();
  const you = t("settings.threads.you");
  const all = t("settings.chat.group_mention_all");
  return useMemo(
    () => unclearNames(members, [you, all, ...agents.map(({ name }) => name)]),
    [members, agents, you, all],
  );
}

/** Names for lists in which people are chosen by them alone. */
export function useClearNames(): (person: Pick<MemberRecord, "user_id" | "name">) => string {
  const unclear = useUnclearNames();
  return useCallback(({ user_id: id, name }) => clearName(unclear, { id, name }), [unclear]);
}

export function clearName(
  unclear: ReadonlyMap<string, string>,
  { id = "", name }: { readonly id?: string; readonly name: string },
): string {
  return unclear.has(id) ? `${name} (${unclear.get(id)})` : name;
}

export function unclearNames(
  members: readonly Pick<MemberRecord, "user_id" | "name" | "email">[],
  others: readonly string[],
): ReadonlyMap<string, string> {
  const seen = new Set<string>();
  const repeated = new Set<string>();
  for (const name of [...others, ...members.map((member) => member.name)]) {
    const glance = glanceOf(name);
    (seen.has(glance) ? repeated : seen).add(glance);
  }
  const isUnclear = (name: string) => posesAsUs(name) || repeated.has(glanceOf(name));
  return new Map(
    members.flatMap(({ user_id: id, name, email }) => (isUnclear(name) ? [[id, email]] : [])),
  );
}
