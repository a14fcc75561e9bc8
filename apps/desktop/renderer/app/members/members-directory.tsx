// The side list of all agents and people, one section for each kind.

import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { type LucideIcon, Plus, UserPlus, X } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { useGoTo, useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import {
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
  useWorkspaceRecord,
  type WorkspaceAgent,
} from "../../data/workspace.ts";
import { AgentAvatar, EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Badge } from "../../design/badge.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Collapsible } from "../../design/collapsible.tsx";
import { FoldArrow } from "../../design/fold.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import { useLinesInSight } from "../../design/lines-in-sight.ts";
import { SearchField } from "../../design/search-field.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { OfflineBadge } from "../../prose/people/offline-badge.tsx";
import { InviteDialog } from "../invite/invite-dialog.tsx";
import {
  type DirectorySection,
  directoryGroups,
  directorySections,
  displayNameOf,
  searchDirectory,
} from "./directory-groups.ts";

/**
 * Draws the side list of the workspace: the total, a search field, the rows that add somebody, and
 * sections that fold. Agents and people are grouped and sorted first, then narrowed by the query.
 * Rows come from the narrowed groups, while the counts in the headings come from the full ones. To
 * draw only a part of long lists, useLinesInSight is told the heights of all shown sections and
 * answers by position, so it must get the same sections in the same order as the markup. Searching
 * unfolds every section, and opening an archived agent unfolds the archived ones.
 */
const looks = {
  cloud: { id: "cloud-agents", label: "settings.agents.directory_cloud_agents" },
  local: { id: "local-agents", label: "settings.agents.directory_local_agents" },
  humans: { id: "humans", label: "settings.agents.directory_humans" },
  archived: { id: "archived-agents", label: "settings.agents.directory_archived_agents" },
} as const;

/**
 * These heights hold at the usual size of text, as the classes of their elements have them
 * in rem.
 */
const ROW_HEIGHT = 44;
/**
 * With a root size of 16px, pt-1 gives 4 and h-7 gives 28, together 32; the 44 of a row is its
 * h-11. Changing one of those classes means changing the number here, or the choice of drawn rows
 * drifts away from what is scrolled into view.
 */
const HEADER_HEIGHT = 32;

/**
 * Which row is marked as the current page. With neither id given, no row is.
 */
export interface DirectoryChoice {
  readonly activeAgentId?: string | undefined;
  readonly activePersonId?: string | undefined;
}

interface MembersDirectoryProps extends DirectoryChoice {
  readonly className?: string;
}

export function MembersDirectory({
  activeAgentId,
  activePersonId,
  className,
}: MembersDirectoryProps) {
  const { t, locale } = useI18n();
  const goTo = useGoTo();
  const agents = useWorkspaceAgents();
  const people = useWorkspaceMembers();
  const [query, setQuery] = useState("");
  // Archived agents start folded; the effect below unfolds them when one of them is already open.
  const [expanded, setExpanded] = useState<Readonly<Record<DirectorySection, boolean>>>({
    cloud: true,
    local: true,
    humans: true,
    archived: false,
  });
  // Spaces alone are no search, so they leave the actions and the usual sections in place.
  const isSearching = query.trim() !== "";
  // Sorting runs again only when the lists or the language change. Typing repeats just the cheaper
  // filter below.
  const all = useMemo(() => directoryGroups(agents, people, locale), [agents, people, locale]);
  const found = useMemo(() => searchDirectory(all, query), [all, query]);

  // Looked up in the full groups, so a query that hides the agent does not change the answer.
  const isActiveArchived = all.archived.some(({ id }) => id === activeAgentId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each archived agent that is opened unfolds them anew
  useEffect(() => {
    // Only unfolds. Somebody who folds the section again keeps it folded until another archived
    // agent is opened or a search is typed. The update starts from the newest state, so it does
    // not undo a fold made in the meantime.
    if (isActiveArchived) setExpanded((known) => ({ ...known, archived: true }));
  }, [isActiveArchived, activeAgentId]);

  const search = (text: string) => {
    setQuery(text);
    // Hits in a folded section would stay out of sight. Clearing the field folds nothing back, so
    // the archived agents remain unfolded after a search.
    if (text.trim()) setExpanded({ cloud: true, local: true, humans: true, archived: true });
  };
  // During a search a section needs a hit to be shown. Otherwise the first three stay even when
  // empty, and the archived one appears once it has somebody.
  const isShown = (section: DirectorySection) =>
    isSearching ? found[section].length > 0 : section !== "archived" || all.archived.length > 0;
  const sections = directorySections.filter(isShown);
  // Tests all four sections, not just the shown ones, as three of those appear without any rows.
  // In an empty workspace the message then replaces their bare headings.
  const isEmpty = directorySections.every((section) => found[section].length === 0);

  const canInvite = useWorkspaceRecord()?.can.invite ?? false;
  // The number of rows that DirectoryActions draws above the first section: none in a search,
  // otherwise the new agent and, with the right to invite, the invitation. It has to change
  // together with that component.
  const actions = isSearching ? 0 : canInvite ? 2 : 1;
  const list = useRef<HTMLDivElement>(null);
  // The first section's title height includes the action rows, as they scroll in the same
  // container. With the right to invite that is 32 + 2 * 44 = 120, during a search 32. The rows of
  // a folded section are still counted in lines, with the fold reported beside them.
  const { look, toDraw, holder } = useLinesInSight(
    list,
    sections.map((section, at) => ({
      lines: found[section].length,
      titleHeight: HEADER_HEIGHT + (at === 0 ? actions * ROW_HEIGHT : 0),
      folded: !expanded[section],
    })),
    ROW_HEIGHT,
  );
  return (
    <aside
      aria-label={t("settings.chat.nav_members")}
      className={mergeClassNames("flex min-h-0 flex-col", className)}
    >
      <header className="flex h-12 shrink-0 items-center gap-2 pr-2 pl-4 [-webkit-app-region:drag]">
        <h1 className="font-semibold text-sm">{t("settings.chat.nav_members")}</h1>
        <span className="grow text-faint-foreground text-xs tabular-nums">
          {agents.length + people.length}
        </span>
        <IconButton
          className="[-webkit-app-region:no-drag]"
          label={t("settings.chat.aria_close")}
          onClick={() => goTo({ page: null })}
        >
          <X />
        </IconButton>
      </header>
      <div className="px-3 pb-2">
        <SearchField
          value={query}
          onValueChange={search}
          placeholder={t("settings.agents.search_placeholder")}
        />
      </div>
      <div ref={list} onScroll={look} className="min-h-0 grow overflow-y-auto px-2 pb-3">
        {!isSearching && <DirectoryActions canInvite={canInvite} />}
        {isEmpty ? (
          <p className="px-3 py-8 text-center text-muted-foreground">
            {query
              ? t("settings.agents.no_results", { query })
              : t("settings.agents.empty_headline")}
          </p>
        ) : (
          sections.map((section, at) => {
            // The id links three elements: the heading that names the section, the button that
            // controls the fold, and the Collapsible it controls.
            const { id, label } = looks[section];
            // Spread into slice as start and end, so 10 and 30 draw the rows 10 to 29.
            const drawn = toDraw(at);
            return (
              <section key={section} aria-labelledby={`${id}-heading`}>
                <DirectorySectionHeader
                  id={id}
                  label={t(label)}
                  count={all[section].length}
                  expanded={expanded[section]}
                  onToggle={() => setExpanded({ ...expanded, [section]: !expanded[section] })}
                />
                <Collapsible id={id} open={expanded[section]}>
                  <div style={holder(at)}>
                    {section === "humans" ? (
                      <DirectoryPeopleList
                        people={found.humans.slice(...drawn)}
                        activePersonId={activePersonId}
                      />
                    ) : (
                      <DirectoryAgentList
                        agents={found[section].slice(...drawn)}
                        activeAgentId={activeAgentId}
                      />
                    )}
                  </div>
                </Collapsible>
              </section>
            );
          })
        )}
      </div>
    </aside>
  );
}

/** What makes the workspace larger. */
function DirectoryActions({ canInvite }: { readonly canInvite: boolean }) {
  const { t } = useI18n();
  const { setCreateAgentOpen } = useWorkbenchActions();
  // The invitation dialog belongs to this component and keeps its state here, while creating an
  // agent is opened through the workbench store. The dialog stands outside the test for the right
  // to invite, so it is mounted with or without the row.
  const [isInviting, setIsInviting] = useState(false);
  // Gives both actions a frame in the place where other rows have a face.
  const sign = (Icon: LucideIcon) => (
    <span className="grid size-8 shrink-0 place-items-center rounded-lg border border-dashed">
      <Icon className="size-4 text-muted-foreground" />
    </span>
  );
  return (
    <div className="flex flex-col">
      <DirectoryRow
        face={sign(Plus)}
        name={t("settings.agents.deploy")}
        about={t("settings.agents.directory_new_agent_hint")}
        onOpen={() => setCreateAgentOpen(true)}
      />
      {canInvite && (
        <DirectoryRow
          face={sign(UserPlus)}
          name={t("workspace.invite_person_seat")}
          about={t("workspace.invite_person_seat_hint")}
          onOpen={() => setIsInviting(true)}
        />
      )}
      <InviteDialog open={isInviting} onOpenChange={setIsInviting} location="members_directory" />
    </div>
  );
}

interface DirectorySectionHeaderProps {
  readonly id: string;
  readonly label: string;
  /**
   * Null leaves the number out; zero is still shown.
   */
  readonly count: number | null;
  readonly expanded: boolean;
  readonly onToggle: () => void;
}

/**
 * The heading sticks to the top while its section scrolls, and its background hides the rows that
 * pass beneath it. The button sits inside the h2, so it can be reached both as a heading and as a
 * control.
 */
function DirectorySectionHeader({
  id,
  label,
  count,
  expanded,
  onToggle,
}: DirectorySectionHeaderProps) {
  return (
    <h2 id={`${id}-heading`} className="sticky top-0 z-10 bg-background pt-1">
      <button
        type="button"
        aria-expanded={expanded}
        aria-controls={id}
        onClick={onToggle}
        className="flex h-7 w-full items-center gap-1.5 rounded-md px-2 text-left font-medium text-[0.6875rem] text-muted-foreground uppercase tracking-wide hover:text-foreground"
      >
        <FoldArrow open={expanded} className="size-3.5" />
        <span className="grow truncate">{label}</span>
        {count !== null && <span className="tabular-nums">{count}</span>}
      </button>
    </h2>
  );
}

interface DirectoryRowProps {
  readonly face: ReactNode;
  /**
   * An element and not just text, so that badges can stand beside the name. Truncating is
   * therefore left to the span that the caller passes.
   */
  readonly name: ReactNode;
  readonly about?: string | undefined;
  readonly active?: boolean;
  readonly onOpen: () => void;
}

/**
 * The height is fixed, with or without the second line, because the sums for the drawn rows count
 * each row as ROW_HEIGHT. The current row is also marked by aria-current, so it does not depend on
 * colour alone.
 */
function DirectoryRow({ face, name, about, active = false, onOpen }: DirectoryRowProps) {
  return (
    <button
      type="button"
      aria-current={active ? "page" : undefined}
      onClick={onOpen}
      className={mergeClassNames(
        "flex h-11 w-full items-center gap-2.5 rounded-lg px-2 text-left",
        active ? "bg-accent" : "hover:bg-accent/60",
      )}
    >
      {face}
      <span className="min-w-0 grow">
        <span className="flex items-center gap-1.5 font-medium">{name}</span>
        {about && <span className="block truncate text-muted-foreground text-xs">{about}</span>}
      </span>
    </button>
  );
}

interface DirectoryAgentListProps {
  readonly agents: readonly WorkspaceAgent[];
  readonly activeAgentId?: string | undefined;
}

/**
 * Returns the bare rows without a wrapper. Keyed by agent and not by position, a row stays the
 * same element while scrolling shifts the drawn part.
 */
function DirectoryAgentList({ agents, activeAgentId }: DirectoryAgentListProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  // An archived agent gets the archived badge in place of the offline one. The spread adds
  // className only for archived agents, so for the others the prop is absent and not undefined.
  return agents.map(({ id, name, summary, avatar, archived, computer_id: computerId }) => (
    <DirectoryRow
      key={id}
      active={id === activeAgentId}
      face={
        <AgentAvatar name={name} avatar={avatar} {...(archived && { className: archivedFace })} />
      }
      name={
        <>
          <span className={mergeClassNames("truncate", archived && "text-muted-foreground")}>
            {name}
          </span>
          {archived ? (
            <Badge>{t("settings.agents.badge_archived")}</Badge>
          ) : (
            <OfflineBadge computerId={computerId} />
          )}
        </>
      }
      about={summary}
      onOpen={() => goTo({ page: { kind: "agent-detail", agentId: id } })}
    />
  ));
}

/** Archived agents keep their face, without its colour. */
const archivedFace = "opacity-65 grayscale";

interface DirectoryPeopleListProps {
  readonly people: readonly MemberRecord[];
  readonly activePersonId?: string | undefined;
}

function DirectoryPeopleList({ people, activePersonId }: DirectoryPeopleListProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  // Marks the viewer's own row. Until the identity is known this is undefined and matches no
  // member.
  const viewerId = useWorkspaceIdentity()?.user_id;
  return people.map((person) => {
    // Without a name this is already the email. The second line is then left out below, so the
    // same address does not stand there twice.
    const name = displayNameOf(person);
    return (
      <DirectoryRow
        key={person.user_id}
        active={person.user_id === activePersonId}
        face={<EntityAvatar kind="person" name={name} src={person.image} />}
        name={
          <>
            <span className="truncate">{name}</span>
            {person.user_id === viewerId && (
              <span className="shrink-0 font-normal text-muted-foreground">
                {t("settings.agents.directory_you")}
              </span>
            )}
          </>
        }
        about={person.email === name ? undefined : person.email}
        onOpen={() => goTo({ page: { kind: "person-detail", userId: person.user_id } })}
      />
    );
  });
}
