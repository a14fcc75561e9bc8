// Files that leave the application. Each comes to a folder of ours while the person chooses its
// place, so that no file of theirs gives way to half of one.

import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { safeFileName } from "@orvane/local-core/files/names";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import type { Dialogs, HostWindow, SaveOptions } from "../../platform/host.ts";

/** What fails within this time is told at once, and what takes longer comes behind the dialog. */
const QUICK_MS = 300;

const cancelled = coreFailure(
  "validation",
  "DOWNLOAD_CANCELLED",
  "saving the file was cancelled",
  true,
);

/** Answers what `write` does, unless the person cancels or the place takes no file. */
export async function saveFile(
  dialogs: Dialogs,
  window: HostWindow | null,
  suggestedName: unknown,
  write: (path: string) => Promise<CoreResult>,
): Promise<CoreResult> {
  const name = typeof suggestedName === "string" ? suggestedName : "";
  const defaultPath = safeFileName(name || "attachment").replaceAll("%", "_");
  let result: CoreResult | undefined;
  try {
    const place = await saveWritten(dialogs, window, { defaultPath }, async (path) => {
      result = await write(path);
      if (!result.ok) throw new Error(result.error.message);
    });
    return place !== null && result ? result : cancelled;
  } catch (error) {
    console.warn("[Main] a file was not saved:", error);
    // A place that takes no file may have called it off by now. Its person hasn't.
    if (result && !result.ok && result.error.code !== "DOWNLOAD_CANCELLED") return result;
    return coreFailure("internal", "file_not_written", String(error), true);
  }
}

/** The path where it was saved, or null when the person cancels. */
export async function saveWritten(
  dialogs: Dialogs,
  window: HostWindow | null,
  options: Omit<SaveOptions, "content">,
  write: (path: string) => Promise<void>,
): Promise<string | null> {
  const folder = await mkdtemp(join(tmpdir(), "orvane-save-"));
  const path = join(folder, "file");
  const content = write(path).then(() => path);
  // Whoever has chosen a place hears of what fails later.
  content.catch(() => undefined);
  const clear = () => rm(folder, { recursive: true, force: true }).catch(() => undefined);
  try {
    await Promise.race([content, pause(QUICK_MS)]);
    return await dialogs.save(window, { ...options, content });
  } finally {
    // What is still on its way after a cancel ends with its folder, which some systems keep until then.
    await clear();
    void content.then(clear, clear);
  }
}
