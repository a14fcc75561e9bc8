// On a Mac a small program of its own tells people that an update is being installed,
// while the application itself is gone.

import { execFileSync, spawn } from "node:child_process";
import { existsSync, mkdirSync, rmSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import type { App } from "../../platform/host.ts";
import { shellText } from "../texts.ts";
import { bundleAround } from "./old-installations.ts";

/**
 * What the overlay program is told on its command line. A null version leaves the number out of
 * the title.
 */
export interface OverlayTarget {
  readonly bundleId: string;
  readonly oldPid: number;
  readonly appPath: string;
  readonly version: string | null;
}

const PROGRAM = "Orvane Updater.app";

/**
 * Returns the first candidate that exists, or undefined. A packaged application has one candidate,
 * in `Contents/Helpers`. A development build tries the folder of its own architecture first, then
 * arm64 and x64, so a repeated name does no harm.
 */
export function locateUpdateOverlay(
  { packaged, arch, paths }: Pick<App, "packaged" | "arch" | "paths">,
  exists = existsSync,
): string | undefined {
  const developed = resolve(paths.resources, "..", "..", "..", "target", "updater-app");
  const folders = packaged
    ? [join(dirname(paths.resources), "Helpers")]
    : [arch, "arm64", "x64"].map((name) => join(developed, name));
  return folders.map((folder) => join(folder, PROGRAM)).find((path) => exists(path));
}

export function updateOverlayArguments({
  bundleId,
  oldPid,
  appPath,
  version,
}: OverlayTarget): string[] {
  // Without a version the text would end in a blank, which `trim` takes away.
  const title = shellText("desktop.update.overlay_title", { version: version ?? "" }).trim();
  return [
    ...["--bundle-id", bundleId],
    ...["--old-pid", String(oldPid)],
    ...["--app-path", appPath],
    ...["--title", title],
    ...["--body", shellText("desktop.update.overlay_body")],
    ...["--stalled-body", shellText("desktop.update.overlay_stalled_body")],
    ...["--reopen-label", shellText("desktop.tray.open")],
    ...["--close-label", shellText("desktop.update.overlay_close")],
  ];
}

/** Answers what ends the overlay, or nothing when none is shown. */
export function launchUpdateOverlay(
  app: Pick<App, "os" | "packaged" | "arch" | "paths">,
  bundleId: string,
  version: string | null,
): (() => void) | undefined {
  const program = app.os === "macos" ? locateUpdateOverlay(app) : undefined;
  if (!program) return undefined;
  try {
    // Out of the application, which is about to be replaced.
    const folder = join(app.paths.temp, `${bundleId}.updater-overlay`);
    const copy = join(folder, PROGRAM);
    // `ditto` merges into a folder that is already there, so remains of an earlier copy have to go
    // first.
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true });
    // Waits for the copy to finish. A failure throws, and the `catch` below turns it into a launch
    // without overlay.
    execFileSync("ditto", [program, copy], { stdio: "ignore" });
    removeQuarantine(copy);
    const executable = join(copy, "Contents", "MacOS", "Orvane Updater");
    if (!existsSync(executable)) return undefined;
    // A development build runs in no bundle of its own, so the path under `/Applications` takes
    // its place, as it does when no bundle is found.
    const bundle = app.packaged ? bundleAround(app.paths.executable) : undefined;
    const appPath = bundle ?? "/Applications/Orvane.app";
    const args = updateOverlayArguments({ bundleId, oldPid: process.pid, appPath, version });
    // Detached and without shared streams, so that the overlay outlives the application that
    // starts it.
    const overlay = spawn(executable, args, { detached: true, stdio: "ignore" });
    // A program that can't be started is reported by this event, not by a throw, and an "error"
    // event without a listener would itself be thrown.
    overlay.on("error", (error) =>
      console.warn("[updater] macOS update overlay process failed:", error),
    );
    // The application can end without waiting for the overlay.
    overlay.unref();
    return () => void overlay.kill();
  } catch (error) {
    console.warn("[updater] failed to launch macOS update overlay:", error);
    return undefined;
  }
}

/**
 * Goes through the whole copied bundle. A failure of `xattr` is swallowed, so the launch goes on
 * either way.
 */
function removeQuarantine(path: string): void {
  try {
    execFileSync("xattr", ["-dr", "com.apple.quarantine", path], { stdio: "ignore" });
  } catch {
    // Nothing was quarantined.
  }
}
