// Where a new agent runs: in the cloud, or on one of the computers that are online.

import type { ComputerRecord, ComputersAnswer } from "@orvane/protocol/records/computers";
import { Check } from "lucide-react";
import type { QueryResult } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { LoadFailure } from "../../design/load-failure.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { RuntimeIcon } from "../../design/runtime-icon.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { UnlessAccessIsOff } from "../computers/access-off.tsx";
import {
  ComputerPlatformIcon,
  ComputerStateDot,
  computerSystem,
} from "../computers/computer-identity.tsx";
import { useAgentText } from "./models.ts";

export type RuntimeKind = "cloud" | "local";

/**
 * Also the order of the two buttons.
 */
const kinds: readonly RuntimeKind[] = ["cloud", "local"];

/**
 * The computers come as runtimes; list is needed besides for what they cannot tell: whether
 * loading is still going on or failed, and whether another computer may be paired.
 */
interface RuntimePickerProps {
  readonly kind: RuntimeKind;
  readonly onKindChange: (kind: RuntimeKind) => void;
  readonly runtimes: readonly ComputerRecord[];
  readonly selectedId: string;
  readonly onRuntimeSelect: (id: string) => void;
  readonly onConnect: () => void;
  /** Where the computers come from. */
  readonly list: QueryResult<ComputersAnswer>;
}

/**
 * Holds no state: the caller owns both the kind and the chosen computer. Everything but the kind
 * and its handler is handed on to ComputerChoice, which exists only while "local" is chosen.
 */
export function RuntimePicker({ kind, onKindChange, ...computers }: RuntimePickerProps) {
  const text = useAgentText();
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className="mb-1.5 font-medium">{text("create.runtime_label")}</legend>
      <div className="grid grid-cols-2 gap-2">
        {kinds.map((option) => (
          <button
            key={option}
            type="button"
            aria-pressed={option === kind}
            onClick={() => onKindChange(option)}
            className={mergeClassNames(
              "flex items-center gap-3 rounded-xl border px-3 py-2.5 text-left",
              option === kind
                ? "border-ring bg-primary-soft ring-1 ring-ring"
                : "hover:bg-accent/50",
            )}
          >
            <RuntimeIcon kind={option} className="size-4.5 shrink-0 text-muted-foreground" />
            <span className="min-w-0">
              <span className="block font-medium">{text(`create.runtime_${option}`)}</span>
              <span className="block text-muted-foreground text-xs">
                {text(`create.runtime_${option}_hint`)}
              </span>
            </span>
          </button>
        ))}
      </div>
      {kind === "local" && <ComputerChoice {...computers} />}
    </fieldset>
  );
}

/**
 * Derived from the picker's props, so that it matches the rest the picker passes on.
 */
type ComputerChoiceProps = Omit<RuntimePickerProps, "kind" | "onKindChange">;

/**
 * Goes through the cases in order: no answer yet or a failure, no computer online, and last the
 * list to choose from. Each return relies on the ones before it.
 */
function ComputerChoice({
  runtimes,
  selectedId,
  onRuntimeSelect,
  onConnect,
  list,
}: ComputerChoiceProps) {
  const text = useAgentText();
  const { openSettings } = useWorkbenchActions();
  // Only computers that are online can be chosen. Those offline are merely counted, and a computer
  // in any other state would appear in neither.
  const online = runtimes.filter(({ state }) => state === "online");
  const offline = runtimes.filter(({ state }) => state === "offline").length;
  // Asks for data and not for isError first, so a list that is there stays usable when the query
  // also reports an error.
  if (!list.data) {
    return (
      <div className="grid place-items-center rounded-xl border px-4 py-6">
        {list.isError ? <LoadFailure query={list} /> : <Spinner size={16} />}
      </div>
    );
  }
  // With two computers offline the text counts 2; with none at all it gives the general hint. Both
  // cases offer to connect one.
  if (online.length === 0) {
    return (
      <UnlessAccessIsOff>
        <div className="flex items-center gap-4 rounded-xl border px-4 py-3">
          <div className="min-w-0 grow">
            <p className="font-medium">{text("create.runtime_none_online")}</p>
            <p className="text-muted-foreground text-xs">
              {offline > 0
                ? text("create.runtime_offline_count", { count: offline })
                : text("create.runtime_none_hint")}
            </p>
          </div>
          <Button variant="outline" size="sm" onClick={onConnect}>
            {text("create.runtime_connect")}
          </Button>
        </div>
      </UnlessAccessIsOff>
    );
  }
  // Pairing is offered unless can_pair is false, so an answer without that field still allows it.
  // The button to manage computers needs a selection and goes away while selectedId is empty.
  return (
    <div className="rounded-xl border p-2">
      <p className="px-2 py-1 text-muted-foreground text-xs">{text("create.runtime_choose")}</p>
      {online.map((computer) => (
        <ComputerRow
          key={computer.id}
          computer={computer}
          selected={computer.id === selectedId}
          onSelect={() => onRuntimeSelect(computer.id)}
        />
      ))}
      <div className="flex gap-4 px-2 pt-1">
        {list.data.can_pair !== false && (
          <Button variant="link" size="sm" className="px-0" onClick={onConnect}>
            {text("create.runtime_connect_another")}
          </Button>
        )}
        {selectedId && (
          <Button
            variant="link"
            size="sm"
            className="px-0"
            onClick={() => openSettings("computers")}
          >
            {text("create.runtime_manage_selected")}
          </Button>
        )}
      </div>
    </div>
  );
}

/**
 * The computer has to be online: the row does not look at its state.
 */
interface ComputerRowProps {
  readonly computer: ComputerRecord;
  readonly selected: boolean;
  readonly onSelect: () => void;
}

/**
 * The dot is drawn as "online" without asking, because ComputerChoice passes on only such
 * computers.
 */
function ComputerRow({ computer, selected, onSelect }: ComputerRowProps) {
  const { t } = useI18n();
  const text = useAgentText();
  const { name, hostname, platform, logo_url, capabilities } = computer;
  // Empty texts count as missing too: a name of "" with the hostname "studio" shows "studio".
  const shownName = name || hostname || text("create.runtime_unnamed");
  // Compared with 0 before the badge is drawn, since React would print a bare 0.
  const found = capabilities.agents.length;
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onSelect}
      className={mergeClassNames(
        "flex w-full items-center gap-3 rounded-lg px-2 py-1.5 text-left",
        selected ? "bg-accent" : "hover:bg-accent/50",
      )}
    >
      <span className="relative">
        <ComputerPlatformIcon url={logo_url} name={shownName} platform={platform} />
        <ComputerStateDot
          state="online"
          className="absolute -right-0.5 -bottom-0.5 ring-2 ring-background"
        />
      </span>
      <span className="min-w-0 grow">
        <span className="block truncate font-medium">{shownName}</span>
        <span className="block truncate text-muted-foreground text-xs">
          {computerSystem(t, computer)}
        </span>
      </span>
      {found > 0 && <Badge>{t("settings.computers.ready_short", { count: found })}</Badge>}
      {selected && <Check className="size-4 shrink-0 text-primary" />}
    </button>
  );
}
