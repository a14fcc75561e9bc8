// People and agents of the workspace, to be ticked for a group.

import type { ReactNode } from "react";
import { useWorkspaceAgents, useWorkspaceMembers } from "../../data/workspace.ts";
import { AgentAvatar, EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Checkbox } from "../../design/checkbox.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";

export interface PickRow {
  /** The kind and the id, as in "agent:a1" and "user:u1". */
  readonly key: string;
  readonly id: string;
  readonly name: string;
  readonly face: ReactNode;
}

export interface Pickable {
  readonly agents: readonly PickRow[];
  readonly people: readonly PickRow[];
}

export function usePickable(): Pickable {
  const agents = useWorkspaceAgents()
    .filter(({ archived }) => !archived)
    .map(({ id, name, avatar }) => ({
      key: `agent:${id}`,
      id,
      name,
      face: <AgentAvatar name={name} avatar={avatar} size="xs" />,
    }));
  const people = useWorkspaceMembers().map(({ user_id: id, name, email, image }) => ({
    key: `user:${id}`,
    id,
    name: name || email,
    face: <EntityAvatar kind="person" name={name || email} src={image} size="xs" />,
  }));
  return { agents, people };
}

/** Those whose names hold what was searched for. */
export function searchPickable({ agents, people }: Pickable, search: string): Pickable {
  const wanted = search.trim().toLowerCase();
  const matches = ({ name }: PickRow) => name.toLowerCase().includes(wanted);
  return { agents: agents.filter(matches), people: people.filter(matches) };
}

interface PickSectionsProps {
  readonly shown: Pickable;
  readonly picks: ReadonlySet<string>;
  readonly onPicks: (picks: ReadonlySet<string>) => void;
  /** Who belongs to the group in any case, and what is said beside the name. */
  readonly certain?: { readonly key: string; readonly note: string };
}

export function PickSections({ shown, picks, onPicks, certain }: PickSectionsProps) {
  const { t } = useI18n();
  const toggle = (key: string) => {
    const next = new Set(picks);
    if (!next.delete(key)) next.add(key);
    onPicks(next);
  };
  const section = (title: PlainTextKey, rows: readonly PickRow[]) =>
    rows.length > 0 && (
      <section>
        <h3 className="px-2 py-1 text-muted-foreground text-xs">
          {t(title)} · {rows.length}
        </h3>
        {rows.map(({ key, name, face }) => {
          const isCertain = key === certain?.key;
          return (
            <label
              key={key}
              className="flex h-8 items-center gap-2.5 rounded-md px-2 hover:bg-accent/60"
            >
              <Checkbox
                checked={isCertain || picks.has(key)}
                disabled={isCertain}
                onCheckedChange={() => toggle(key)}
              />
              {face}
              <span className="truncate">{name}</span>
              {isCertain && (
                <span className="ml-auto text-muted-foreground text-xs">{certain.note}</span>
              )}
            </label>
          );
        })}
      </section>
    );
  return (
    <>
      {section("settings.chat.group_pick_agents", shown.agents)}
      {section("settings.chat.group_pick_members", shown.people)}
    </>
  );
}
