/*
 * Draws the left column of the workbench: a button to the workspace settings, the list passed in
 * as children, and a footer for the account. The width of the surrounding row is measured and
 * turned into an upper limit for resizing, so that dragging leaves room for the main area and
 * whatever is reserved on the right. In the footer, one query for connectors decides both whether
 * the connect button appears and whether the account shrinks to its avatar. Someone outside any
 * workspace keeps only the footer.
 */
import type { ConnectorEntry } from "@orvane/protocol/records/connectors";
import type { WorkspaceIdentity, WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { LogOut, Settings, ShoppingBag, User } from "lucide-react";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { ConnectorLogo } from "../../cards/connectors/logo.tsx";
import { isUnpaid } from "../../data/billing.ts";
import { useApiQuery } from "../../data/hooks.ts";
import { usePricingPageOpener } from "../../data/pricing.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useBillingStatus } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { AccountItems, JoinDialog, useSignOut } from "./accounts.tsx";

/**
 * Wins over the space left in the row: the list does not get narrower than this, even when the
 * main area then falls below its own minimum.
 */
export const LIST_MIN = 240;
export const MAIN_MIN = 380;
const LIST_MAX = 520;

interface ConversationListColumnProps {
  readonly workspace: WorkspaceRecord | null;
  /**
   * Hides the column with display none instead of unmounting it, so the children keep their state.
   */
  readonly me: WorkspaceIdentity | null;
  readonly collapsed: boolean;
  /** Nothing stands beside it. */
  readonly fills: boolean;
  /** The person belongs to no workspace any more. */
  readonly isOutside: boolean;
  /**
   * Pixels held back for what stands to the right of the main area; they lower the limit up to
   * which the list can be widened.
   */
  readonly reservedRightWidth: number;
  readonly children: ReactNode;
}

export function ConversationListColumn({
  workspace,
  me,
  collapsed,
  fills,
  isOutside,
  reservedRightWidth,
  children,
}: ConversationListColumnProps) {
  const { t } = useI18n();
  const column = useRef<HTMLElement>(null);
  // Undefined until the observer first reports, and LIST_MAX stands in as the room until then.
  const [rowWidth, setRowWidth] = useState<number>();
  // Watches the parent row and not the column itself, whose width follows from this measurement.
  // The observer is set up once on mount and disconnected on unmount.
  useLayoutEffect(() => {
    const row = column.current?.parentElement;
    if (!row) return undefined;
    const observer = new ResizeObserver(([entry]) => setRowWidth(entry?.contentRect.width));
    observer.observe(row);
    return () => observer.disconnect();
  }, []);
  // What had the focus has made room for the list.
  useLayoutEffect(() => {
    // Acts only when the list comes to fill the row or is uncollapsed while filling it. The
    // current entry gets the focus, else the first button in the scroller; with neither, the focus
    // stays where it is.
    if (!fills || collapsed) return;
    const find = (what: string) => column.current?.querySelector<HTMLElement>(what);
    (find("[aria-current]") ?? find("[data-scroller] button"))?.focus();
  }, [fills, collapsed]);
  // A row of 1000 with 300 reserved leaves 1000 - (380 + 300) = 320 for the list.
  const room = rowWidth === undefined ? LIST_MAX : rowWidth - (MAIN_MIN + reservedRightWidth);
  // Clamps the room to between 240 and 520: 320 stays 320, 220 becomes 240 and 1020 becomes 520.
  // The outer Math.max keeps the limit from falling below LIST_MIN, even for negative room.
  const max = Math.max(LIST_MIN, Math.min(LIST_MAX, room));
  // The max given here moves with the row, while widest stays at LIST_MAX.
  const { width, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.list-width",
    initial: 276,
    min: LIST_MIN,
    max,
    widest: LIST_MAX,
    edge: "right",
  });
  return (
    <aside
      ref={column}
      aria-label={workspace?.name}
      className="relative flex shrink-0 select-none flex-col bg-sidebar"
      style={collapsed ? { display: "none" } : { width: fills ? "100%" : width }}
    >
      {!isOutside && <WorkspaceHeaderButton name={workspace?.name ?? t("workspace.loading")} />}
      <div className="flex min-h-0 grow flex-col">{!isOutside && children}</div>
      {me && <SidebarFooter user={me} />}
      <div
        {...separatorProps}
        title={t("settings.chat.aria_resize_list")}
        className="absolute inset-y-0 -right-1 z-10 w-2 cursor-col-resize touch-none after:absolute after:inset-y-0 after:left-1 after:w-px after:bg-border hover:after:w-0.5 hover:after:bg-ring focus-visible:outline-none focus-visible:after:w-0.5 focus-visible:after:bg-ring"
      />
    </aside>
  );
}

/**
 * The gear is hidden by opacity and so keeps its space, which stops the name from shifting on
 * hover or keyboard focus. The label names the settings for those who cannot see the icon.
 */
function WorkspaceHeaderButton({ name }: { readonly name: string }) {
  const { t } = useI18n();
  const { openSettings } = useWorkbenchActions();
  return (
    <button
      type="button"
      aria-label={`${name}, ${t("workspace.settings")}`}
      onClick={() => openSettings("workspace")}
      className="group mx-2 mt-2 flex h-9 shrink-0 items-center gap-2 rounded-lg px-2 text-left hover:bg-accent"
    >
      <span className="truncate font-semibold text-sm">{name}</span>
      <Settings className="ml-auto size-4 shrink-0 text-muted-foreground opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100" />
    </button>
  );
}

/** Whoever runs it reads what is written there. The end of a long name says most. */
function ServiceName({ origin }: { readonly origin: string }) {
  // The host includes a port, if one is given, and leaves out scheme and path. In the markup
  // below, the right-to-left outer element makes truncation cut the beginning, while the inner bdi
  // keeps the characters in their normal order.
  const { host } = new URL(origin);
  return (
    <span title={host} dir="rtl" className="block truncate text-left text-muted-foreground text-xs">
      <bdi dir="ltr">{host}</bdi>
    </span>
  );
}

function SidebarFooter({ user }: { readonly user: WorkspaceIdentity }) {
  const { t } = useI18n();
  const { openSettings } = useWorkbenchActions();
  const openPricing = usePricingPageOpener();
  const workspaceId = useWorkspaceId();
  const billing = useBillingStatus(workspaceId, true);
  const { signOut, question } = useSignOut(user);
  // They belong to a workspace.
  const enabled = workspaceId !== "";
  // Without a workspace the query is disabled, so apps stays empty and the connect button is left
  // out.
  const { data, isLoading } = useApiQuery("GET /api/app/connectors", {}, { enabled });
  // Connectors count only when the answer says configured; a missing or unconfigured answer gives
  // an empty list.
  const apps = (data?.configured && data.connectors) || [];
  // The first load already shows the avatar alone, so the name does not appear and then vanish
  // when connectors arrive. If the answer brings none, the name unfolds. A later load with data at
  // hand changes nothing by itself.
  const compact = (isLoading && !data) || apps.length > 0;
  // An empty name falls back to the email as well, and the trigger then leaves out its second line
  // so the email is not shown twice.
  const name = user.name || user.email;
  // Kept in the footer, with JoinDialog outside the menu, so the dialog does not depend on the
  // menu content staying mounted.
  const [joining, setJoining] = useState(false);
  return (
    <div className="flex items-center gap-2 border-t p-2">
      <DropdownMenu>
        <DropdownMenuTrigger className="flex min-w-0 items-center gap-2.5 rounded-lg p-1.5 text-left hover:bg-accent data-popup-open:bg-accent not-only:w-auto not-only:shrink-0 only:w-full">
          <EntityAvatar kind="person" name={name} src={user.avatar_url} alone={compact} />
          {!compact && (
            <span className="min-w-0">
              <span className="block truncate font-medium">{name}</span>
              {user.name && user.email && (
                <span className="block truncate text-muted-foreground text-xs">{user.email}</span>
              )}
              {user.at_service && <ServiceName origin={user.origin} />}
            </span>
          )}
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" className="w-60">
          <div className="px-2 py-1.5">
            <div className="truncate font-medium">{name}</div>
            <div className="truncate text-muted-foreground text-xs">{user.email}</div>
            {user.at_service && <ServiceName origin={user.origin} />}
          </div>
          <DropdownMenuSeparator />
          <AccountItems onJoin={() => setJoining(true)} />
          <DropdownMenuItem onClick={() => openSettings("profile")}>
            <User /> {t("workspace.account_settings")}
          </DropdownMenuItem>
          {workspaceId !== "" && !isUnpaid(billing) && (
            <DropdownMenuItem onClick={() => openPricing("account_menu")}>
              <ShoppingBag /> {t("settings.billing.purchase_cta")}
            </DropdownMenuItem>
          )}
          <DropdownMenuSeparator />
          <DropdownMenuItem onClick={signOut}>
            <LogOut /> {t("common.sign.sign_out_title")}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {apps.length > 0 && <ConnectAppsButton apps={apps} />}
      {question}
      <JoinDialog open={joining} onClose={() => setJoining(false)} />
    </div>
  );
}

/**
 * With five connectors the first three are drawn, in the order of the answer; with two, both are.
 */
const LOGOS_SHOWN = 3;

/**
 * The label comes first in the markup, and the reversed row puts it to the right of the logos.
 * When both do not fit, the logos are what wraps, onto a second line that the fixed height of one
 * line cuts off.
 */
function ConnectAppsButton({ apps }: { readonly apps: readonly ConnectorEntry[] }) {
  const { t } = useI18n();
  const { openSettings } = useWorkbenchActions();
  return (
    <Button
      variant="outline"
      className="ml-auto min-w-0 shrink rounded-full"
      onClick={() => openSettings("connectors")}
    >
      {/* The logos wrap out of sight where there is no room for them. */}
      <span className="flex h-5 min-w-0 flex-row-reverse flex-wrap justify-center gap-x-2 overflow-hidden leading-5">
        <span className="truncate">{t("workspace.connect_apps")}</span>
        <span className="flex h-5 items-center -space-x-1">
          {apps.slice(0, LOGOS_SHOWN).map(({ name, title }) => (
            <ConnectorLogo
              key={name}
              name={name}
              title={title}
              className="size-4.5 rounded text-[0.625rem] ring-1 ring-border"
            />
          ))}
        </span>
      </span>
    </Button>
  );
}
