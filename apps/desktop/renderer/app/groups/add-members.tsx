/*
 * Lets the viewer pick agents and people who are not yet in a group and adds them in one request.
 * Everyone pickable is first cut down to those the viewer may add. That list feeds both the
 * search, which decides what is drawn, and the picks, which decide what is sent. A successful
 * request leads back through onBack, while a failed one leaves the view and its picks in place.
 */
import type { GroupMeta } from "@orvane/protocol/records/conversation";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { useUnsaved } from "../../design/dialog.tsx";
import { SearchField } from "../../design/search-field.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { BackTitle, useOwnComputersAgents } from "./group-members.tsx";
import { PickSections, searchPickable, usePickable } from "./member-picks.tsx";

interface AddMembersProps {
  readonly record: GroupMeta;
  readonly onBack: () => void;
}

export function AddMembers({ record: { group, members }, onBack }: AddMembersProps) {
  const workspaceId = useWorkspaceId();
  const { t, formatList } = useI18n();
  const { execute, pending } = useCoreCommand("POST /api/app/groups/{id}/members", {
    failed: t("settings.chat.action_failed"),
    reasons: { foreign_member: t("settings.chat.group_member_unavailable") },
  });
  const [search, setSearch] = useState("");
  const [picks, setPicks] = useState<ReadonlySet<string>>(new Set());
  // Keys join kind and id, so an agent with id 7 gives "agent:7". Every other kind is written as
  // "user", which has to match the keys of usePickable or members would be offered again.
  const inside = new Set(
    members.map(({ kind, id }) => `${kind === "agent" ? kind : "user"}:${id}`),
  );
  const all = usePickable();
  const own = useOwnComputersAgents();
  const canAddAll = group.can.edit;
  // Without the right to edit the group, a viewer may add only the agents from
  // useOwnComputersAgents, and no people.
  const outside = {
    agents: all.agents.filter(
      ({ key, id }) => !inside.has(key) && (canAddAll || own.some((agent) => agent.id === id)),
    ),
    people: canAddAll ? all.people.filter(({ key }) => !inside.has(key)) : [],
  };
  // Search narrows only the drawn list. The picks below are taken from outside, so somebody picked
  // and then hidden by a new search is still added.
  const shown = searchPickable(outside, search);
  const agents = outside.agents.filter(({ key }) => picks.has(key));
  const people = outside.people.filter(({ key }) => picks.has(key));
  // Somebody else may have added those that were picked, or they have left.
  const count = agents.length + people.length;
  const names = formatList([...agents, ...people].map(({ name }) => name));
  const add = async () => {
    if (pending || count === 0) return;
    const body = { agent_ids: agents.map(({ id }) => id), user_ids: people.map(({ id }) => id) };
    if ((await execute({ id: group.id, workspaceId, body })).ok) onBack();
  };
  useUnsaved(count > 0);
  // Tells an empty list from a search without a match, as each has its own text.
  const isNobodyLeft = outside.agents.length + outside.people.length === 0;
  return (
    <>
      <BackTitle onBack={onBack}>{t("settings.chat.group_add_members")}</BackTitle>
      <SearchField
        autoFocus
        placeholder={t("settings.chat.group_add_search")}
        value={search}
        onValueChange={setSearch}
      />
      {shown.agents.length + shown.people.length === 0 ? (
        <p className="grow py-10 text-center text-muted-foreground">
          {t(`settings.chat.${isNobodyLeft ? "group_add_everyone_in" : "group_member_no_match"}`)}
        </p>
      ) : (
        <PickSections className="grow" shown={shown} picks={picks} onPicks={setPicks} />
      )}
      {count > 0 && (
        <div className="flex items-center gap-2 border-t pt-3">
          <span title={names} className="mr-auto min-w-0 truncate text-muted-foreground">
            {names}
          </span>
          <Button variant="outline" onClick={() => setPicks(new Set())}>
            {t("settings.chat.group_cancel")}
          </Button>
          <Button loading={pending} onClick={() => void add()}>
            {t("settings.chat.group_add_picked", { count })}
          </Button>
        </div>
      )}
    </>
  );
}
