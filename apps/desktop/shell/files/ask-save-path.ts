/*
 * Asks where to save a file, suggesting a cleaned-up name.
 */
import type { Dialogs, HostWindow } from "../../platform/host.ts";

/** Null when the person cancels. */
export function askSavePath(
  dialogs: Dialogs,
  window: HostWindow | null,
  suggestedName: unknown,
): Promise<string | null> {
  const name = typeof suggestedName === "string" ? suggestedName.split("/").at(-1) : "";
  // "a/b:c.txt" is suggested as "b_c.txt"; an empty or non-text name becomes "attachment".
  const defaultPath = (name || "attachment").replace(/[/\\?%*:|"<>]/g, "_");
  return dialogs.save(window?.isDestroyed() ? null : window, { defaultPath });
}
