/*
 * Shows a floating card for a downloaded update, unless the version is put off or the update
 * dialog or the settings are open. Every button on the card puts the version off through the
 * shared reminder, and the one for updating also opens the dialog. Opening the dialog by another
 * way, such as the rail, puts it off too, by an effect, so the card doesn't come back as soon as
 * the dialog closes.
 */
import { X } from "lucide-react";
import { useEffect } from "react";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { AppLogo } from "../../design/app-logo.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { isUpdateStale, releaseNotesFor, SNOOZE_MS, shouldShowUpdateCard } from "./reminder.ts";
import { useUpdateReminder, useUpdateState } from "./use-updates.ts";

/** Tells of a downloaded update, until it is put off. */
export function UpdateCard() {
  const { t, locale } = useI18n();
  const state = useUpdateState();
  const { version, now, reminder, putOff } = useUpdateReminder(state);
  const updateDialogOpen = useWorkbenchState((state) => state.updateDialogOpen);
  const settingsOpen = useWorkbenchState((state) => state.settingsOpen);
  const { setUpdateDialogOpen } = useWorkbenchActions();
  // This keeps the effect below from repeating itself: `putOff` stamps the present time, which
  // makes the version quiet and `isSeen` false. If the dialog stays open past the 24 hours,
  // `isSeen` turns true again and the version is put off once more.
  const isQuiet =
    reminder?.version === version &&
    reminder.dismissedAtMs != null &&
    now - reminder.dismissedAtMs < SNOOZE_MS;
  const isSeen = updateDialogOpen && version !== null && !isQuiet;
  useEffect(() => {
    if (isSeen) putOff();
  }, [isSeen, putOff]);
  // The effect has to stand above this return, for it does its work just when the open dialog
  // hides the card.
  if (!version || !shouldShowUpdateCard(state, reminder, { updateDialogOpen, settingsOpen }, now))
    return null;
  const isStale = isUpdateStale(state, reminder, now);
  // Only the first note is shown. Without one the general text steps in, and the warning about a
  // stale update goes before both.
  const [note] = releaseNotesFor(state?.release_notes, locale);
  return (
    <div
      role="status"
      className={mergeClassNames(
        // The card stands above the message box, however high that is.
        "absolute right-5 bottom-[calc(anchor(--composer_top,4.25rem)+0.75rem)] z-30 flex w-[332px] max-w-[calc(100%-40px)] animate-appear gap-3 rounded-2xl border bg-popover p-4 shadow-float",
        isStale ? "border-warning" : "border-brand/40",
      )}
    >
      <AppLogo size={36} />
      <div className="min-w-0 grow">
        <div className="flex items-start justify-between gap-2">
          <b className="font-semibold">{t("desktop.update.card_title", { version })}</b>
          <button
            type="button"
            aria-label={t("common.components.close")}
            onClick={putOff}
            className="text-muted-foreground hover:text-foreground"
          >
            <X className="size-4" />
          </button>
        </div>
        <p className="mt-1 line-clamp-2 text-muted-foreground">
          {isStale ? t("desktop.update.stale_hint") : (note ?? t("desktop.update.card_fallback"))}
        </p>
        <div className="mt-3 flex gap-2">
          <Button size="sm" variant="outline" onClick={putOff}>
            {t("desktop.update.later")}
          </Button>
          <Button
            size="sm"
            onClick={() => {
              putOff();
              setUpdateDialogOpen(true);
            }}
          >
            {t("desktop.update.update_now")}
          </Button>
        </div>
      </div>
    </div>
  );
}
