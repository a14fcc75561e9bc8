/*
 * Saves a diagnostics archive where the person chooses and then shows it in its folder. The core
 * does the writing, while saveWritten is given the dialogs, the focused window and the suggested
 * name. Errors end in a log line and an error box.
 */
import { join } from "node:path";
import type { WindowHost } from "../platform/host.ts";
import type { CoreHost } from "./core/core-host.ts";
import { saveWritten } from "./files/save-file.ts";
import { shellText } from "./texts.ts";

/** Lets the core write the archive for support, and asks where to save it. Never fails. */
export async function exportDiagnosticsArchive(
  { app, windows, dialogs, system }: WindowHost,
  core: Pick<CoreHost, "exportDiagnostics">,
): Promise<void> {
  // The date is in UTC, so near midnight it can differ from the local day.
  const today = new Date().toISOString().slice(0, 10);
  try {
    const options = {
      title: shellText("desktop.diagnostics.save_title"),
      defaultPath: join(app.paths.downloads, `Orvane-diagnostics-${today}.zip`),
      filters: [{ name: "Zip", extensions: ["zip"] }],
    };
    // exportDiagnostics is passed as a bare function, so a CoreHost must not rely on this inside
    // it.
    const path = await saveWritten(dialogs, windows.focused(), options, core.exportDiagnostics);
    if (path !== null) system.revealPath(path);
  } catch (error) {
    console.error("[Main] exporting diagnostics failed:", error);
    dialogs.errorBox(
      shellText("desktop.diagnostics.export_failed_title"),
      shellText("desktop.diagnostics.export_failed_body"),
    );
  }
}
