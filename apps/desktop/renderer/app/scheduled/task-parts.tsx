// What cards and rows of scheduled tasks have in common.

import type { RunStatus, ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { CircleAlert, CircleCheck, MessageCircleOff } from "lucide-react";
import { useTurnErrorText } from "../../data/errors.ts";
import { Badge } from "../../design/badge.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { formatLocaleDateTime } from "../../i18n/format.ts";
import { useNamespacedT } from "../../i18n/provider.tsx";

/** Why a run failed, or what else the service says of it. */
export function useRunError(error: string | null | undefined): string | undefined {
  // The hook is called before the error is looked at, because React needs the same hooks in the
  // same order on each render.
  const turnErrorText = useTurnErrorText();
  // An empty string counts as no error, like null and undefined. The raw value goes in twice, as
  // the message and as the code to look a text up by.
  return error ? turnErrorText(error, { code: error }) : undefined;
}

/**
 * `||` rather than `??`, so that an empty title falls back to the prompt too.
 */
export function titleOf({ title, prompt }: ScheduledTask): string {
  return title || prompt;
}

/**
 * Only null gives the dash. A time of 0 is a real timestamp and gets formatted.
 */
export function formatTimestampOrDash(time: number | null, locale: string): string {
  if (time === null) return "—";
  return formatLocaleDateTime(locale, time, { dateStyle: "medium", timeStyle: "short" });
}

/**
 * The keys do double duty: they decide which statuses count as known, and they complete the text
 * keys, as in `status_ok`. A new entry therefore needs a text of that name.
 */
const statusLooks = {
  ok: { tone: "success", icon: CircleCheck },
  error: { tone: "danger", icon: CircleAlert },
  silent: { tone: "neutral", icon: MessageCircleOff },
} as const;

/** The service may know more ways to end than this version. */
export function knownStatus(status: RunStatus): RunStatus {
  // `Object.hasOwn` ignores inherited names, so a status such as "toString" also ends up as
  // "silent" instead of passing as known.
  return Object.hasOwn(statusLooks, status) ? status : "silent";
}

interface RunStatusPillProps {
  readonly status: RunStatus;
  readonly title?: string | undefined;
}

/** How the last run ended. */
export function RunStatusPill({ status, title }: RunStatusPillProps) {
  const text = useNamespacedT("settings.scheduled");
  // Has to come before the lookup: an unknown status would find no entry, and destructuring
  // undefined throws during render.
  const known = knownStatus(status);
  const { tone, icon: Icon } = statusLooks[known];
  return (
    <Badge tone={tone} title={title}>
      <Icon className="size-3" aria-hidden="true" /> {text(`status_${known}`)}
    </Badge>
  );
}

interface DeleteTaskDialogProps {
  readonly task: ScheduledTask;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Answers whether it is gone. */
  readonly onDelete: () => Promise<boolean>;
}

/**
 * Holds no state. The caller owns `open`, and `onDelete` goes to the confirm dialog as it is, so
 * its promise reaches that dialog.
 */
export function DeleteTaskDialog({ task, open, onOpenChange, onDelete }: DeleteTaskDialogProps) {
  const text = useNamespacedT("settings.scheduled");
  return (
    <ConfirmDialog
      open={open}
      onOpenChange={onOpenChange}
      title={text("delete_title")}
      body={text("delete_body")}
      subject={titleOf(task)}
      cancelLabel={text("cancel")}
      confirmLabel={text("delete")}
      onConfirm={onDelete}
    />
  );
}
