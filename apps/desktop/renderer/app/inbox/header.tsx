/*
 * Draws the bar above the inbox: a button that opens the command palette, a menu for starting
 * something new, and the menus that decide what the list shows. Mode and filter are controlled
 * from outside, so a choice goes up through a callback and comes back as a prop. The menu for new
 * things acts through the workbench actions, and below them it offers agents and members to write
 * to. Those are drawn in portions, and the number drawn so far is the state that this code sets
 * itself.
 */
import { Bot, ChevronDown, MessagesSquare, Plus, Search } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { peerOf, useOpenDirect, useStartAgentSession } from "../../data/open-conversation.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useClearNames } from "../../data/unclear-names.ts";
import {
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
  useWorkspaceRecord,
} from "../../data/workspace.ts";
import { AgentAvatar, EntityAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { whenInSight } from "../../design/in-sight.ts";
import { ariaKeyShortcuts, shortcutText } from "../../design/keys.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * The values are also the endings of translation keys such as `settings.chat.display_topics`, and
 * the mode is kept in local storage. Renaming one therefore touches texts and what is already
 * stored.
 */
export type DisplayMode = "conversations" | "topics" | "activity";
/**
 * These, too, complete translation keys, as in `settings.chat.activity_unread`, and the requests
 * for activity carry them as their filter.
 */
export type ActivityFilter = "all" | "related" | "unread";

interface SidebarHeaderProps {
  readonly mode: DisplayMode;
  readonly onMode: (mode: DisplayMode) => void;
  readonly filter: ActivityFilter;
  readonly onFilter: (filter: ActivityFilter) => void;
  /** Absent while nothing is unread. */
  readonly onReadAll: (() => void) | undefined;
}

/**
 * In a narrow sidebar the search button and the plus share the first row, and the choices fill the
 * second. From 360px of container width the choices move up between the two; in activity mode,
 * which has more controls, only from 440px. The search button gives up its second column at the
 * same width, so both breakpoints must be changed together or the two would overlap.
 */
export function SidebarHeader({ mode, onMode, filter, onFilter, onReadAll }: SidebarHeaderProps) {
  const { t } = useI18n();
  const { openCommandPalette } = useWorkbenchActions();
  const isActivity = mode === "activity";
  // Serves as the visible text and as the beginning of the accessible name, so that the two agree.
  const shown = t(
    isActivity ? "settings.chat.activity_search" : "settings.chat.search_placeholder",
  );
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto_auto] items-center gap-1.5 p-2">
      <button
        type="button"
        aria-label={`${shown}, ${t("desktop.palette.title")}`}
        aria-keyshortcuts={ariaKeyShortcuts("commandPalette")}
        onClick={() => openCommandPalette("jump")}
        className={mergeClassNames(
          "col-span-2 flex h-8 items-center gap-2 rounded-lg border bg-card px-2.5 text-muted-foreground hover:border-input",
          isActivity ? "@[440px]:col-span-1" : "@[360px]:col-span-1",
        )}
      >
        <Search className="size-4 shrink-0" />
        <span className="truncate">{shown}</span>
      </button>
      <NewMenu />
      <div
        className={mergeClassNames(
          "col-span-3 row-start-2 flex flex-wrap items-center gap-x-1",
          isActivity
            ? "@[440px]:col-span-1 @[440px]:col-start-2 @[440px]:row-start-1"
            : "@[360px]:col-span-1 @[360px]:col-start-2 @[360px]:row-start-1",
        )}
      >
        <ChoiceMenu
          label={t("settings.chat.display_mode")}
          value={mode}
          text={t(`settings.chat.display_${mode}`)}
          onChange={onMode}
        >
          {(["conversations", "topics"] as const).map((value) => (
            <DropdownMenuRadioItem key={value} value={value}>
              {t(`settings.chat.display_${value}`)}
            </DropdownMenuRadioItem>
          ))}
          <DropdownMenuSeparator />
          <DropdownMenuRadioItem value="activity">
            {t("settings.chat.display_activity")}
          </DropdownMenuRadioItem>
        </ChoiceMenu>
        {isActivity && (
          <>
            <ChoiceMenu
              label={t("settings.chat.activity_filter")}
              value={filter}
              text={t(`settings.chat.activity_${filter}`)}
              onChange={onFilter}
            >
              {(["all", "related", "unread"] as const).map((value) => (
                <DropdownMenuRadioItem key={value} value={value}>
                  {t(`settings.chat.activity_${value}`)}
                </DropdownMenuRadioItem>
              ))}
            </ChoiceMenu>
            <button
              type="button"
              disabled={!onReadAll}
              onClick={onReadAll}
              className="ml-auto h-7 whitespace-nowrap rounded-md px-2 text-muted-foreground text-xs hover:bg-accent disabled:opacity-50"
            >
              {t("settings.chat.activity_read_all")}
            </button>
          </>
        )}
      </div>
    </div>
  );
}

/**
 * `T` ties `value` to `onChange`. The radio items come in as children, which the type can't check,
 * so their values have to be members of `T` by the caller's care.
 */
interface ChoiceMenuProps<T extends string> {
  readonly label: string;
  readonly value: T;
  readonly text: string;
  readonly onChange: (value: T) => void;
  readonly children: ReactNode;
}

/**
 * The trigger is named by the current choice first and the purpose second, for example "Activity,
 * Display mode", so it can be found by either.
 */
function ChoiceMenu<T extends string>({
  label,
  value,
  text,
  onChange,
  children,
}: ChoiceMenuProps<T>) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={`${text}, ${label}`}
        className="flex h-7 items-center gap-1 rounded-md px-2 font-medium text-muted-foreground text-xs hover:bg-accent data-popup-open:bg-accent"
      >
        {text}
        <ChevronDown className="size-3.5" />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-36">
        <DropdownMenuRadioGroup value={value} onValueChange={onChange}>
          {children}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function NewMenu() {
  const { t } = useI18n();
  const { setNewChatOpen, setCreateAgentOpen } = useWorkbenchActions();
  // While the workspace record is not there yet this is false, so the entry for a new agent
  // appears only once the permission is known.
  const canCreateAgent = useWorkspaceRecord()?.can.create_agent ?? false;
  return (
    <DropdownMenu>
      <TooltipHint
        content={t("desktop.shortcuts.new")}
        shortcut={shortcutText("new")}
        side="bottom"
      >
        <DropdownMenuTrigger
          aria-label={t("desktop.shortcuts.new")}
          aria-keyshortcuts={ariaKeyShortcuts("new")}
          className="col-start-3 row-start-1 flex size-8 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent data-popup-open:bg-accent"
        >
          <Plus className="size-4.5" />
        </DropdownMenuTrigger>
      </TooltipHint>
      <DropdownMenuContent align="end" className="w-52">
        <DropdownMenuItem onClick={() => setNewChatOpen(true)}>
          <MessagesSquare /> {t("settings.chat.new_group")}
        </DropdownMenuItem>
        {canCreateAgent && (
          <DropdownMenuItem onClick={() => setCreateAgentOpen(true)}>
            <Bot /> {t("settings.chat.new_agent")}
          </DropdownMenuItem>
        )}
        <EverybodyToWriteTo />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** A workspace may have a thousand agents: more are drawn as the end comes into sight. */
const DRAWN_AT_ONCE = 40;

/**
 * Agents come first and people after them, and both draw on the one budget in `drawn`. Nobody is
 * shown before all agents are.
 */
function EverybodyToWriteTo() {
  const startSession = useStartAgentSession();
  const openDirect = useOpenDirect();
  // Filtered before anything is counted, since the lengths below decide how many people fit and
  // whether more is left to draw.
  const agents = useWorkspaceAgents().filter((agent) => agent.can_talk);
  const viewer = useWorkspaceIdentity();
  // Leaves the viewer out. As long as the identity is unknown, no member is removed.
  const others = useWorkspaceMembers().filter(({ user_id }) => user_id !== viewer?.user_id);
  const clearName = useClearNames();
  const [drawn, setDrawn] = useState(DRAWN_AT_ONCE);
  // Points at a thin marker behind the last item. The marker is drawn only while something is
  // left, so at the end of the list this is null and the watching stops.
  const end = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end may be in sight still
  useEffect(() => {
    const drawMore = () => setDrawn((count) => count + DRAWN_AT_ONCE);
    // What `whenInSight` returns goes to React as the cleanup, so the old watch ends before the
    // next begins and when the menu content goes away.
    return end.current ? whenInSight(end.current, drawMore) : undefined;
  }, [drawn]);
  // With 25 agents, 30 others and `drawn` at 40, all agents and 15 people are shown; the next
  // step, 80, shows all 55. With 100 agents the difference is -60, and without `Math.max` `slice`
  // would count that from the end and could let people in before the remaining agents.
  const people = others.slice(0, Math.max(0, drawn - agents.length));
  return (
    <>
      {agents.slice(0, drawn).map((agent) => (
        <DropdownMenuItem key={agent.id} onClick={() => startSession(agent.id, "")}>
          <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />
          <span className="truncate">{agent.name}</span>
        </DropdownMenuItem>
      ))}
      {people.length > 0 && <DropdownMenuSeparator />}
      {people.map((member) => (
        <DropdownMenuItem key={member.user_id} onClick={() => openDirect(peerOf(member))}>
          <EntityAvatar
            kind="person"
            name={member.name || member.email}
            src={member.image}
            size="xs"
          />
          <span className="truncate">{clearName(member) || member.email}</span>
        </DropdownMenuItem>
      ))}
      {drawn < agents.length + others.length && <div ref={end} className="h-px" />}
    </>
  );
}
