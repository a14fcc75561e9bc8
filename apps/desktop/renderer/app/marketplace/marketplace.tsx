// Ready-made agents and teams, to look through and to add.

import { readName } from "@orvane/protocol/names";
import type { MarketplaceEntry, MarketplaceTab } from "@orvane/protocol/records/marketplace";
import {
  BookOpen,
  Briefcase,
  ChevronDown,
  FlaskConical,
  Folder,
  Heart,
  LayoutGrid,
  type LucideIcon,
  Megaphone,
  Monitor,
  Plus,
  Sparkles,
  Target,
} from "lucide-react";
import { useEffect, useState } from "react";
import { useApiQuery } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useWorkspaceAgents, useWorkspaceRecord } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { PillToggle } from "../../design/pill-toggle.tsx";
import { SearchField } from "../../design/search-field.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { uniqueName } from "../computers/agent-programs.ts";
import { AddEntryDialog } from "./add-entry.tsx";
import { EntryList, type Question } from "./entry-list.tsx";
import { LocalAgentsList } from "./local-agents.tsx";
import { CardGridSkeleton, NothingToShow, NotLoaded } from "./tiles.tsx";

/**
 * Draws the marketplace page: a search field, a row of filter pills built from the fetched config,
 * and below them the list of the active pill. The active tab is worked out on every render from
 * the last pill clicked and from what the config offers, so it is not kept in state. The search
 * text goes as typed to the local list, while the catalogue trims it into a question together with
 * the language and the tab. A new question may leave the previous list on screen for a moment, and
 * choosing an entry opens the dialog that adds it.
 */
const SEARCH_LIMIT = 120;
/** Quick answers follow each other without a placeholder between them. */
const PATIENCE_MS = 150;
/** The tab of what the user's own computers have; the service's tabs have other keys. */
const LOCAL = "__local";

/**
 * The Record over the icon type makes the compiler demand an entry here for each icon that the
 * protocol names.
 */
const tabIcons: Readonly<Record<MarketplaceTab["icon"], LucideIcon>> = {
  sparkles: Sparkles,
  grid: LayoutGrid,
  flask: FlaskConical,
  megaphone: Megaphone,
  target: Target,
  book: BookOpen,
  briefcase: Briefcase,
  heart: Heart,
  folder: Folder,
};

/**
 * The tab comes from the network, so its icon may be a key that the type does not know.
 * Object.hasOwn looks at the table's own keys, so that an icon called "toString" also ends at the
 * grid and not at an inherited function.
 */
function iconOf({ icon }: MarketplaceTab): LucideIcon {
  return Object.hasOwn(tabIcons, icon) ? tabIcons[icon] : LayoutGrid;
}

export function AgentMarketplace() {
  const text = useNamespacedT("agent-marketplace");
  const { locale } = useI18n();
  const config = useApiQuery("GET /api/app/agent-marketplace/config", {});
  // Counts as not allowed until the workspace record is there, which keeps the local pill hidden
  // meanwhile.
  const canCreate = useWorkspaceRecord()?.can.create_agent ?? false;
  // Holds the last pill clicked, even if that tab stops being offered. It takes effect again
  // should the tab come back.
  const [wanted, setWanted] = useState<string>();
  const [search, setSearch] = useState("");

  const tabs = config.data?.tabs ?? [];
  // The local pill waits for the service's tabs: without a config, or with an empty list of tabs,
  // it is not offered even to somebody who may create agents.
  const hasLocal = tabs.length > 0 && canCreate;
  // LOCAL is not among the fetched tabs, so it needs its own test. Before the first click wanted
  // is undefined, which matches no tab, and the default applies.
  const isOffered = wanted === LOCAL ? hasLocal : tabs.some(({ key }) => key === wanted);
  const active = isOffered ? wanted : config.data?.default_tab;

  // The order of the tests matters. An active tab wins over the loading state, so fetching the
  // config again does not replace a list with the skeleton. The failure shows when loading is over
  // without data, and the last line is reached when a config came but gave no tab to open.
  const content = () => {
    if (active === LOCAL) return <LocalAgentsList search={search} />;
    if (active) return <Catalogue tab={active} search={search} />;
    if (config.isLoading) return <CardGridSkeleton />;
    if (!config.data) return <NotLoaded query={config} />;
    return <NothingToShow searched={search !== ""} />;
  };
  return (
    <section aria-label={text("title")} className="@container flex min-w-0 grow flex-col">
      <header className="flex h-12 shrink-0 items-center gap-3 border-b px-4 [-webkit-app-region:drag] [&>*]:[-webkit-app-region:no-drag]">
        <h1 className="@max-md:sr-only shrink-0 font-semibold text-sm">{text("title")}</h1>
        <SearchField
          value={search}
          onValueChange={setSearch}
          maxLength={SEARCH_LIMIT}
          placeholder={text("search")}
          containerClassName="ml-auto max-w-64"
        />
        <CreateButton />
      </header>
      <div data-scroll-area className="min-h-0 grow overflow-y-auto">
        <div className="mx-auto max-w-5xl px-4 py-4">
          <nav aria-label={text("filters")} className="mb-4 flex flex-wrap gap-1.5">
            {tabs.map((tab) => {
              const Icon = iconOf(tab);
              return (
                <PillToggle
                  key={tab.key}
                  icon={<Icon />}
                  selected={tab.key === active}
                  onClick={() => setWanted(tab.key)}
                >
                  {tab.names[locale] ?? tab.names.en}
                </PillToggle>
              );
            })}
            {hasLocal && (
              <PillToggle
                icon={<Monitor />}
                selected={active === LOCAL}
                onClick={() => setWanted(LOCAL)}
              >
                {text("local.tab")}
              </PillToggle>
            )}
          </nav>
          {content()}
        </div>
      </div>
    </section>
  );
}

/** The question whose list is shown: the last one, until the next has its answer or is slow. */
function useShownQuestion(question: Question): Question {
  // Taken apart so that the effect below can depend on three strings. The caller builds a new
  // question object on each render, and with that object as the dependency every render would
  // start the timer afresh.
  const { locale, filter, q } = question;
  // Asks for the new question while the old one is still shown. Only the loading state is used
  // here.
  const { isLoading } = useApiQuery("GET /api/app/agent-marketplace", { query: question });
  const [shown, setShown] = useState(question);
  // Setting state during the render lets React start over before it draws the children, so an
  // answer that is already there causes no frame with the old list. The keys are compared, not the
  // objects: a question is a new object each time, and comparing identity would loop without end.
  if (!isLoading && keyOf(shown) !== keyOf(question)) setShown(question);
  useEffect(() => {
    // Caps the wait for a slow answer. One that comes after 60 ms switches the list at 60 ms; one
    // that needs 400 ms switches it at 150 ms, while still loading. Typing another letter after
    // 100 ms clears this timer and gives the new question its own full 150 ms.
    const timer = setTimeout(() => setShown({ locale, filter, q }), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [locale, filter, q]);
  return shown;
}

/**
 * The separator keeps the parts from running into each other: filter "a" with q "bc" and filter
 * "ab" with q "c" would otherwise share a key.
 */
const keyOf = ({ locale, filter, q }: Question) => [locale, filter, q].join("\0");

interface CatalogueProps {
  readonly tab: string;
  readonly search: string;
}

/**
 * The list is keyed by the shown question, so another question mounts a new list and no state of
 * the old one carries over.
 */
function Catalogue({ tab, search }: CatalogueProps) {
  const { locale } = useI18n();
  const agents = useWorkspaceAgents();
  // The entry and its suggested name are stored together at the click, so the suggestion stays the
  // same when the workspace's agents change while the dialog is open.
  const [chosen, setChosen] = useState<{
    readonly entry: MarketplaceEntry;
    readonly name: string;
  }>();
  // Kept apart from chosen: closing leaves the dialog mounted with its entry and changes nothing
  // but this flag.
  const [open, setOpen] = useState(false);
  const question = useShownQuestion({ locale, filter: tab, q: search.trim() });
  const choose = (entry: MarketplaceEntry) => {
    const taken = new Set(agents.map((agent) => readName(agent.name)));
    // The taken names are those of agents, so they matter to an agent alone. An entry of another
    // kind suggests its own name unchanged.
    const name = entry.kind === "agent" ? uniqueName(entry.name, taken) : entry.name;
    setChosen({ entry, name });
    setOpen(true);
  };
  return (
    <>
      <EntryList
        key={keyOf(question)}
        question={question}
        searched={search !== ""}
        onChoose={choose}
      />
      {chosen && (
        <AddEntryDialog
          entry={chosen.entry}
          suggestedName={chosen.name}
          open={open}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

/**
 * Two buttons joined into one shape by their inner corners. The left one sets a flag in the
 * workbench store and draws no dialog itself; the right one opens a menu whose item is disabled.
 */
function CreateButton() {
  const text = useNamespacedT("agent-marketplace");
  const { setCreateAgentOpen } = useWorkbenchActions();
  return (
    <div className="flex shrink-0">
      <Button className="rounded-r-none" onClick={() => setCreateAgentOpen(true)}>
        <Plus /> {text("create")}
      </Button>
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label={text("create_options")}
          render={
            <Button
              size="icon"
              className="w-7 rounded-l-none border-primary-foreground/25 border-l"
            />
          }
        >
          <ChevronDown />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-auto">
          <DropdownMenuItem disabled>
            {text("import")} <DropdownMenuShortcut>{text("coming_soon")}</DropdownMenuShortcut>
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  );
}
