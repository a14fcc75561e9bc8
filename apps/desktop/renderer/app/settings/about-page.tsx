/*
 * Shows the installed version, how the search for updates stands, and the changelog. Everything
 * derives from the update state of useUpdateState, which is undefined until it is known; the page
 * keeps no copy. statusText turns that state into a text key, UpdateButton into the one action
 * that fits, and changelogWith into the entries to list. Commands from the button don't feed
 * results back into the page; progress shows up through the state.
 */
import type { UpdateState } from "@orvane/protocol/records/updates";
import { Info, LoaderCircle } from "lucide-react";
import { useCoreCommand } from "../../data/hooks.ts";
import { AppLogo } from "../../design/app-logo.tsx";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { PageHeader } from "../../design/settings.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { percentDone, releaseNotesFor } from "../updates/reminder.ts";
import { useUpdateState } from "../updates/use-updates.ts";
import { changelog, type ReleaseNote } from "./changelog.ts";

interface AboutPageProps {
  /** Whether updates were looked for since the window opened. */
  readonly checkSeen: boolean;
  /**
   * Called after a manual check has come back, so that the owner of `checkSeen` can take note of
   * it.
   */
  readonly onCheck: () => void;
}

export function AboutPage({ checkSeen, onCheck }: AboutPageProps) {
  const { t } = useI18n();
  const state = useUpdateState();
  // The keys live in different places: no_feed and feed_expired are under `desktop.update`, the
  // others under `desktop.about`, and new_version also needs the version filled in. A new result
  // of statusText has to fit one of these branches.
  const status = statusText(state, checkSeen);
  return (
    <div className="flex flex-col gap-5">
      <PageHeader icon={Info} title={t("desktop.about.title")} />
      <div className="flex items-center gap-4 rounded-xl border p-4">
        <AppLogo size={48} />
        <div className="min-w-0">
          <div className="font-semibold text-base">Orvane</div>
          <div className="text-muted-foreground">
            {t("desktop.about.version", { version: state?.current_version ?? "2.0.0" })}
          </div>
          {status && (
            <div
              title={state?.error_message ?? undefined}
              className={mergeClassNames(
                "text-xs",
                state?.status === "error" && "text-destructive",
              )}
            >
              {status === "new_version"
                ? t("desktop.about.new_version", { version: state?.available_version ?? "" })
                : status === "feed_expired" || status === "no_feed"
                  ? t(`desktop.update.${status}`)
                  : t(`desktop.about.${status}`)}
            </div>
          )}
        </div>
        <span className="ml-auto" />
        {state?.has_feed && <UpdateButton state={state} onCheck={onCheck} />}
      </div>
      <Changelog state={state} />
    </div>
  );
}

/**
 * The first match wins, so the order is the priority. A running check hides an expired feed, and
 * an expired feed hides an error.
 */
function statusText(state: UpdateState | undefined, checkSeen: boolean) {
  if (!state) return null;
  const { status, available_version: available } = state;
  if (!state.has_feed) return "no_feed";
  if (status === "checking") return "checking";
  if (state.feed_expired) return "feed_expired";
  // A known version means that the failure came after one was found: an error with "1.2.0"
  // available gives update_failed, and without a version check_failed.
  if (status === "error") return available ? "update_failed" : "check_failed";
  // Covers the remaining busy states, such as available, downloading and downloaded, once the
  // version is known.
  if (status !== "idle" && available) return "new_version";
  // "Up to date" is claimed only after a check in this window; before that nothing is said.
  return checkSeen ? "up_to_date" : null;
}

interface UpdateButtonProps {
  readonly state: UpdateState | undefined;
  readonly onCheck: () => void;
}

/**
 * Goes from the most finished state back: downloaded offers to install, available or downloading
 * shows progress on a disabled button, and anything else offers a check. The page renders it only
 * if there is a feed.
 */
function UpdateButton({ state, onCheck }: UpdateButtonProps) {
  const { t } = useI18n();
  const { execute: check, pending } = useCoreCommand("system.checkForUpdate");
  const { execute: install } = useCoreCommand("system.installUpdate");
  if (state?.status === "downloaded")
    return (
      <Button onClick={() => void install({})}>
        {t("desktop.about.install_update", { version: state.available_version ?? "" })}
      </Button>
    );
  if (state?.status === "available" || state?.status === "downloading")
    return (
      <Button variant="outline" disabled>
        <LoaderCircle className="animate-spin" /> {percentDone(state)}%
      </Button>
    );
  // Loading covers both the command in flight and a check that the state reports, including one
  // begun elsewhere. `onCheck` follows once the command resolves, whatever its result says.
  return (
    <Button
      variant="outline"
      loading={pending || state?.status === "checking"}
      onClick={() => void check({ manual: true }).then(onCheck)}
    >
      {t(`desktop.about.${state?.status === "error" ? "retry" : "check_updates"}`)}
    </Button>
  );
}

/** The built-in entries, and before them a newer version that they don't know. */
function changelogWith(state: UpdateState | undefined): readonly ReleaseNote[] {
  // The empty object stands in while the state is undefined, so both values are undefined and the
  // built-in list is returned.
  const { available_version: version, release_notes: notes } = state ?? {};
  // With 1.1.0 and 1.0.0 built in, an available 1.2.0 with notes yields three entries, and an
  // available 1.1.0 just the two. Skipping a known version also keeps the React keys unique, as
  // they are the versions.
  if (!version || !notes || changelog.some((entry) => entry.version === version)) return changelog;
  // Builds a new array, since the built-in one is shared by the module. The added entry has no
  // date, and its row leaves the date out.
  return [{ version, notes }, ...changelog];
}

/**
 * The tags compare version strings for equality, so without a state no entry is tagged.
 */
function Changelog({ state }: { readonly state: UpdateState | undefined }) {
  const { t, locale } = useI18n();
  return (
    <section className="rounded-xl border">
      <h2 className="border-b px-4 py-3 font-semibold">{t("desktop.about.changelog")}</h2>
      <ol className="max-h-80 divide-y overflow-y-auto">
        {changelogWith(state).map(({ version, date, notes }) => (
          <li key={version} className="px-4 py-3">
            <div className="flex items-center gap-2">
              <span className="font-mono">{version}</span>
              {date && <span className="text-muted-foreground text-xs">{date}</span>}
              {version === state?.available_version && (
                <Badge tone="primary">{t("desktop.about.new_tag")}</Badge>
              )}
              {version === state?.current_version && (
                <Badge>{t("desktop.about.current_tag")}</Badge>
              )}
            </div>
            <ul className="mt-1.5 list-disc pl-5 text-muted-foreground">
              {releaseNotesFor(notes, locale).map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </li>
        ))}
      </ol>
    </section>
  );
}
