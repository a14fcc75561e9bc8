// When the user first saw a downloaded update, and when they put it off.

import type { UpdateState } from "@orvane/protocol/records/updates";
import { readStored, writeStored } from "../../data/stored.ts";

/**
 * Only one record is kept, so that of a new version replaces the one before. Putting an update off
 * changes `dismissedAtMs` and leaves `firstSeenAtMs` alone; null means it wasn't put off.
 */
export interface UpdateReminderState {
  readonly version: string;
  readonly firstSeenAtMs: number;
  readonly dismissedAtMs: number | null;
}

const REMINDER_KEY = "orvane.update.reminder-state";
const DISMISSED_KEY = "orvane.update.dismissed-version";
export const SNOOZE_MS = 24 * 3_600_000;
const STALE_MS = 72 * 3_600_000;

/**
 * Without an argument this gives whatever record is kept, while null or an empty version gives
 * null. A missing, broken or foreign record gives null too, which lets `ensureUpdateReminder`
 * start afresh.
 */
export function readUpdateReminder(version?: string | null): UpdateReminderState | null {
  if (version === null || version === "") return null;
  try {
    const stored = JSON.parse(readStored(REMINDER_KEY) ?? "null") as UpdateReminderState | null;
    if (typeof stored?.version !== "string" || typeof stored.firstSeenAtMs !== "number")
      return null;
    if (version !== undefined && stored.version !== version) return null;
    const { dismissedAtMs } = stored;
    return { ...stored, dismissedAtMs: typeof dismissedAtMs === "number" ? dismissedAtMs : null };
  } catch {
    return null;
  }
}

function keep(reminder: UpdateReminderState): UpdateReminderState {
  writeStored(REMINDER_KEY, JSON.stringify(reminder));
  return reminder;
}

/**
 * An existing record comes back unchanged, so calling this repeatedly doesn't restart the 72
 * hours. If only the dismissed key names the version, the new record starts as put off now.
 */
export function ensureUpdateReminder(version: string, now: number): UpdateReminderState {
  const wasDismissed = readStored(DISMISSED_KEY) === version;
  return (
    readUpdateReminder(version) ??
    keep({ version, firstSeenAtMs: now, dismissedAtMs: wasDismissed ? now : null })
  );
}

/** Later, but no later than the update counts as old. */
export function putUpdateOff(version: string, now: number): UpdateReminderState {
  writeStored(DISMISSED_KEY, version);
  return keep({ ...ensureUpdateReminder(version, now), dismissedAtMs: now });
}

export function isUpdateStale(
  state: UpdateState | undefined,
  reminder: UpdateReminderState | null,
  now: number,
): boolean {
  if (state?.status !== "downloaded" || !state.available_version) return false;
  // Age counts from the first sight, whether or not the update was put off since.
  return reminder?.version === state.available_version && now - reminder.firstSeenAtMs >= STALE_MS;
}

/** Until a download has begun, the state still tells of the last one. */
export function percentDone({ status, download_percent }: UpdateState): number {
  return status === "downloading" ? Math.round(download_percent || 0) : 0;
}

interface OpenDialogs {
  readonly updateDialogOpen: boolean;
  readonly settingsOpen: boolean;
}

export function shouldShowUpdateCard(
  state: UpdateState | undefined,
  reminder: UpdateReminderState | null,
  { updateDialogOpen, settingsOpen }: OpenDialogs,
  now: number,
): boolean {
  if (state?.status !== "downloaded" || !state.available_version) return false;
  if (updateDialogOpen || settingsOpen) return false;
  // A put-off of another version doesn't hide this one.
  const putOffAt = reminder?.version === state.available_version ? reminder.dismissedAtMs : null;
  return putOffAt === null || now - putOffAt >= SNOOZE_MS;
}

/**
 * Tries the exact locale, then Simplified Chinese for the likes of zh-TW, then English, then the
 * first language there is. An empty list counts as found and ends the search.
 */
export function releaseNotesFor(
  notes: UpdateState["release_notes"] | undefined,
  locale: string,
): readonly string[] {
  if (!notes) return [];
  const chinese = locale.startsWith("zh") ? notes["zh-CN"] : undefined;
  return notes[locale] ?? chinese ?? notes.en ?? Object.values(notes)[0] ?? [];
}
