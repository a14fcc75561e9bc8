// Where the Chromium of this machine is. The application and its tests drive
// an installed browser; ORVANE_CHROMIUM names one that is not in a usual place.

import { spawnSync } from "node:child_process";
import { accessSync, constants, statSync } from "node:fs";
import { basename, delimiter, join } from "node:path";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome"];

/** @returns {string[]} */
function usualPlaces() {
  if (process.platform === "darwin") {
    return [
      "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
      "/Applications/Chromium.app/Contents/MacOS/Chromium",
    ];
  }
  if (process.platform === "win32") {
    const roots = [
      process.env.PROGRAMFILES,
      process.env["PROGRAMFILES(X86)"],
      process.env.LOCALAPPDATA,
    ];
    return roots
      .filter((root) => root !== undefined)
      .map((root) => join(root, "Google/Chrome/Application/chrome.exe"));
  }
  return commands(names);
}

/** @param {string[]} names */
function commands(names) {
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean);
  return folders.flatMap((folder) => names.map((name) => join(folder, name)));
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** @returns {string | undefined} */
export function findChromium() {
  const named = process.env.ORVANE_CHROMIUM;
  if (named) return (basename(named) === named ? commands([named]) : [named]).find(isExecutable);
  return usualPlaces().find(isExecutable);
}

/** Installs Debian's package as root, elsewhere says what to install. */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  const named = process.env.ORVANE_CHROMIUM;
  if (named) {
    console.error(
      `ORVANE_CHROMIUM names ${named}, and there is no such program. Name another, or leave it out, and start again.`,
    );
    process.exit(1);
  }
  if (
    process.platform === "linux" &&
    process.getuid?.() === 0 &&
    isExecutable("/usr/bin/apt-get")
  ) {
    console.log("Installing Chromium …");
    // Documents ask for the fonts that Liberation's stand in for. Without others beside them,
    // Debian shows all that names no font in the typewriter's, as every window here.
    const fonts = ["fonts-dejavu-core", "fonts-liberation"];
    const report = installDebianPackages("chromium", ...fonts);
    const installed = findChromium();
    if (installed) return installed;
    console.error(report);
  }
  console.error(
    "Orvane Desktop shows its windows with Chromium or Google Chrome, and none was found.\n" +
      "Install one of them, or name its program in ORVANE_CHROMIUM, and start again.",
  );
  process.exit(1);
}

/**
 * Installs them with what they can't do without, and leaves the rest of the machine as it
 * is. Gives what the package manager said, which only matters when it failed.
 * @param {string[]} names
 */
function installDebianPackages(...names) {
  const steps = [
    ["update", "--quiet=2"],
    ["install", "--quiet=2", "--yes", "--no-install-recommends", "--no-upgrade", ...names],
  ];
  return steps
    .map((args) => {
      const { stdout, stderr, error } = spawnSync("apt-get", args, {
        encoding: "utf8",
        env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
        maxBuffer: Number.POSITIVE_INFINITY,
      });
      return `apt-get ${args.join(" ")}\n${stdout ?? ""}${stderr ?? ""}${error ?? ""}`;
    })
    .join("\n");
}
