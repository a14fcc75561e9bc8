// Makes agents of the programs that were found on a computer. Each row keeps its own
// name and outcome, so that what failed can be mended and tried again alone.

import { nameFrom, readName } from "@orvane/protocol/names";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";
import { BotMessageSquare } from "lucide-react";
import { useEffect, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentsQuery } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { Checkbox } from "../../design/checkbox.tsx";
import { Dialog, DialogContent, DialogFooter, DialogHeader } from "../../design/dialog.tsx";
import { Input } from "../../design/input.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { useAgentLimitText } from "../agents/limit-text.ts";
import { useProgramNotes } from "../agents/program-notes.ts";
import {
  defaultModelIdOf,
  displayVersion,
  readyAgentsFirst,
  uniqueName,
} from "./agent-programs.ts";
import { computerDisplayName, LocalAgentLogo } from "./computer-identity.tsx";
import { ScanAgain } from "./scan-again.tsx";

/**
 * How long NothingFound goes on showing the scan as running before it says that nothing was found:
 * 20 seconds, counted from when it is mounted.
 */
const SCANNING_MS = 20_000;
/**
 * The most characters that the name field of a row lets somebody type.
 */
const NAME_LIMIT = 60;

/**
 * What the dialog remembers of one program. The error is null while there is nothing to tell, and
 * the name is kept as typed; it only goes through nameFrom when it is sent.
 */
interface NewAgentRow {
  readonly checked: boolean;
  readonly name: string;
  /**
   * Set once the agent was made and never taken back. It locks the row and keeps it out of the
   * next selection, so that trying again makes no second agent.
   */
  readonly created: boolean;
  readonly error: string | null;
}

/**
 * Keyed by program id, not by position: readyAgentsFirst may put the programs in another order
 * once one gets ready, and what was typed must stay with its program.
 */
type Rows = Readonly<Record<string, NewAgentRow>>;

/** The next program would fail in the same way. */
const finalFailures = ["agent_limit_reached", "computer_offline", "computer_not_yours"];

/**
 * Computer and program must both match, as the same program can be on several computers. An
 * archived agent doesn't count, so its program is offered ticked again.
 */
function isAdded(agents: readonly AgentRecord[], computerId: string, programId: string): boolean {
  return agents.some(
    (agent) =>
      agent.runtime_kind === "local" &&
      agent.local_runtime_id === computerId &&
      agent.local_agent_driver === programId &&
      !agent.archived_at,
  );
}

/** Rows that stand keep what was typed; new programs get names that nobody has. */
function withNewRows(
  rows: Rows,
  programs: readonly LocalAgentProgram[],
  agents: readonly AgentRecord[],
  computerId: string,
): Rows {
  // Only own keys count as rows, so an id that is also the name of something every object inherits
  // is still seen as missing.
  const missing = programs.filter(({ id }) => !Object.hasOwn(rows, id));
  // The very same object has to come back here. The caller compares by identity and sets its state
  // during rendering, so a fresh copy would make it render without end.
  if (missing.length === 0) return rows;
  // Names of agents and of rows alike, in the form that readName gives, because uniqueName looks
  // them up in that form. A name somebody has just typed into another row is therefore taken too.
  const taken = new Set(
    [...agents.map(({ callsign }) => callsign), ...Object.values(rows).map(({ name }) => name)].map(
      readName,
    ),
  );
  // Goes one by one, adding each name to the taken ones before the next is chosen. Two new
  // programs called "Helper" become "Helper" and "Helper 2"; if an agent is called "Helper"
  // already, they become "Helper 2" and "Helper 3".
  const added = missing.map(({ id, name: wanted }) => {
    const name = uniqueName(wanted, taken);
    taken.add(readName(name));
    // A program that already has an agent here starts unticked. It can still be ticked, and then
    // makes another agent under the free name chosen above.
    const checked = !isAdded(agents, computerId, id);
    return [id, { checked, name, created: false, error: null }] as const;
  });
  return { ...rows, ...Object.fromEntries(added) };
}

interface AddComputerAgentsProps {
  readonly computerId: string;
  readonly onClose: () => void;
}

/**
 * Holds the rows for as long as it is mounted. Programs come from the computer's record and may
 * turn up while the dialog is open; withNewRows gives them rows, and create sends the ticked ones
 * and writes each outcome back into its row.
 */
export function AddComputerAgents({ computerId, onClose }: AddComputerAgentsProps) {
  const text = useNamespacedT("settings.computers.add_agents");
  const activeWorkspaceId = useWorkspaceId();
  const { execute: createAgent } = useCoreCommand("POST /api/app/agents", {
    failed: text("create_failed"),
    reasons: {
      callsign_taken: text("name_taken"),
      agent_limit_reached: useAgentLimitText("settings.computers.add_agents.limit_reached"),
      computer_offline: text("computer_offline"),
    },
    shownHere: true,
  });
  // Undefined until the agents have arrived. No rows are made before that, since nobody could tell
  // which names are taken or which programs have been added.
  const agents = useAgentsQuery(activeWorkspaceId).data?.agents;
  const computer = useComputersList().data?.computers.find(({ id }) => id === computerId);
  const programs = readyAgentsFirst(computer?.capabilities.agents ?? []);
  const [rows, setRows] = useState<Rows>({});
  const [busy, setBusy] = useState(false);
  // The state is brought up to date while rendering, not in an effect. This pass already works
  // with the new rows, React then renders again at once, and that pass finds nothing missing and
  // gets the same object back.
  const current = agents ? withNewRows(rows, programs, agents, computerId) : rows;
  if (current !== rows) setRows(current);

  // Builds on the latest rows, not on those of this render: create calls it after waiting for the
  // service, when its own rows are out of date. An id without a row changes nothing.
  const change = (id: string, fields: Partial<NewAgentRow>) =>
    setRows((all) => {
      const row = all[id];
      return row ? { ...all, [id]: { ...row, ...fields } } : all;
    });
  // A created row stays ticked but is left out. When the second of three fails because its name is
  // taken, the first and third are made, and the next click sends the second alone.
  const selection = programs.filter(({ id }) => current[id]?.checked && !current[id].created);
  // Sends one program after another, so that a final failure can stop the rest. It reads the names
  // from the render in which it was clicked; the fields are disabled while busy, so those names
  // stay what is shown.
  const create = async () => {
    setBusy(true);
    let failed = false;
    for (const program of selection) {
      const name = nameFrom(current[program.id]?.name ?? "");
      // Without a usable name the service isn't asked at all. The row gets its error, and the
      // others still have their turn.
      if (!name) {
        change(program.id, { error: text("name_required") });
        failed = true;
        continue;
      }
      const result = await createAgent({
        workspaceId: activeWorkspaceId,
        body: {
          callsign: name,
          runtime_kind: "local",
          local_runtime_id: computerId,
          local_agent_driver: program.id,
          model: defaultModelIdOf(program),
          thinking_level: null,
        },
      });
      if (result.ok) {
        change(program.id, { created: true, error: null });
        continue;
      }
      change(program.id, { error: result.problem });
      failed = true;
      // The rows behind this one stay ticked and without an error. If the limit is reached at the
      // second of four, the first is made, the second tells why, and three are left to submit.
      if (finalFailures.includes(result.error.code)) break;
    }
    setBusy(false);
    // One failure keeps the dialog open, as its row shows what to mend. It closes by itself only
    // when the whole selection went through.
    if (!failed) onClose();
  };
  return (
    <>
      <DialogHeader
        className="pr-0"
        icon={BotMessageSquare}
        title={text("title")}
        description={text("description", {
          computer: computer ? computerDisplayName(computer, "") : "",
        })}
      />
      {programs.length === 0 ? (
        <NothingFound computer={computer} />
      ) : (
        <ul className="flex flex-col divide-y rounded-lg border">
          {programs.map((program) => {
            // Programs can be known before the agents are, and then there is no row to draw yet.
            const row = current[program.id];
            return (
              row && (
                <ProgramRow
                  key={program.id}
                  program={program}
                  row={row}
                  busy={busy}
                  added={isAdded(agents ?? [], computerId, program.id)}
                  onChange={(fields) => change(program.id, { ...fields, error: null })}
                />
              )
            );
          })}
        </ul>
      )}
      <p className="text-muted-foreground text-xs">{text("note")}</p>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          {text("skip")}
        </Button>
        <Button
          loading={busy}
          disabled={computer?.state !== "online" || selection.length === 0}
          onClick={() => void create()}
        >
          {text("submit", { count: selection.length })}
        </Button>
      </DialogFooter>
    </>
  );
}

interface ProgramRowProps {
  readonly program: LocalAgentProgram;
  readonly row: NewAgentRow;
  readonly busy: boolean;
  /**
   * Comes from the list of agents, whereas the row's own created flag tells what this dialog did.
   */
  readonly added: boolean;
  readonly onChange: (fields: Partial<NewAgentRow>) => void;
}

function ProgramRow({ program, row, busy, added, onChange }: ProgramRowProps) {
  const text = useNamespacedT("settings.computers.add_agents");
  const { checked, name, created, error } = row;
  // Having been made just now goes before having been there, as both hold once the new agent is in
  // the list. When neither holds this is false, and the line below drops it along with a missing
  // version.
  const note = created ? text("added") : added && text("already_added");
  const notes = useProgramNotes(program);
  return (
    <li className="flex items-center gap-3 px-3 py-2.5">
      <Checkbox
        aria-label={program.name}
        checked={checked || created}
        disabled={busy || created}
        onCheckedChange={(next) => onChange({ checked: next })}
      />
      <LocalAgentLogo driverId={program.id} ready={program.ready} />
      <div className="min-w-0 grow">
        <Input
          className="h-8"
          aria-label={text("name_label", { agent: program.name })}
          aria-invalid={error !== null}
          maxLength={NAME_LIMIT}
          value={name}
          disabled={busy || created || !checked}
          onChange={({ target }) => onChange({ name: target.value })}
        />
        <p className="mt-1 truncate text-muted-foreground text-xs">
          {[program.name, displayVersion(program.version), note].filter(Boolean).join(" · ")}
        </p>
        {notes && <p className="text-muted-foreground text-xs">{notes}</p>}
        {error && <p className="text-destructive text-xs">{error}</p>}
      </div>
    </li>
  );
}

/**
 * Stands in for the list also while the computer itself isn't known yet. Only a computer that is
 * online is said to be scanning.
 */
function NothingFound({ computer }: { readonly computer: ComputerRecord | undefined }) {
  const text = useNamespacedT("settings.computers.add_agents");
  const [isEarly, setEarly] = useState(true);
  // Runs once for each mounting and doesn't watch the computer's state. One that comes online
  // after 5 seconds shows the spinner for the 15 that remain, then the offer to scan again. The
  // timer is cleared so that none fires after unmounting.
  useEffect(() => {
    const timer = setTimeout(() => setEarly(false), SCANNING_MS);
    return () => clearTimeout(timer);
  }, []);
  const isOnline = computer?.state === "online";
  return (
    <div className="flex flex-col items-center gap-3 rounded-lg border border-dashed px-6 py-8 text-center text-muted-foreground">
      {isEarly && isOnline ? (
        <span className="flex items-center gap-2">
          <Spinner size={14} /> {text("scanning")}
        </span>
      ) : (
        text("none_found")
      )}
      {!isEarly && computer && <ScanAgain computers={[computer]} />}
    </div>
  );
}

interface AddComputerAgentsDialogProps {
  readonly computerId: string;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

/**
 * Closing from within takes the same way as closing the dialog itself, through onOpenChange. The
 * corner button is left out, as the footer has one for skipping, which is disabled while agents
 * are being made.
 */
export function AddComputerAgentsDialog({
  computerId,
  open,
  onOpenChange,
}: AddComputerAgentsDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent showCloseButton={false} className="sm:max-w-xl">
        <AddComputerAgents computerId={computerId} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}
