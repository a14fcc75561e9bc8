/*
 * Draws the narrow column at the window's left edge: a button for each workspace, with controls
 * around them to bring back the conversation list, fold the rail, make a workspace and update. The
 * selection isn't kept here: a click goes up through onSelect and comes back as selectedId.
 * Folding lives in one hook that holds two states apart, the stored choice to collapse and the
 * passing reveal under pointer or focus. NavRail turns both into flags for its items, which stay
 * mounted while hidden, so that showing them again is a change of class.
 */
import type { WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { ChevronsDownUp, ChevronsUpDown, PanelLeftOpen, Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { readStoredFlag, writeStoredFlag } from "../../data/stored.ts";
import { asOneStop } from "../../design/arrow-keys.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { HintedButton, IconButton } from "../../design/icon-button.tsx";
import { ariaKeyShortcuts, platformName, shortcutText } from "../../design/keys.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { RailUpdateButton } from "../updates/rail-button.tsx";
import { CreateWorkspaceDialog } from "./create-workspace.tsx";

const COLLAPSED_KEY = "orvane.rail.collapsed";
/**
 * Time for the pointer or the focus to come back: reveal clears the pending timer, so a short slip
 * off the list doesn't fold it.
 */
const HIDE_DELAY_MS = 180;
/**
 * Each item begins to appear this much after the one above it. The index is capped at 6, so the
 * third item waits 50 ms, and from the seventh on all wait 150 ms.
 */
const REVEAL_STEP_MS = 25;

interface NavRailProps {
  readonly workspaces: readonly WorkspaceRecord[];
  readonly selectedId: string;
  readonly canCreate: boolean;
  readonly onSelect: (workspace: WorkspaceRecord) => void;
  /** Where the list of conversations may be out of sight. */
  readonly onToggleList: (() => void) | undefined;
}

export function NavRail({
  workspaces,
  selectedId,
  canCreate,
  onSelect,
  onToggleList,
}: NavRailProps) {
  const { t } = useI18n();
  const [creating, setCreating] = useState(false);
  const { collapsed, revealed, toggleProps, listProps } = useCollapsedRail();
  return (
    <nav className="flex w-13 shrink-0 select-none flex-col items-center gap-1 bg-rail pb-3">
      <div
        className={mergeClassNames(
          "w-full shrink-0 [-webkit-app-region:drag]",
          platformName === "macos" ? "h-12" : "h-3",
        )}
      />
      {onToggleList && (
        <TooltipHint
          content={t("desktop.menu.toggle_sidebar")}
          shortcut={shortcutText("toggleSidebar")}
          side="right"
        >
          <IconButton size="icon" label={t("desktop.menu.toggle_sidebar")} onClick={onToggleList}>
            <PanelLeftOpen />
          </IconButton>
        </TooltipHint>
      )}
      <ul
        ref={asOneStop}
        className="flex min-h-0 w-full flex-col items-center gap-1 overflow-y-auto py-0.75 [scrollbar-width:none]"
        {...listProps}
      >
        {workspaces.map((workspace, index) => (
          <RailItem
            key={workspace.id}
            workspace={workspace}
            index={index}
            selected={workspace.id === selectedId}
            hidden={collapsed && !revealed && workspace.id !== selectedId}
            revealing={collapsed && revealed}
            onSelect={onSelect}
          />
        ))}
      </ul>
      {workspaces.length > 1 && (
        <IconButton
          size="icon"
          label={t(collapsed ? "workspace.rail_expand" : "workspace.rail_collapse")}
          {...toggleProps}
        >
          {collapsed ? <ChevronsUpDown /> : <ChevronsDownUp />}
        </IconButton>
      )}
      {canCreate && (
        <TooltipHint content={t("workspace.create")} side="right">
          <IconButton size="icon" label={t("workspace.create")} onClick={() => setCreating(true)}>
            <Plus />
          </IconButton>
        </TooltipHint>
      )}
      <span className="mt-auto" />
      <RailUpdateButton />
      <CreateWorkspaceDialog open={creating} onOpenChange={setCreating} />
    </nav>
  );
}

interface RailItemProps {
  readonly workspace: WorkspaceRecord;
  readonly index: number;
  readonly selected: boolean;
  readonly hidden: boolean;
  readonly revealing: boolean;
  readonly onSelect: (workspace: WorkspaceRecord) => void;
}

function RailItem({ workspace, index, selected, hidden, revealing, onSelect }: RailItemProps) {
  const { t } = useI18n();
  const { name, avatar, unread } = workspace;
  const label = unread ? `${name} · ${t("workspace.has_unread")}` : name;
  // The first nine places have a shortcut: index 0 gives 1, index 8 gives 9, index 9 gives none.
  // useOpenerKeys counts through the same array, so reordering the items here alone would show
  // wrong digits.
  const digit = index < 9 ? index + 1 : undefined;
  const item = useRef<HTMLLIElement>(null);
  // Runs on mount and when the selection changes, not each time the list is drawn, so it doesn't
  // undo the user's own scrolling. An item already in full view stays where it is.
  useEffect(() => {
    if (selected) item.current?.scrollIntoView({ block: "nearest" });
  }, [selected]);
  return (
    <li
      ref={item}
      className={mergeClassNames(
        "relative flex w-full shrink-0 justify-center",
        hidden && "hidden",
        revealing && "animate-appear",
      )}
      style={revealing ? { animationDelay: `${Math.min(index, 6) * REVEAL_STEP_MS}ms` } : undefined}
    >
      <span
        className={mergeClassNames(
          "absolute top-1/2 left-0 w-1 -translate-y-1/2 rounded-r-full bg-foreground transition-[height]",
          selected ? "h-6" : unread ? "h-2" : "h-0",
        )}
      />
      <HintedButton
        label={label}
        shortcut={digit === undefined ? undefined : shortcutText("goToSpace", digit)}
        side="right"
        aria-current={selected || undefined}
        aria-keyshortcuts={digit === undefined ? undefined : ariaKeyShortcuts("goToSpace", digit)}
        onClick={() => onSelect(workspace)}
        className={mergeClassNames(
          "rounded-[10px] p-0.5",
          !selected && "opacity-75 hover:opacity-100",
        )}
      >
        <Avatar name={name} avatar={avatar} />
      </HintedButton>
    </li>
  );
}

/** Collapsed, the rail shows the current workspace, and all of them under the pointer. */
function useCollapsedRail() {
  const [collapsed, setCollapsed] = useState(() => readStoredFlag(COLLAPSED_KEY));
  const [revealed, setRevealed] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** The press that collapsed the rail leaves the pointer on it. */
  const mustLeaveFirst = useRef(false);
  // The timer is cleared even when nothing may be revealed yet, because the pointer or focus is
  // back and an older hide must not fire later.
  const reveal = () => {
    clearTimeout(timer.current);
    if (!mustLeaveFirst.current) setRevealed(true);
  };
  const leave = () => {
    mustLeaveFirst.current = false;
  };
  // Leaving the list also lifts the block on revealing, so the next entry shows the items. Any
  // earlier timer is replaced, which leaves one pending at most.
  const hide = () => {
    leave();
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setRevealed(false), HIDE_DELAY_MS);
  };
  // Here collapsed is still the value from before the press. Pressed on an open rail it is false:
  // true is stored, and revealing waits until the pointer or focus leaves. Pressed on a collapsed
  // one, false is stored and nothing is blocked.
  const toggle = () => {
    clearTimeout(timer.current);
    writeStoredFlag(COLLAPSED_KEY, !collapsed);
    mustLeaveFirst.current = !collapsed;
    setRevealed(false);
    setCollapsed(!collapsed);
  };
  // React's blur event bubbles, so moving from one item to the next arrives here too and must not
  // hide the list. When the focus goes to nothing, relatedTarget is null, contains gives false and
  // the list hides.
  const onBlur = (event: React.FocusEvent<HTMLElement>) => {
    if (!event.currentTarget.contains(event.relatedTarget)) hide();
  };
  return {
    collapsed,
    revealed,
    toggleProps: { onClick: toggle, onPointerLeave: leave, onBlur: leave },
    listProps: { onPointerEnter: reveal, onPointerLeave: hide, onFocus: reveal, onBlur },
  };
}
