/*
 * Shows the versions, the release notes and a footer that follows the updater's status, from
 * download to restart or failure. Whether the dialog is open lives in the workbench store, so the
 * rail and the card can open it, while the state comes from the shared query and moves the footer
 * on as the dialog stays open. The footer sends the commands to install and to check again; the
 * notes can lead on to the about settings.
 */
import type { UpdateState } from "@orvane/protocol/records/updates";
import { Check, RefreshCw } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { AppLogo } from "../../design/app-logo.tsx";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from "../../design/dialog.tsx";
import { useDialogFocusReturn } from "../../design/dialog-focus.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { isUpdateStale, percentDone, readUpdateReminder, releaseNotesFor } from "./reminder.ts";
import { useUpdateState } from "./use-updates.ts";

export function UpdateDialog() {
  const { t } = useI18n();
  const open = useWorkbenchState((state) => state.updateDialogOpen);
  const { setUpdateDialogOpen, openSettings } = useWorkbenchActions();
  const state = useUpdateState();
  // Tells the focus hook that a close leads on to the settings. A ref holds the new value at once,
  // where state would give it only at the next render.
  const handedOff = useRef(false);
  const finalFocus = useDialogFocusReturn(open, handedOff);
  const dialog = useRef<HTMLDivElement>(null);
  const current = state?.current_version ?? "";
  const available = state?.available_version ?? "";
  const close = () => setUpdateDialogOpen(false);
  // The mark is set before closing, so that it is in place by the time the close is handled. The
  // settings open last.
  const showAll = () => {
    handedOff.current = true;
    close();
    openSettings("about");
  };
  return (
    <Dialog open={open} onOpenChange={setUpdateDialogOpen}>
      <DialogContent
        ref={dialog}
        // A second Enter neither restarts nor leads away.
        initialFocus={dialog}
        finalFocus={finalFocus}
        className="sm:max-w-[468px]"
      >
        <div className="flex items-center gap-3">
          <AppLogo size={40} />
          <div className="min-w-0">
            <DialogTitle>
              {available ? t("desktop.about.new_version", { version: available }) : "Orvane"}
            </DialogTitle>
            <DialogDescription>
              {t("desktop.about.version", { version: current })}
            </DialogDescription>
          </div>
          {available && current && (
            <span className="mr-6 ml-auto rounded-full bg-muted px-2 py-0.5 font-mono text-xs">
              v{current} → v{available}
            </span>
          )}
        </div>
        {available && <WhatsNew notes={state?.release_notes} onAll={showAll} />}
        {state && <UpdateFooter state={state} onClose={close} />}
      </DialogContent>
    </Dialog>
  );
}

interface WhatsNewProps {
  readonly notes: UpdateState["release_notes"] | undefined;
  readonly onAll: () => void;
}

/**
 * Missing notes and an empty list both come out as no lines, and the default note stands in for
 * them. A long list scrolls within its own height, which keeps the footer in reach.
 */
function WhatsNew({ notes, onAll }: WhatsNewProps) {
  const { t, locale } = useI18n();
  const lines = releaseNotesFor(notes, locale);
  return (
    <section>
      <div className="flex items-center justify-between">
        <h3 className="font-medium">{t("desktop.update.whats_new")}</h3>
        <Button variant="link" size="sm" className="px-0" onClick={onAll}>
          {t("desktop.update.all_changelog")}
        </Button>
      </div>
      {lines.length > 0 ? (
        <ul className="mt-1 max-h-64 list-disc overflow-y-auto pl-5 text-muted-foreground">
          {lines.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      ) : (
        <p className="mt-1 text-muted-foreground">{t("desktop.update.default_note")}</p>
      )}
    </section>
  );
}

interface UpdateFooterProps {
  readonly state: UpdateState;
  readonly onClose: () => void;
}

/**
 * The status alone picks the footer, so an event from the updater can swap it under the user's
 * eyes. After a retry it may go from the error through checking to a download without the dialog
 * closing.
 */
function UpdateFooter({ state, onClose }: UpdateFooterProps) {
  const { t } = useI18n();
  const { execute: install, pending: installing } = useCoreCommand("system.installUpdate");
  const { execute: check, pending: checking } = useCoreCommand("system.checkForUpdate");
  // Outlasts the command itself: `installing` ends with the answer, but after a good one the app
  // has yet to restart. Until then the restart button keeps loading and the other one stays
  // disabled.
  const [restarting, setRestarting] = useState(false);
  const { status } = state;
  // Once the update is no longer ready, there is no restart to wait for. Setting state while
  // rendering makes React render again at once, before anything is shown, and the condition is
  // false by then, so it doesn't loop.
  if (restarting && status !== "downloaded") setRestarting(false);
  const restart = async () => {
    setRestarting(true);
    // Only a refusal gives the buttons back here. After a good answer they stay locked until the
    // status changes or the window goes.
    if (!(await install({})).ok) setRestarting(false);
  };
  const retry = () => check({ manual: true });
  const box = (tone: string, content: ReactNode) => (
    <div className={`flex gap-2.5 rounded-xl px-3.5 py-3 ${tone}`}>{content}</div>
  );
  switch (status) {
    case "downloaded": {
      // Reads the kept record without creating one, and judges its age at the moment of this
      // render. There is no clock here, so an open dialog turns to the stale hint only when
      // something else renders it again.
      const isStale = isUpdateStale(state, readUpdateReminder(state.available_version), Date.now());
      return (
        <>
          {box(
            "bg-success-soft",
            <>
              <Check className="mt-0.5 size-4 shrink-0 text-success" />
              {t(isStale ? "desktop.update.stale_hint" : "desktop.update.ready_hint")}
            </>,
          )}
          <DialogFooter>
            <Button variant="outline" disabled={restarting} onClick={onClose}>
              {t("desktop.update.restart_later")}
            </Button>
            <Button loading={installing || restarting} onClick={() => void restart()}>
              {t("desktop.update.restart_now")}
            </Button>
          </DialogFooter>
        </>
      );
    }
    case "available":
    case "downloading": {
      // An update that is only available gives 0 here, even if the state still carries the number
      // of an earlier download. The text then says 0% while the bar is drawn at 4%, so that it can
      // be seen at all; from 4% on the two agree.
      const percent = percentDone(state);
      return (
        <>
          <div>
            {t("desktop.shell.update_downloading", { percent: String(percent) })}
            <div className="mt-2 h-1.5 overflow-hidden rounded-full bg-muted">
              <div
                data-solid=""
                className="h-full rounded-full bg-primary"
                style={{ width: `${Math.max(percent, 4)}%` }}
              />
            </div>
            <p className="mt-2 text-muted-foreground">{t("desktop.update.downloading_hint")}</p>
          </div>
          <DialogFooter>
            <Button onClick={onClose}>{t("desktop.update.download_in_background")}</Button>
          </DialogFooter>
        </>
      );
    }
    // An expired feed means the check failed, and any other error is told as a failed update. The
    // updater's own message follows below, and a null one draws nothing.
    case "error":
      return (
        <>
          {box(
            "flex-col bg-destructive-soft",
            <>
              <b className="font-medium text-destructive">
                {t(`desktop.about.${state.feed_expired ? "check_failed" : "update_failed"}`)}
              </b>
              {state.error_message}
            </>,
          )}
          <DialogFooter>
            <Button variant="outline" onClick={onClose}>
              {t("desktop.update.later")}
            </Button>
            <Button loading={checking} onClick={() => void retry()}>
              <RefreshCw /> {t("desktop.about.retry")}
            </Button>
          </DialogFooter>
        </>
      );
    // Takes every status not handled above. Apart from checking, they all read as up to date.
    default:
      return (
        <>
          <p role="status" className="text-muted-foreground">
            {t(`desktop.about.${status === "checking" ? "checking" : "up_to_date"}`)}
          </p>
          <DialogFooter>
            <Button onClick={onClose}>{t("common.components.close")}</Button>
          </DialogFooter>
        </>
      );
  }
}
