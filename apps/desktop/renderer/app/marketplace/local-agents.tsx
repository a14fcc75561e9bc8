// Agent programs on the user's computers: each can become an agent of the workspace.

import { readName } from "@orvane/protocol/names";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { nameFilter } from "@orvane/protocol/search-text";
import { Monitor } from "lucide-react";
import { useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentsQuery } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { SelectField } from "../../design/select.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { UnlessAccessIsOff } from "../computers/access-off.tsx";
import { displayVersion, uniqueName } from "../computers/agent-programs.ts";
import { computerDisplayName, LocalAgentLogo } from "../computers/computer-identity.tsx";
import { ScanAgain } from "../computers/scan-again.tsx";
import { AddProgramDialog, useComputerLabel } from "./add-program.tsx";
import { groupPrograms, type LocalProgramGroup, usableComputers } from "./local-programs.ts";
import { CardGridSkeleton, NothingToShow, Tile, TileGrid } from "./tiles.tsx";

/**
 * Shares the value space of computer ids in the select field, so it must not be the id of a
 * computer.
 */
const ALL = "__all__";

/**
 * Kept from the click on, so the suggested name does not change under the user when the list of
 * agents does. The group kept here is a reserve: the dialog takes the current group of the same id
 * while there is one, and so learns that a computer went offline.
 */
interface Choice {
  readonly group: LocalProgramGroup;
  readonly name: string;
  /** Each choice starts afresh, also that of the same program. */
  readonly turn: number;
}

/**
 * Narrows in steps: computers that may get agents, then the chosen one of them, then their
 * programs grouped by id, then the names that match the search. The later steps run on each render
 * from the lists as they are, so a change on a computer shows without any state to bring up to
 * date.
 */
export function LocalAgentsList({ search }: { readonly search: string }) {
  const text = useNamespacedT("agent-marketplace");
  const activeWorkspaceId = useWorkspaceId();
  const list = useComputersList();
  const agents = useAgentsQuery(activeWorkspaceId);
  const labelOf = useComputerLabel();
  const [wanted, setWanted] = useState(ALL);
  const [chosen, setChosen] = useState<Choice>();
  const [open, setOpen] = useState(false);

  // An error counts only while there is no list at all. One that was loaded before stays in sight.
  if (!list.data && list.isError)
    return (
      <LoadFailure
        query={list}
        title={text("local.load_failed")}
        retry={text("retry")}
        className="justify-center py-16"
      />
    );
  // The agents are awaited because their names decide which suggestion is free. If they cannot be
  // loaded, the programs are shown all the same, and the set of taken names is empty.
  if (!list.data || !(agents.data || agents.isError)) return <CardGridSkeleton />;

  const computers = usableComputers(list.data.computers);
  // A computer that has left the list would leave nothing to show, so the filter falls back to
  // all. `wanted` keeps its value, and the filter applies again if the computer returns.
  const filter = computers.some(({ id }) => id === wanted) ? wanted : ALL;
  // Filtering comes before grouping, so with one computer chosen each group has that computer as
  // its host, and the dialog offers no other.
  const groups = groupPrograms(computers.filter(({ id }) => filter === ALL || id === filter));
  const isWanted = nameFilter(search);
  // Kept apart from `groups` so that an empty result can be explained: programs without a match
  // mean a search in vain, while no groups mean that none were found.
  const shown = groups.filter(({ name }) => isWanted(name));
  // Names are compared in the form that `readName` gives them. With an agent Fern in the
  // workspace, a program Fern is offered as "Fern 2".
  const taken = new Set((agents.data?.agents ?? []).map(({ callsign }) => readName(callsign)));
  const choose = (group: LocalProgramGroup) => {
    const name = uniqueName(group.name, taken);
    // The turn is the dialog's key: choosing the same program twice goes from 1 to 2 and mounts a
    // new dialog, without the name or computer picked before. Closing changes `open` and leaves
    // the choice in place.
    setChosen((last) => ({ group, name, turn: (last?.turn ?? 0) + 1 }));
    setOpen(true);
  };
  return (
    <>
      {computers.length > 0 && (
        <div className="mb-3 flex items-center justify-between gap-3">
          <p className="text-muted-foreground">
            {text("local.summary", { computers: computers.length, agents: groups.length })}
          </p>
          <SelectField
            size="sm"
            className="w-56"
            aria-label={text("local.computer")}
            value={filter}
            onValueChange={setWanted}
            options={[
              { value: ALL, label: text("local.all_computers") },
              ...computers.map((computer) => ({ value: computer.id, label: labelOf(computer) })),
            ]}
          />
        </div>
      )}
      {shown.length > 0 ? (
        <TileGrid>
          {shown.map((group) => (
            <ProgramTile key={group.id} group={group} onChoose={() => choose(group)} />
          ))}
        </TileGrid>
      ) : search.trim() && groups.length > 0 ? (
        <NothingToShow searched />
      ) : (
        <UnlessAccessIsOff>
          <NoPrograms computers={computers} />
        </UnlessAccessIsOff>
      )}
      {chosen && (
        <AddProgramDialog
          key={chosen.turn}
          group={groups.find(({ id }) => id === chosen.group.id) ?? chosen.group}
          suggestedName={chosen.name}
          open={open}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

interface ProgramTileProps {
  readonly group: LocalProgramGroup;
  readonly onChoose: () => void;
}

function ProgramTile({ group: { id, name, hosts }, onChoose }: ProgramTileProps) {
  const text = useNamespacedT("agent-marketplace");
  // The type of `hosts` promises at least one, so this needs no check. The tile speaks for the
  // first host, which is also the one that the dialog starts with.
  const [{ computer, program }] = hosts;
  // Two hosts leave one other, which selects the text for many. A single host leaves 0 and selects
  // the plain one.
  const others = hosts.length - 1;
  const version = displayVersion(program.version);
  const values = { name, computer: computerDisplayName(computer, ""), count: hosts.length, others };
  return (
    <Tile
      face={<LocalAgentLogo driverId={id} ready={program.ready} className="size-10" />}
      name={name}
      notes={version && <span className="text-faint-foreground text-xs leading-4">{version}</span>}
      description={text(others > 0 ? "local.description_many" : "local.description", values)}
      onOpen={onChoose}
    />
  );
}

/**
 * Tells a user without any usable computer from one whose computers have no program. Both can scan
 * again or go to the settings for computers.
 */
function NoPrograms({ computers }: { readonly computers: readonly ComputerRecord[] }) {
  const text = useNamespacedT("agent-marketplace");
  const { openSettings } = useWorkbenchActions();
  return (
    <div className="flex flex-col items-center gap-4 py-16 text-center">
      <Monitor className="size-7 text-faint-foreground" aria-hidden="true" />
      <p className="max-w-sm text-pretty text-muted-foreground">
        {text(computers.length > 0 ? "local.none_found" : "local.no_computer")}
      </p>
      <div className="flex flex-wrap justify-center gap-2">
        <ScanAgain computers={computers} />
        <Button size="sm" variant="outline" onClick={() => openSettings("computers")}>
          {text("local.manage_computers")}
        </Button>
      </div>
    </div>
  );
}
