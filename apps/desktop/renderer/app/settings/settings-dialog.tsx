// The account and the workspace, in one place. Each page is a tab with a name of its
// own, by which menus and links open it.

import {
  AppWindow,
  Building2,
  Cable,
  Info,
  Laptop,
  type LucideIcon,
  MonitorCog,
  ShieldCheck,
  SlidersHorizontal,
  UserRound,
  UsersRound,
} from "lucide-react";
import { type ReactElement, type RefObject, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { usePricingPageOpener } from "../../data/pricing.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import {
  useBillingStatus,
  useWorkspaceIdentity,
  useWorkspaceRecord,
} from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../design/dialog.tsx";
import { useDialogFocusReturn } from "../../design/dialog-focus.ts";
import { useTheme } from "../../design/theme.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { BrowsersSettings } from "../computers/browsers.tsx";
import { ComputersSettings } from "../computers/computers-settings.tsx";
import { MyComputerSettings } from "../computers/my-computer.tsx";
import { ConnectorsSettings } from "../connectors/connectors-page.tsx";
import { LegalLinks } from "../legal-links.tsx";
import { useThemeChoice } from "../saved-theme.ts";
import { useUpdateState } from "../updates/use-updates.ts";
import { useSignOut } from "../workbench/accounts.tsx";
import { AboutPage } from "./about-page.tsx";
import { CreditsHistory } from "./credits-history.tsx";
import { PreferencesSettings } from "./preferences-page.tsx";
import { AccountProfileForm } from "./profile-page.tsx";
import { QuickAskShortcutSetting } from "./quick-ask-shortcut.tsx";
import { AccountSessions } from "./security-page.tsx";
import { WorkspaceMembers } from "./workspace-members.tsx";
import { WorkspaceOverview } from "./workspace-overview.tsx";

interface NavEntry {
  readonly tab: string;
  readonly label: PlainTextKey;
  readonly Icon: LucideIcon;
}

/**
 * Kept as literals and still checked against NavEntry, so that Tab can be derived from the names.
 * An entry added here becomes a valid tab, and SettingsPage then needs a case for it.
 */
const accountEntries = [
  { tab: "profile", label: "settings.account.nav_profile", Icon: UserRound },
  { tab: "preferences", label: "settings.account.nav_preferences", Icon: SlidersHorizontal },
  { tab: "my-computer", label: "settings.computers.my_computer.nav", Icon: Laptop },
  { tab: "browsers", label: "settings.computers.browsers.nav", Icon: AppWindow },
  { tab: "connectors", label: "settings.account.nav_connectors", Icon: Cable },
  { tab: "security", label: "settings.account.nav_security", Icon: ShieldCheck },
  { tab: "about", label: "desktop.about.title", Icon: Info },
] as const satisfies readonly NavEntry[];
const workspaceEntries = [
  { tab: "workspace", label: "workspace.general", Icon: Building2 },
  { tab: "members", label: "workspace.manage", Icon: UsersRound },
  { tab: "computers", label: "settings.computers.title", Icon: MonitorCog },
] as const satisfies readonly NavEntry[];
/**
 * The usage page has no entry of its own in the navigation, so its name has to be added by hand.
 */
type Tab = (typeof accountEntries | typeof workspaceEntries)[number]["tab"] | "usage";

/** Nothing of these reaches the workspaces of a service. */
const onlyHere: readonly Tab[] = ["browsers"];
/**
 * Includes usage although it has no entry: hiding goes by the name of the page, so hiding its
 * neighbour alone would leave it open to links.
 */
const ofWorkspace: readonly Tab[] = ["workspace", "members", "computers", "usage"];

/** Whoever was removed from their last workspace still has an account. */
function useHiddenPages(): ReadonlySet<string> {
  const me = useWorkspaceIdentity();
  const isIn = useWorkspaceRecord() !== null;
  // Workspace pages are hidden only when the identity is known and there is no workspace record.
  // With no identity yet the set is empty, so nothing is taken away too early.
  return new Set([...(me?.at_service ? onlyHere : []), ...(me && !isIn ? ofWorkspace : [])]);
}

/** Pages that show under the entry of another one. */
const highlightOf: Readonly<Record<string, Tab>> = { usage: "workspace" };

/**
 * Frames the settings: the store says whether they are open and which tab is asked for, the
 * navigation writes a new tab there, and the page follows. It also keeps what has to outlast a
 * single page, namely the update check and the refs through which the focus moves.
 */
export function SettingsDialog() {
  const { t } = useI18n();
  const open = useWorkbenchState((state) => state.settingsOpen);
  const settingsTab = useWorkbenchState((state) => state.settingsTab);
  const { closeSettings } = useWorkbenchActions();
  // A ref and not state, because it is set right before the dialog closes and has to be readable
  // at once. It is shared between the page that sets it and the hook that decides where the focus
  // goes.
  const handedOff = useRef(false);
  const finalFocus = useDialogFocusReturn(open, handedOff);
  const currentEntry = useRef<HTMLButtonElement>(null);
  const page = useRef<HTMLElement>(null);
  const check = useUpdateCheck();
  const activeWorkspaceId = useWorkspaceId();
  const hidden = useHiddenPages();
  // Finds the entry that stands for a page, or nothing when the page is unknown or hidden. For
  // usage the entry found is that of the workspace, while hidden is asked about usage itself.
  const entryOf = (tab: string) =>
    [...accountEntries, ...workspaceEntries].find(
      (entry) => entry.tab === (highlightOf[tab] ?? tab) && !hidden.has(tab),
    );
  // The name appearance is still accepted and leads to the preferences.
  const wanted = settingsTab === "appearance" ? "preferences" : settingsTab;
  // Links name pages that this version or this workspace may not have.
  const isThere = (tab: string): tab is Tab => entryOf(tab) !== undefined;
  // Profile is a sound fallback because no rule ever hides it, so an entry is found for whatever
  // tab ends up here.
  const tab = isThere(wanted) ? wanted : "profile";
  const entry = entryOf(tab);
  // The dialog itself can only ask to be closed; opening goes through the store. The focus starts
  // on the entry of the current page, and the section takes a tabIndex of -1 so that code can
  // focus it without making it a stop for the Tab key.
  return (
    <Dialog open={open} onOpenChange={(next) => !next && closeSettings()}>
      <DialogContent
        initialFocus={currentEntry}
        finalFocus={finalFocus}
        className="grid h-[min(760px,calc(100vh-4rem))] grid-rows-[auto_minmax(0,1fr)] sm:grid-cols-[14rem_minmax(0,1fr)] sm:grid-rows-[minmax(0,1fr)] gap-0 overflow-hidden p-0 sm:max-w-[min(1080px,calc(100vw-4rem))]"
      >
        <DialogTitle className="sr-only">{entry && t(entry.label)}</DialogTitle>
        <SettingsNav
          current={entry?.tab}
          currentEntry={currentEntry}
          onChosen={() => page.current?.focus()}
        />
        <section
          ref={page}
          tabIndex={-1}
          aria-label={entry && t(entry.label)}
          className="max-sm:border-t outline-none flex min-w-0 flex-col gap-5 overflow-y-auto px-5 py-5 sm:py-7 sm:pr-11 sm:pl-8"
        >
          <FreePlanBanner />
          {/* What was begun for one space is neither saved nor asked for another. */}
          <SettingsPage key={activeWorkspaceId} tab={tab} handedOff={handedOff} check={check} />
        </section>
      </DialogContent>
    </Dialog>
  );
}

interface UpdateCheck {
  readonly seen: boolean;
  readonly onCheck: () => void;
}

/** Whether updates were looked for since the window opened, whatever page shows. */
function useUpdateCheck(): UpdateCheck {
  // The status leaves "checking" when the check is over, so having seen it once is remembered in
  // state that is never set back. The hook runs in SettingsDialog, which makes it count for checks
  // begun elsewhere too.
  const isChecking = useUpdateState()?.status === "checking";
  const [seen, setSeen] = useState(false);
  useEffect(() => {
    if (isChecking) setSeen(true);
  }, [isChecking]);
  // Marks the check as seen as soon as it is asked for, without waiting for the status to change.
  return { seen, onCheck: () => setSeen(true) };
}

interface SettingsNavProps {
  /**
   * The tab of the highlighted entry, which for usage is workspace and not the page's own name.
   */
  readonly current: string | undefined;
  /**
   * Filled by the button of the current entry, and used by the dialog as the place where the focus
   * starts.
   */
  readonly currentEntry: RefObject<HTMLButtonElement | null>;
  /** The keyboard goes on in the page, whose name is heard. */
  readonly onChosen: () => void;
}

/**
 * Draws the account and the workspace as two groups of buttons. Choosing one only writes the tab
 * to the store; the highlight comes back through current, so it cannot drift from the page that is
 * shown.
 */
function SettingsNav({ current, currentEntry, onChosen }: SettingsNavProps) {
  const { t } = useI18n();
  const { openSettings } = useWorkbenchActions();
  const workspace = useWorkspaceRecord();
  const hidden = useHiddenPages();
  const group = (title: string, entries: readonly NavEntry[]) => {
    const shown = entries.filter(({ tab }) => !hidden.has(tab));
    // Without this a heading would stand alone: someone who is in no workspace loses all three
    // entries of that group.
    if (shown.length === 0) return null;
    return (
      <section className="relative flex gap-0.5 max-sm:shrink-0 sm:flex-col">
        <h2 className="max-sm:sr-only truncate px-2 pb-1 text-muted-foreground text-xs">{title}</h2>
        {shown.map(({ tab, label, Icon }) => (
          <button
            key={tab}
            ref={tab === current ? currentEntry : undefined}
            type="button"
            aria-current={tab === current ? "page" : undefined}
            onClick={() => {
              // The new page is drawn before the focus moves to it. Otherwise the section would
              // still carry the name of the page before when it receives the focus, and that name
              // would be read out.
              flushSync(() => openSettings(tab));
              onChosen();
            }}
            className="flex min-h-8 items-center gap-2.5 max-sm:shrink-0 max-sm:whitespace-nowrap rounded-lg px-2 py-1 text-left hover:bg-accent/60 aria-[current=page]:bg-accent aria-[current=page]:font-medium"
          >
            <Icon className="size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0 wrap-break-word leading-tight">{t(label)}</span>
          </button>
        ))}
      </section>
    );
  };
  // The name of the workspace heads its group, with a loading text as long as there is no record.
  // The legal links are pushed to the bottom of the column where there is room for one.
  return (
    <nav
      aria-label={t("workspace.settings")}
      // Where little room is, one row leaves it to the page. The way out stands beside it.
      className="flex gap-2 overflow-x-auto p-2 max-sm:mr-11 sm:flex-col sm:gap-5 sm:overflow-y-auto sm:border-r sm:bg-sidebar sm:p-3 sm:pt-5"
    >
      {group(t("settings.account.title"), accountEntries)}
      {group(workspace?.name ?? t("workspace.loading"), workspaceEntries)}
      {/* biome-ignore lint/a11y/useSemanticElements: links beside the navigation, not a form's part */}
      <div
        role="group"
        aria-label={t("common.legal.title")}
        className="flex items-center gap-3 px-2 text-muted-foreground text-xs max-sm:shrink-0 max-sm:whitespace-nowrap sm:mt-auto sm:flex-col sm:items-start sm:gap-0"
      >
        <LegalLinks className="py-1 hover:text-foreground hover:underline" />
      </div>
    </nav>
  );
}

const bannerFaces = ["corner-yellow", "tee-pink", "fold-orange", "arch-blue"];

/**
 * Stands above whatever page is open and follows the billing of the active workspace.
 */
function FreePlanBanner() {
  const { t } = useI18n();
  const activeWorkspaceId = useWorkspaceId();
  const billing = useBillingStatus(activeWorkspaceId, true);
  const openPricing = usePricingPageOpener();
  // A status that is not there yet counts like a paid plan, so the banner does not flash up before
  // the plan is known.
  if (billing?.plan !== "free") return null;
  return (
    <div className="flex items-center gap-4 rounded-xl bg-primary-soft px-4 py-3">
      <span className="flex -space-x-3" aria-hidden="true">
        {bannerFaces.map((face) => (
          <img key={face} src={`/avatars/orvane/${face}.svg`} alt="" width={48} height={48} />
        ))}
      </span>
      <div className="mr-auto min-w-0">
        <div className="font-medium">{t("settings.billing.purchase_entry")}</div>
        <div className="text-muted-foreground text-xs">
          {t("settings.billing.workspace_shared_hint")}
        </div>
      </div>
      <Button onClick={() => openPricing("settings_default")}>
        {t("settings.billing.purchase_cta")}
      </Button>
    </div>
  );
}

interface SettingsPageProps {
  readonly tab: Tab;
  /** Another dialog takes over, and the focus with it. */
  readonly handedOff: { current: boolean };
  readonly check: UpdateCheck;
}

/**
 * Turns the tab into its page. The hooks run for every tab, since they may not be called inside
 * the cases, even though the theme and the sign-out serve one page each. The dialog has replaced
 * hidden and unknown names before, so no case checks for them again.
 */
function SettingsPage({ tab, handedOff, check }: SettingsPageProps): ReactElement | null {
  const activeWorkspaceId = useWorkspaceId();
  const { openSettings, closeSettings, setShortcutsOpen } = useWorkbenchActions();
  const { theme } = useTheme();
  const chooseTheme = useThemeChoice();
  const me = useWorkspaceIdentity();
  const workspace = useWorkspaceRecord();
  const { signOut, forget, question } = useSignOut(me);
  const showShortcuts = () => {
    // Set before closing, so that the closing dialog already finds it and does not pull the focus
    // back from the list of shortcuts.
    handedOff.current = true;
    closeSettings();
    setShortcutsOpen(true);
  };
  // Each tab needs a case: with one missing, the function could end without a value, which its
  // return type does not allow under strict checks.
  switch (tab) {
    case "profile":
      // The key makes another account start with a fresh form instead of going on with the state
      // of the one before.
      return <AccountProfileForm key={me?.account_key} me={me} workspaceId={activeWorkspaceId} />;
    case "preferences":
      // The shortcut stands below the preferences as a section of its own, and only it can lead
      // out of the settings to the list of all shortcuts.
      return (
        <div className="flex flex-col gap-6">
          <PreferencesSettings theme={theme} onTheme={(next) => void chooseTheme(next)} />
          <QuickAskShortcutSetting onShowAll={showShortcuts} />
        </div>
      );
    case "my-computer":
      return <MyComputerSettings />;
    case "browsers":
      return <BrowsersSettings />;
    case "connectors":
      return <ConnectorsSettings />;
    case "security":
      // The account is named: once it is deleted, another one has taken its place.
      return (
        <>
          <AccountSessions onSignOut={signOut} onDeleted={forget} />
          {question}
        </>
      );
    case "about":
      return <AboutPage checkSeen={check.seen} onCheck={check.onCheck} />;
    case "workspace":
      // Without a record there is nothing to draw, so the page stays empty until one arrives. The
      // overview gets openSettings, by which it can move on to another tab in the same dialog.
      return workspace ? <WorkspaceOverview workspace={workspace} onOpen={openSettings} /> : null;
    case "members":
      return workspace ? <WorkspaceMembers workspace={workspace} /> : null;
    case "computers":
      return <ComputersSettings />;
    case "usage":
      // Reached by name only, as the navigation has no button for it; meanwhile the workspace
      // entry is highlighted and gives the dialog its title.
      return <CreditsHistory />;
  }
}
