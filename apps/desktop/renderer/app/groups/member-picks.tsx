// People and agents of the workspace, to be ticked for a group.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { nameFilter } from "@orvane/protocol/search-text";
import { useMemo } from "react";
import { useClearNames } from "../../data/unclear-names.ts";
import { useWorkspaceAgents, useWorkspaceMembers } from "../../data/workspace.ts";
import { AgentAvatar, EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Checkbox } from "../../design/checkbox.tsx";
import { SectionsInSight } from "../../design/sections-in-sight.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * One shape for both kinds. Which of avatar and image is set decides how Face draws the row.
 */
interface PickRow {
  /** The kind and the id, as in "agent:a1" and "user:u1". */
  readonly key: string;
  /**
   * Without the kind in front, so it is not enough to tell rows apart across both lists; picks
   * hold keys.
   */
  readonly id: string;
  readonly name: string;
  /** Agents have an avatar. */
  readonly avatar?: AvatarValue | null;
  /** People have a picture. */
  readonly image?: string | null;
}

export interface Pickable {
  readonly agents: readonly PickRow[];
  readonly people: readonly PickRow[];
}

/**
 * Leaves out agents that cannot be talked to and shows people without a clear name by their email.
 * The memo keeps the same object until the agents, the people or the naming change.
 */
export function usePickable(): Pickable {
  const agents = useWorkspaceAgents();
  const people = useWorkspaceMembers();
  const clearName = useClearNames();
  return useMemo(
    () => ({
      agents: agents
        .filter((agent) => agent.can_talk)
        .map(({ id, name, avatar }) => ({ key: `agent:${id}`, id, name, avatar })),
      people: people.map((person) => ({
        key: `user:${person.user_id}`,
        id: person.user_id,
        name: clearName(person) || person.email,
        image: person.image,
      })),
    }),
    [agents, people, clearName],
  );
}

/** Those whose names hold what was searched for. */
export function searchPickable({ agents, people }: Pickable, search: string): Pickable {
  // Made once for each search and used on both lists. It sees the name as shown, so a person
  // listed by email is found by email.
  const isWanted = nameFilter(search);
  const matches = ({ name }: PickRow) => isWanted(name);
  return { agents: agents.filter(matches), people: people.filter(matches) };
}

/**
 * Works on a copy, so the set passed in is unchanged and React sees a new one. Delete answers
 * false for a missing key, which is then added: with "agent:a1" picked, toggling it gives an empty
 * set, and toggling "user:u1" gives both.
 */
export function withToggled(picks: ReadonlySet<string>, key: string): ReadonlySet<string> {
  const next = new Set(picks);
  if (!next.delete(key)) next.add(key);
  return next;
}

/**
 * In pixels, and equal to the h-8 of the row's label at the usual root size of 16. Change both
 * together, or the rows no longer match the height they are given.
 */
const ROW_HEIGHT = 32;

interface PickSectionsProps {
  /**
   * May be narrowed by a search. Picks that are not shown stay in the set, since toggling a row
   * touches its own key alone.
   */
  readonly shown: Pickable;
  readonly picks: ReadonlySet<string>;
  readonly onPicks: (picks: ReadonlySet<string>) => void;
  /** Who belongs to the group in any case, and what is said beside the name. */
  readonly certain?: { readonly key: string; readonly note: string };
  readonly className?: string;
}

export function PickSections({ shown, picks, onPicks, certain, className }: PickSectionsProps) {
  const { t } = useI18n();
  // The number in the title counts the rows shown, not the ticked ones, so it shrinks with a
  // search.
  const section = (kind: keyof Pickable, title: PlainTextKey) => ({
    key: kind,
    title: `${t(title)} · ${shown[kind].length}`,
    rows: shown[kind],
  });
  return (
    <SectionsInSight
      className={className ?? ""}
      rowHeight={ROW_HEIGHT}
      sections={[
        section("agents", "settings.chat.group_pick_agents"),
        section("people", "settings.chat.group_pick_members"),
      ]}
      drawRow={(row) => {
        // Such a row is ticked and disabled without being in picks, so whoever reads picks must
        // not expect to find it there. Without certain, the comparison is with undefined and no
        // row matches.
        const isCertain = row.key === certain?.key;
        return (
          <label
            key={row.key}
            className="flex h-8 items-center gap-2.5 rounded-md px-2 hover:bg-accent/60"
          >
            <Checkbox
              checked={isCertain || picks.has(row.key)}
              disabled={isCertain}
              onCheckedChange={() => onPicks(withToggled(picks, row.key))}
            />
            <Face row={row} />
            <span className="truncate">{row.name}</span>
            {isCertain && (
              <span className="ml-auto shrink-0 text-muted-foreground text-xs">{certain.note}</span>
            )}
          </label>
        );
      }}
    />
  );
}

function Face({ row: { name, avatar, image = null } }: { readonly row: PickRow }) {
  // Only undefined means a person. An agent whose avatar is null is still drawn as an agent, so
  // this must not become a test for falsy values.
  return avatar === undefined ? (
    <EntityAvatar kind="person" name={name} src={image} size="xs" />
  ) : (
    <AgentAvatar name={name} avatar={avatar} size="xs" />
  );
}
