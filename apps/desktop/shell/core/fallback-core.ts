// A small core for development, for when the real one is missing or switched off.
// It knows the interface's language and theme and nobody who could sign in.

import type { CoreNews } from "@orvane/protocol/core-events";
import { type CoreResult, coreFailure, type LanguageState } from "@orvane/protocol/core-protocol";
import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import type { CoreHost, CoreHostOptions } from "./core-host.ts";

/**
 * All state lives in this closure and is lost with it. Queries and commands are looked up by name
 * in two maps, and a name in neither gets a coreFailure result rather than a rejected promise.
 */
export function createFallbackCore(options: CoreHostOptions): CoreHost {
  let rev = 1;
  let preference = "system";
  let { systemLanguages } = options;
  // The preference "system" stands for the first system language; another value is taken as the
  // locale itself. It is worked out at each call, so a change of either input shows in the next
  // answer.
  const resolvedLocale = () =>
    preference === "system" ? normalizeLocale(systemLanguages[0]) : preference;
  // Taken once, so that launch_locale keeps the starting value while locale moves on.
  const launchLocale = resolvedLocale();
  const bootstrap = {
    stage: options.stage,
    version: options.version,
    build: 100,
    locale: launchLocale,
    theme: "system",
    accounts: [],
    active_account_key: null,
    shell: null,
    pending_invite_code: null as string | null,
  };

  const success = (data: unknown): CoreResult => ({ ok: true, rev, data });
  const missing = (kind: "Query" | "Command", name: string) =>
    coreFailure(
      kind === "Query" ? "not_found" : "internal",
      "NATIVE_CORE_REQUIRED",
      `${kind} ${name} requires compiled desktop-napi addon`,
    );
  // Raises the revision before sending, so an event carries a higher number than the answers given
  // before it.
  const tell = (news: CoreNews) => {
    rev += 1;
    options.onDomainEvent({ rev, ...news });
  };
  const languageState = (): LanguageState => ({
    preference,
    locale: resolvedLocale(),
    launch_locale: launchLocale,
  });

  const queries = new Map<string, () => unknown>([
    ["auth.getBootstrap", () => ({ ...bootstrap })],
    ["settings.getLanguage", languageState],
    ["auth.getAccounts", () => []],
    ["workspace.list", () => []],
  ]);

  const commands = new Map<string, (args: Readonly<Record<string, unknown>>) => unknown>([
    [
      "settings.setAppearance",
      ({ theme, locale }) => {
        if (typeof theme === "string" && theme) bootstrap.theme = theme;
        // An empty or non-text locale leaves the language as it was and sends no event, but the
        // command still succeeds.
        if (typeof locale === "string" && locale) {
          preference = locale;
          // Must follow the new preference, which resolvedLocale reads: "system" is stored as the
          // preference, but a resolved locale goes into bootstrap.
          bootstrap.locale = resolvedLocale();
          tell({ topic: "settings", kind: "language_changed", payload: languageState() });
        }
        return { theme: bootstrap.theme, locale: bootstrap.locale };
      },
    ],
    [
      "auth.setPendingInviteCode",
      ({ code }) => {
        // Anything but text clears the code.
        bootstrap.pending_invite_code = typeof code === "string" ? code : null;
        return { code: bootstrap.pending_invite_code };
      },
    ],
  ]);

  const nothing = () => undefined;
  return {
    async query(_context, name) {
      const answer = queries.get(name);
      return answer ? success(answer()) : missing("Query", name);
    },
    async command(_context, name, args) {
      const run = commands.get(name);
      // Returns before the revision is raised, as nothing has changed.
      if (!run) return missing("Command", name);
      const data = run((args ?? {}) as Record<string, unknown>);
      // Comes after the run, so the answer is newer than an event sent by the command. From rev 1,
      // setting a locale sends its event with 2 and answers with 3; setting just the theme answers
      // with 2.
      rev += 1;
      return success(data);
    },
    async completeOAuthCallback() {
      tell({ topic: "auth", kind: "auth_state_changed", payload: { state: "signed_in" } });
    },
    setSystemLanguages(tags) {
      // Sends no event; languageState picks up the new tags when it is next asked.
      systemLanguages = tags;
    },
    lookupCardHtml: async () => null,
    fetchMedia: async () => null,
    async exportDiagnostics() {
      throw new Error("exporting diagnostics requires the compiled desktop-napi addon");
    },
    pushAudio: nothing,
    windowClosed: nothing,
    windowFocused: nothing,
    networkChanged: nothing,
    powerChanged: nothing,
    foregrounded: nothing,
    appActive: nothing,
    notificationOpened: nothing,
    writeLog: nothing,
    setCrashUser: nothing,
    debugPanic: async () => undefined,
    flushAnalytics: nothing,
    shutdown: nothing,
  };
}
