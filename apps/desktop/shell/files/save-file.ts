// Files that leave the application. Each is finished in a folder of ours before the
// person is asked for a place, so that no file of theirs gives way to half of one.

import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { safeFileName } from "@orvane/local-core/files/names";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import type { Dialogs, HostWindow, SaveOptions } from "../../platform/host.ts";

/** Answers what `write` does, unless the person cancels or the place takes no file. */
export async function saveFile(
  dialogs: Dialogs,
  window: HostWindow | null,
  suggestedName: unknown,
  write: (path: string) => Promise<CoreResult>,
): Promise<CoreResult> {
  const name = typeof suggestedName === "string" ? suggestedName : "";
  const defaultPath = safeFileName(name || "attachment").replaceAll("%", "_");
  try {
    return await withFolder(async (content) => {
      const written = await write(content);
      if (!written.ok) return written;
      const owner = window?.isDestroyed() ? null : window;
      const path = await dialogs.save(owner, { defaultPath, content });
      return path === null
        ? coreFailure("validation", "DOWNLOAD_CANCELLED", "saving the file was cancelled", true)
        : written;
    });
  } catch (error) {
    console.warn("[Main] a file was not saved:", error);
    return coreFailure("internal", "file_not_written", String(error), true);
  }
}

/** The path where it was saved, or null when the person cancels. */
export function saveWritten(
  dialogs: Dialogs,
  window: HostWindow | null,
  options: Omit<SaveOptions, "content">,
  write: (path: string) => Promise<void>,
): Promise<string | null> {
  return withFolder(async (content) => {
    await write(content);
    return dialogs.save(window, { ...options, content });
  });
}

/** Hands over the path for one file, which is gone afterwards. */
async function withFolder<T>(use: (path: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), "orvane-save-"));
  try {
    return await use(join(folder, "file"));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
