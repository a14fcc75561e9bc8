// The computers of the workspace by their state, the machine in use before all others.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { nameFilter } from "@orvane/protocol/search-text";
import { BotMessageSquare, MonitorCog } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useCoreQuery } from "../../data/hooks.ts";
import { LoadFailure } from "../../design/load-failure.tsx";
import { SearchField } from "../../design/search-field.tsx";
import { PageHeader } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { readyAgentsFirst } from "./agent-programs.ts";
import {
  type ComputerGroup,
  ComputerPlatformIcon,
  ComputerStateBadge,
  ComputerStateDot,
  computerGroup,
  computerSystem,
  type ThisComputerEntry,
  useComputerName,
} from "./computer-identity.tsx";
import { ConnectComputerDialog } from "./connect-dialog.tsx";
import { needsReconnecting } from "./host-version.ts";

/**
 * Sets the order of the sections on the page. A group missing here would hide its computers.
 */
const groups: readonly ComputerGroup[] = ["online", "offline", "connecting"];

/**
 * What the search looks through. The platform and arch are the raw values of the record, not the
 * label on the card. The names of all programs are included, also those that the card has no room
 * for.
 */
function textsOf(computer: ComputerRecord) {
  const { name, description, hostname, platform, arch, capabilities } = computer;
  const programs = capabilities.agents.map((program) => program.name);
  return [name, description, hostname, platform, arch, ...programs];
}

interface ComputerListProps {
  readonly thisComputer: ThisComputerEntry | undefined;
  /**
   * Placed between the page header and the search field, and shown whatever state the list is in.
   */
  readonly header: ReactNode;
  /**
   * Keeps the skeleton up even when the list has already arrived.
   */
  readonly waiting: boolean;
  readonly onOpen: (computerId: string) => void;
}

/**
 * Filters, sorts and then groups the computers, in that order. The search text and the open state
 * of the connect dialog live here, so a card as well as the page header can open that dialog.
 */
export function ComputerList({ thisComputer, header, waiting, onOpen }: ComputerListProps) {
  const { t, locale } = useI18n();
  const nameOf = useComputerName();
  const query = useComputersList();
  // The status of this machine itself, apart from the workspace's list. Its paused flag affects
  // the one card whose id is that of thisComputer.
  const { data: own } = useCoreQuery(["computer"], "computer.getStatus", {});
  const { data } = query;
  // An answer without can_pair counts as permission; just an explicit false takes it away. Before
  // the list has loaded, pairing isn't offered.
  const canPair = data !== undefined && data.can_pair !== false;
  const [connecting, setConnecting] = useState(false);
  const [typed, setTyped] = useState("");
  const isWanted = nameFilter(typed);
  const found = (data?.computers ?? []).filter((computer) => isWanted(...textsOf(computer)));
  // Puts this machine first: if one is it, the difference is 0 - 1 = -1. For two others it is 0,
  // and || passes on to the names, compared as displayed and by the rules of the locale. Without
  // thisComputer no id matches, and names alone decide.
  const inOrder = found.toSorted(
    (one, other) =>
      Number(other.id === thisComputer?.id) - Number(one.id === thisComputer?.id) ||
      nameOf(one).localeCompare(nameOf(other), locale),
  );
  const open = (computer: ComputerRecord) => {
    // A computer in the connecting group goes to the connect dialog if the person may bind agents
    // to it. Without that permission it opens like any other.
    const isUnfinished = computerGroup(computer) === "connecting" && computer.can.bind_agent;
    if (isUnfinished) setConnecting(true);
    else onOpen(computer.id);
  };
  // Reads computerGrid, which is declared further down. That works because rendering happens after
  // the whole module has been evaluated.
  const body = () => {
    // Loading is settled before the empty case, or a list that hasn't arrived would be announced
    // as having no computers.
    if (waiting || (!data && !query.isError)) return <ListSkeleton />;
    // Reached when the query failed and left nothing to show. If an earlier list is still there,
    // it stays visible despite the error.
    if (!data) return <LoadFailure query={query} failed={t("settings.computers.load_failed")} />;
    if (found.length === 0) return <NoComputers typed={typed} />;
    return groups.map((group) => {
      // Filtering keeps the sorted order, so this machine leads its own section, not the page: if
      // it is offline, the online computers still come before it. A group without computers yields
      // false, which React doesn't render.
      const computers = inOrder.filter((computer) => computerGroup(computer) === group);
      return (
        computers.length > 0 && (
          <section key={group} className="flex flex-col gap-2">
            <h2 className="flex items-center gap-2 font-medium text-muted-foreground text-xs">
              <ComputerStateDot state={group} /> {t(`settings.computers.section_${group}`)}
            </h2>
            <div className={computerGrid}>
              {computers.map((computer) => (
                <ComputerCard
                  key={computer.id}
                  computer={computer}
                  ownLabel={computer.id === thisComputer?.id ? thisComputer.label : undefined}
                  isTurnedOff={computer.id === thisComputer?.id && own?.paused === true}
                  onOpen={() => open(computer)}
                />
              ))}
            </div>
          </section>
        )
      );
    });
  };
  return (
    <div className="flex flex-col gap-5">
      <PageHeader
        icon={MonitorCog}
        title={t("settings.computers.title")}
        description={t("settings.computers.description")}
        actions={
          canPair && <ConnectComputerDialog open={connecting} onOpenChange={setConnecting} />
        }
      />
      {header}
      <SearchField
        value={typed}
        onValueChange={setTyped}
        placeholder={t("settings.computers.search_placeholder")}
      />
      {body()}
      {canPair && (
        <p className="text-muted-foreground text-xs">{t("settings.computers.directory_footer")}</p>
      )}
    </div>
  );
}

/** A card has room for the name beside its signs, however far the page is zoomed in. */
const computerGrid = "grid grid-cols-[repeat(auto-fill,minmax(min(17rem,100%),1fr))] gap-2.5";

interface ComputerCardProps {
  readonly computer: ComputerRecord;
  /**
   * Set for this machine alone; without it the card has no label beside the name.
   */
  readonly ownLabel: string | undefined;
  /** Its person doesn't let agents use it. */
  readonly isTurnedOff: boolean;
  readonly onOpen: () => void;
}

/**
 * Sums up one computer in a single button. The badge takes its colour and its words from different
 * sources, so the two have to be changed together.
 */
function ComputerCard({ computer, ownLabel, isTurnedOff, onOpen }: ComputerCardProps) {
  const { t } = useI18n();
  // Reads isRetired, which is declared below, so it may be called from the markup but not before
  // that line, where it would throw. The need to reconnect outranks access being turned off, and
  // both outrank the state.
  const state = () => {
    if (isRetired) return t("settings.computers.needs_reconnect");
    if (isTurnedOff) return t("desktop.my_computer.access_off");
    // Uses the state of the record itself, while the colour of the badge comes from its group.
    // Each possible state therefore needs a text of its own.
    return t(`settings.computers.state_${computer.state}`);
  };
  const name = useComputerName()(computer);
  const isRetired = needsReconnecting(computer);
  const programs = readyAgentsFirst(computer.capabilities.agents);
  // Names at most two programs, so the order chosen above decides which ones are seen. With three
  // programs the text is "discovered_many" with two names and the count 3; with two it is
  // "discovered" and both are named.
  const names = programs
    .slice(0, 2)
    .map((program) => program.name)
    .join(t("settings.computers.name_separator"));
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex min-w-0 flex-col gap-2.5 rounded-xl border bg-card p-3.5 text-left transition-colors duration-fast hover:bg-muted/60"
    >
      <span className="flex w-full items-start gap-3">
        <ComputerPlatformIcon url={computer.logo_url} name={name} platform={computer.platform} />
        <span className="min-w-0 grow">
          <span className="flex items-center gap-1.5">
            <span className="truncate font-medium">{name}</span>
            {ownLabel && (
              <span className="shrink-0 rounded-full bg-primary-soft px-1.5 font-medium text-[0.6875rem] text-link">
                {ownLabel}
              </span>
            )}
          </span>
          <span className="flex items-center justify-between gap-2">
            <span className="truncate text-muted-foreground text-xs">
              {computerSystem(t, computer)}
            </span>
            <ComputerStateBadge
              state={isRetired ? "retired" : computerGroup(computer)}
              label={state()}
            />
          </span>
        </span>
      </span>
      {computer.description && (
        <span className="line-clamp-2 text-muted-foreground text-xs">{computer.description}</span>
      )}
      {programs.length > 0 && (
        <span className="flex w-full items-start gap-1.5 text-muted-foreground text-xs">
          <BotMessageSquare className="mt-px size-3.5 shrink-0" />
          <span className="line-clamp-2">
            {t(`settings.computers.${programs.length > 2 ? "discovered_many" : "discovered"}`, {
              names,
              count: programs.length,
            })}
          </span>
        </span>
      )}
    </button>
  );
}

function NoComputers({ typed }: { readonly typed: string }) {
  const { t } = useI18n();
  // Spaces alone don't count as a search, so they bring up the text for an empty workspace instead
  // of a message about missing results.
  const isFiltered = typed.trim() !== "";
  return (
    <div className="flex flex-col items-center gap-1 rounded-xl border border-dashed px-6 py-10 text-center">
      <p className="font-medium">
        {isFiltered
          ? t("settings.computers.no_results", { query: typed })
          : t("settings.computers.empty_title")}
      </p>
      {!isFiltered && (
        <p className="text-muted-foreground">{t("settings.computers.empty_short")}</p>
      )}
    </div>
  );
}

/**
 * Uses the same grid as the real cards, so the columns stay in place when the list replaces it.
 */
function ListSkeleton() {
  return (
    <div className={computerGrid}>
      {[0, 1, 2].map((card) => (
        <div key={card} className="flex gap-3 rounded-xl border p-3.5">
          <Skeleton className="size-9" />
          <div className="flex grow flex-col gap-2 pt-1">
            <Skeleton className="h-3 w-2/3" />
            <Skeleton className="h-3 w-1/3" />
          </div>
        </div>
      ))}
    </div>
  );
}
