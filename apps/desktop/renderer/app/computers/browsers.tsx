// The browsers that cloud agents may work in, and where they may go without asking.

import type { UserBrowser } from "@orvane/protocol/records/computers";
import { AppWindow, X } from "lucide-react";
import { useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { LabeledControlRow, PageHeader, SettingsBox } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { ComputerStateBadge } from "./computer-identity.tsx";
import { usePolling } from "./polling.ts";

/**
 * Half a minute, in milliseconds, handed to the polling together with the query's refetch.
 */
const REFETCH_MS = 30_000;

/**
 * A failure takes the place of the cards only while there is no data: if a later fetch fails, the
 * browsers known so far stay in view. The closing note on cloud agents is left out only for an
 * explicit false, so an answer that lacks the field still shows it.
 */
export function BrowsersSettings() {
  const text = useNamespacedT("settings.computers.browsers");
  const query = useApiQuery("GET /api/app/me/browsers", {});
  usePolling(query.refetch, REFETCH_MS);
  const { data } = query;
  return (
    <div className="flex flex-col gap-4">
      <PageHeader icon={AppWindow} title={text("nav")} description={text("description")} />
      <p className="text-muted-foreground">{text("description_safety")}</p>
      {!data && (query.isError ? <LoadFailure query={query} /> : <Skeleton className="h-28" />)}
      {data?.browsers.map((browser) => (
        <BrowserCard key={browser.id} browser={browser} />
      ))}
      {data?.browsers.length === 0 && <NoBrowser />}
      {data && data.agents_have_browsers !== false && (
        <footer className="border-t pt-4">
          <div className="font-medium">{text("cloud_title")}</div>
          <p className="text-muted-foreground">{text("cloud_body")}</p>
        </footer>
      )}
    </div>
  );
}

/**
 * Shown for an answer with an empty list, not while loading or after a failure. Its button is a
 * notice of what is to come and is always disabled.
 */
function NoBrowser() {
  const { t } = useI18n();
  const text = useNamespacedT("settings.computers.browsers");
  return (
    <div className="flex flex-col items-center gap-1 rounded-xl border border-dashed px-6 py-8 text-center">
      <div className="font-medium">{text("empty_title")}</div>
      <p className="max-w-md text-balance text-muted-foreground">{text("empty_hint")}</p>
      <Button variant="outline" disabled className="mt-3">
        {t("settings.computers.setup.coming_soon_browser")}
      </Button>
    </div>
  );
}

/** Sites are kept as origins; what is no address is shown as it stands. */
function hostOfUrl(origin: string): string {
  // Parsing is tried first because the constructor throws on what is no address. An origin without
  // a host, as that of a file, would give an empty label and is shown whole instead. A port such
  // as 8443 stays in the label, while the usual one of the scheme is dropped.
  return URL.canParse(origin) ? new URL(origin).host || origin : origin;
}

/**
 * Keeps no copy of what it changes: the switch, the badge and the sites show the browser as it was
 * passed in, and change when a new record comes. Only a browser that is offline offers its
 * removal.
 */
function BrowserCard({ browser }: { readonly browser: UserBrowser }) {
  const text = useNamespacedT("settings.computers.browsers");
  const access = useCoreCommand("PUT /api/app/me/browsers/{id}/auto-allow", text("error"));
  const forgetting = useCoreCommand("DELETE /api/app/me/browsers/{id}/sites", text("error"));
  const removal = useCoreCommand("DELETE /api/app/me/browsers/{id}", text("error"));
  // Any command under way disables the controls of the whole card, so that no two changes to one
  // browser are started side by side. Other cards have commands of their own and stay usable.
  const busy = access.pending || forgetting.pending || removal.pending;
  // One value for both questions, so that at most one dialog is open; null means that nothing is
  // being asked.
  const [asked, setAsked] = useState<"auto_allow" | "remove" | null>(null);
  const { id, name, online, sites } = browser;
  // Turning the switch off calls this at once, while turning it on only opens the question, whose
  // confirmation calls it with true. Until the record says otherwise the switch stays as it was,
  // so cancelling has nothing to undo.
  const autoAllow = (enabled: boolean) => access.execute({ id, body: { enabled } });
  // What both dialogs have in common. Each gets its own kind and is open only while that kind is
  // the one asked.
  const question = (kind: "auto_allow" | "remove") => ({
    open: asked === kind,
    // A dialog reports its closing here too, which clears the question whether it was answered or
    // dismissed.
    onOpenChange: (open: boolean) => setAsked(open ? kind : null),
    cancelLabel: text("cancel"),
  });
  // Sites are listed and forgotten by their whole origin, though only the host is shown. Two
  // origins that differ in their scheme alone look the same, yet each has its own key and is
  // removed by itself.
  return (
    <SettingsBox role="group" aria-label={name}>
      <header className="flex h-12 items-center gap-2.5 px-3.5">
        <AppWindow className="size-4.5 text-muted-foreground" />
        <h2 className="truncate font-medium">{name}</h2>
        <ComputerStateBadge
          state={online ? "online" : "offline"}
          label={text(online ? "online" : "offline")}
        />
        {!online && (
          <Button
            variant="ghost"
            size="sm"
            className="ml-auto"
            disabled={busy}
            onClick={() => setAsked("remove")}
          >
            {text("remove")}
          </Button>
        )}
      </header>
      <LabeledControlRow
        label={text("auto_allow_title")}
        hint={text(browser.auto_allow ? "auto_allow_on_hint" : "auto_allow_off_hint")}
      >
        <ToggleSwitch
          aria-label={text("auto_allow_title")}
          checked={browser.auto_allow}
          disabled={busy}
          onCheckedChange={(on) => (on ? setAsked("auto_allow") : void autoAllow(false))}
        />
      </LabeledControlRow>
      <div className="flex flex-col gap-2 px-3.5 py-2.5">
        <div className="font-medium">{text("sites_title")}</div>
        {sites.length === 0 && (
          <p className="text-muted-foreground text-xs">{text("sites_empty")}</p>
        )}
        <ul className="flex flex-wrap gap-1.5 empty:hidden">
          {sites.map((origin) => (
            <li
              key={origin}
              className="flex h-6 max-w-full items-center gap-1 rounded-full bg-muted pr-1 pl-2.5 font-mono text-xs"
            >
              <span className="truncate">{hostOfUrl(origin)}</span>
              <button
                type="button"
                aria-label={text("site_remove", { site: hostOfUrl(origin) })}
                disabled={busy}
                onClick={() => void forgetting.execute({ id, query: { origin } })}
                className="grid size-4.5 place-items-center rounded-full text-muted-foreground hover:bg-accent hover:text-foreground disabled:opacity-50"
              >
                <X className="size-3" />
              </button>
            </li>
          ))}
        </ul>
      </div>
      <ConfirmDialog
        {...question("auto_allow")}
        title={text("auto_allow_confirm_title", { name })}
        body={text("auto_allow_confirm_body")}
        confirmLabel={text("auto_allow_confirm")}
        onConfirm={() => autoAllow(true)}
      />
      <ConfirmDialog
        {...question("remove")}
        title={text("remove_title", { name })}
        body={text("remove_body")}
        confirmLabel={text("remove")}
        onConfirm={() => removal.execute({ id })}
      />
    </SettingsBox>
  );
}
