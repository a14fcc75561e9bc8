import { join } from "node:path";
import type { WindowHost } from "../platform/host.ts";
import type { CoreHost } from "./core/core-host.ts";
import { shellText } from "./texts.ts";

/** Asks where to save the archive for support, and lets the core write it. Never fails. */
export async function exportDiagnosticsArchive(
  { app, windows, dialogs, system }: WindowHost,
  core: Pick<CoreHost, "exportDiagnostics">,
): Promise<void> {
  const today = new Date().toISOString().slice(0, 10);
  try {
    const path = await dialogs.save(windows.focused(), {
      title: shellText("desktop.diagnostics.save_title"),
      defaultPath: join(app.paths.downloads, `Orvane-diagnostics-${today}.zip`),
      filters: [{ name: "Zip", extensions: ["zip"] }],
    });
    if (path === null) return;
    await core.exportDiagnostics(path);
    system.revealPath(path);
  } catch (error) {
    console.error("[Main] exporting diagnostics failed:", error);
    dialogs.errorBox(
      shellText("desktop.diagnostics.export_failed_title"),
      shellText("desktop.diagnostics.export_failed_body"),
    );
  }
}
