// The bare page becomes the signed-in surface here: theme, core, language, account.

import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { CoreProvider, ScopeKeyProvider } from "../data/core-provider.tsx";
import { useCoreCommand, useCoreEvents, useCoreQuery } from "../data/hooks.ts";
import { bootstrapSpec } from "../data/preload.ts";
import { BRIDGE_MISSING, type CoreTransport } from "../data/transport.ts";
import { useTypedRead } from "../data/typed-texts.ts";
import { setWebOrigin } from "../data/web-origin.ts";
import { keepHeldKeys } from "../design/held-keys.ts";
import { canShow } from "../design/installed-fonts.ts";
import { ThemeProvider } from "../design/theme.tsx";
import { Toaster, ToastProvider, useToast } from "../design/toast.tsx";
import { TooltipProvider } from "../design/tooltip.tsx";
import { ownTypingUndo } from "../design/typing-undo.ts";
import {
  type ComponentTextKey,
  ComponentTextProvider,
  LocaleProvider,
  translateFor,
  useI18n,
} from "../i18n/provider.tsx";
import { useSavingMadeFiles } from "../prose/save-made-files.ts";
import { type LaunchQuery, readLaunchQuery } from "./launch-query.ts";
import { OpenedBehindTeller } from "./opened-behind.tsx";
import { OtherAccountPage } from "./other-account-page.tsx";
import { usePanelEscape } from "./quick-ask.tsx";
import { lastTheme, useSavedTheme } from "./saved-theme.ts";
import { SignInPage } from "./sign-in/sign-in-page.tsx";
import { prepareSurface, SurfaceSwitch } from "./surfaces.tsx";

/**
 * The nesting carries dependencies: LocaleGate asks the core for its data, through CoreProvider,
 * and sets the saved theme, through ThemeProvider, so it has to sit below both. What reads texts
 * sits below LocaleGate in turn.
 */
export function AppRoot({ core }: { readonly core?: CoreTransport }) {
  // This is a state initializer and not an effect, so the surface is prepared and the title set
  // before a child renders. Later renders reuse the same query.
  const [launch] = useState(() => {
    const query = readLaunchQuery();
    prepareSurface(query.surface);
    keepHeldKeys();
    ownTypingUndo();
    if (query.title) document.title = query.title;
    return query;
  });
  // Read once, as a start: when the core answers, useSavedTheme in LocaleGate sets the theme that
  // holds.
  const [theme] = useState(lastTheme);
  return (
    <ThemeProvider defaultTheme={theme}>
      <CoreProvider transport={core}>
        <ToastProvider>
          <LocaleGate>
            <SharedUiProviders>
              <PlaceTeller />
              <OpenedBehindTeller />
              <BootstrapGate {...launch} />
            </SharedUiProviders>
          </LocaleGate>
        </ToastProvider>
      </CoreProvider>
    </ThemeProvider>
  );
}

/**
 * Holds back the page until the first bootstrap answer, so that texts don't show in one language
 * and then jump to another. If that request fails, the children still render, in the browser's
 * language, and BootstrapGate can say what went wrong.
 */
function LocaleGate({ children }: { readonly children: ReactNode }) {
  const bootstrap = useCoreQuery(bootstrapSpec.topics, "auth.getBootstrap", {});
  const { execute } = useCoreCommand("settings.setAppearance");
  const { data, isLoading, refetch } = bootstrap;
  const isTypedRead = useTypedRead();
  const locale = data?.locale ?? normalizeLocale(navigator.language);
  useSavedTheme(data?.theme);
  useEffect(() => {
    document.documentElement.lang = locale;
  }, [locale]);
  // The shown locale comes from the bootstrap data alone, so a change becomes visible through the
  // refetch and not through the command itself.
  const changeLocale = useCallback(
    (code: string) => void execute({ locale: code }).then(() => refetch()),
    [execute, refetch],
  );
  // With data at hand a refetch passes through here without effect. Returning null for it as well
  // would unmount the whole page, and its state with it, at a change of language.
  if ((isLoading && !data) || !isTypedRead) return null;
  return (
    <LocaleProvider locale={locale} onLocaleChange={changeLocale}>
      {children}
    </LocaleProvider>
  );
}

function SharedUiProviders({ children }: { readonly children: ReactNode }) {
  const { t } = useI18n();
  // The callback stays the same as long as t does, so the component texts get a new function when
  // the language changes and not at each render.
  const componentText = useCallback((key: ComponentTextKey) => t(`common.components.${key}`), [t]);
  return (
    <ComponentTextProvider translate={componentText}>
      <TooltipProvider delay={400}>
        {children}
        <Toaster />
      </TooltipProvider>
    </ComponentTextProvider>
  );
}

const DEEDS = ["pointerdown", "keydown", "wheel"] as const;

/**
 * The person is at the computer where they did something last: reminders go by the clocks there, and
 * messages are read there. A window may keep the focus while they are at another one.
 */
function PlaceTeller(): null {
  const { timeZone } = useI18n();
  // Nobody waits for it, and the next focus tells it again.
  const { execute } = useCoreCommand("settings.setTimeZone", { reasons: () => null });
  // A ref, because nothing on screen depends on it. While it is true, deeds pass without a
  // command, so typing doesn't send one per key.
  const isTold = useRef(false);
  // Either event makes the next deed here tell again. After person_moved, a click in this window
  // claims the place back even though the window never lost the focus and so gets no focus event.
  useCoreEvents(["settings", "resync"], ({ kind }) => {
    if (kind === "person_moved" || kind === "connected") isTold.current = false;
  });
  // Tells at once on mounting and whenever the zone changes. Focus tells too, whatever isTold
  // says; deeds go through tellOnce.
  useEffect(() => {
    const tell = () => {
      isTold.current = true;
      void execute({ timeZone });
    };
    const tellOnce = () => isTold.current || tell();
    tell();
    addEventListener("focus", tell);
    // Capture lets the listener hear a deed even if an element further down stops the event. Being
    // passive, it can't hold up scrolling by the wheel.
    for (const deed of DEEDS) addEventListener(deed, tellOnce, { capture: true, passive: true });
    // Removal has to name capture again, or the listeners would stay; passive plays no part in
    // matching them.
    return () => {
      removeEventListener("focus", tell);
      for (const deed of DEEDS) removeEventListener(deed, tellOnce, true);
    };
  }, [timeZone, execute]);
  return null;
}

/** Two signs of each language whose fonts are too large to bring along. */
const signs: Readonly<Record<string, readonly string[]>> = {
  ja: ["あ", "語"],
  ko: ["한", "글"],
  "zh-CN": ["简", "体"],
  "zh-HK": ["繁", "體"],
};

/**
 * A locale without an entry in signs, such as "en", needs no check and gives no notice.
 */
function useFontNotice(isWanted: boolean): void {
  const { locale } = useI18n();
  const toast = useToast();
  useEffect(() => {
    const needed = signs[locale];
    if (!isWanted || !needed || canShow(needed)) return;
    const language = new Intl.DisplayNames("en", { type: "language" }).of(locale) ?? locale;
    const key = "settings.account.preferences.font_missing";
    // The text is in English whatever the locale is: in the chosen language it would need the very
    // signs that can't be shown. For "ja" it names the language as "Japanese".
    toast.warning(translateFor("en", key, { language }));
  }, [isWanted, locale, toast]);
}

/**
 * Decides between waiting, a failure, signing in, another account's page and the surface itself.
 * The hooks stand above the first return because React needs them in the same order at every
 * render.
 */
function BootstrapGate({ surface, accountKey, workspaceId, convStreamId }: LaunchQuery) {
  const { t } = useI18n();
  useFontNotice(surface === "main");
  usePanelEscape(surface === "quick-ask");
  useSavingMadeFiles();
  const { data, isLoading, error } = useCoreQuery(bootstrapSpec.topics, "auth.getBootstrap", {});
  const known = data?.accounts;
  if (isLoading && !data) return <div className="h-screen bg-background" />;
  // A missing bridge alone gets this page. Other failures without data fall through to the sign-in
  // page below, with its empty defaults.
  if (!data && error?.code === BRIDGE_MISSING) {
    return (
      <main className="grid h-screen place-content-center gap-2 px-8 text-center">
        <p>{t("desktop.bootstrap.kernel_unreachable")}</p>
        <p className="text-muted-foreground text-xs">{error.code}</p>
      </main>
    );
  }
  const owner = known?.find(({ account_key }) => account_key === accountKey);
  // The shell closes the windows of whoever has signed out.
  if (accountKey && known && !owner) return <div className="h-screen bg-background" />;
  // One known account is enough to go on without a shell. Past this return data is certain to be
  // there, which the destructuring below relies on.
  if (!data?.shell && !data?.accounts.length)
    return (
      <SignInPage
        pendingInviteCode={data?.pending_invite_code ?? null}
        left={data?.left_accounts ?? []}
        signedOutOf={data?.signed_out_of ?? []}
      />
    );

  const { shell, accounts, active_account_key: account } = data;
  // Set during render, before the children below render, so they find the origin in place. The
  // shell's origin goes first, then that of the active account.
  setWebOrigin(
    shell?.identity.origin ?? accounts.find(({ account_key }) => account_key === account)?.origin,
  );
  // A window launched for account B while A is active shows the page for B's owner instead of A's
  // content. The key on SurfaceSwitch remounts it when the active account changes, so state of one
  // account doesn't carry over to the next.
  return (
    <ScopeKeyProvider scopeKey={account ?? "signed-out"}>
      {owner && accountKey !== account ? (
        <OtherAccountPage owner={owner} />
      ) : (
        <SurfaceSwitch
          key={account ?? ""}
          surface={surface}
          initialWorkspaceId={workspaceId || (shell?.active_workspace_id ?? "")}
          initialConvStreamId={convStreamId}
        />
      )}
    </ScopeKeyProvider>
  );
}
