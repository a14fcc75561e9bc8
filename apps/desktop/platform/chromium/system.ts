/*
 * Asks the operating system about network, display and language, and hands files to its trash.
 * Nothing is cached: each call reads the environment or the interfaces anew. Languages and formats
 * both go through `tagsOf`, which turns POSIX locale names into language tags.
 */
import { execFile } from "node:child_process";
import { once } from "node:events";
import { connect } from "node:net";
import { networkInterfaces } from "node:os";
import { resolve } from "node:path";
import { promisify } from "node:util";
import { connectDisplay } from "../desktop/x11-display.ts";

const run = promisify(execFile);

/** The ones left out come and go with containers, too. */
export function networkAddresses(): string[] {
  return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ internal, address }) => !internal && !/^(fe80|169\.254)/i.test(address))
      .map(({ address }) => `${name}=${address}`),
  );
}

/** Only Linux runs people's programs where none is. */
export function hasDisplay(): boolean {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return process.platform !== "linux" || Boolean(DISPLAY || WAYLAND_DISPLAY);
}

/** Whoever logs out takes the display along. Its programs are told by nothing else. */
export async function isDisplayGone(): Promise<boolean> {
  // Without a display there are no answers to wait for, and `Promise.any` of an empty list
  // rejects, which would read as gone.
  if (process.platform !== "linux" || !hasDisplay()) return false;
  const { DISPLAY, WAYLAND_DISPLAY, XDG_RUNTIME_DIR = "" } = process.env;
  const answers: Promise<void>[] = [];
  if (DISPLAY) answers.push(connectDisplay().then((client) => client.terminate()));
  if (WAYLAND_DISPLAY) {
    // An absolute WAYLAND_DISPLAY wins over the folder; a plain name is looked up inside it.
    const desktop = connect(resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY));
    // `once` rejects when the socket reports an error first, so a failed connection counts as no
    // answer.
    answers.push(once(desktop, "connect").then(() => void desktop.destroy()));
  }
  // One display that answers is enough; only when all have failed is it gone.
  return Promise.any(answers).then(
    () => false,
    () => true,
  );
}

/** Preferred first, read afresh: people change it while we run. */
export function systemLanguages(): string[] {
  const { LANGUAGE = "", LC_ALL, LC_MESSAGES, LANG } = process.env;
  // LANGUAGE "de:en_GB" with LANG "en_GB.UTF-8" gives "de", "en-GB", "en-GB", and the set below
  // drops the repeat.
  const named = tagsOf([...LANGUAGE.split(":"), LC_ALL || LC_MESSAGES || LANG || ""]);
  return named.length > 0 ? [...new Set(named)] : [Intl.DateTimeFormat().resolvedOptions().locale];
}

export function regionalFormat(): string | undefined {
  if (process.platform !== "linux") return Intl.DateTimeFormat().resolvedOptions().locale;
  const { LC_ALL, LC_TIME, LC_NUMERIC, LANG } = process.env;
  // The first variable that is not empty decides alone: LC_ALL "C" gives undefined, whatever LANG
  // says.
  return tagsOf([LC_ALL || LC_TIME || LC_NUMERIC || LANG || ""])[0];
}

/** The languages that the system's own names, such as "pt_BR.UTF-8", stand for. */
function tagsOf(names: readonly string[]): string[] {
  return names
    .map((name) => (name.split(/[.@]/, 1)[0] ?? "").replace("_", "-"))
    .filter((name) => /^[a-z]{2,3}(-[a-z\d]{2,8})?$/i.test(name));
}

export async function moveToTrash(path: string): Promise<void> {
  switch (process.platform) {
    case "darwin": {
      // The path comes in as an argument, so quotes in it cannot break the script.
      const script =
        'on run {path}\ntell application "Finder" to delete (POSIX file path as alias)\nend run';
      await run("osascript", ["-e", script, path]);
      break;
    }
    case "win32": {
      const script =
        "Add-Type -AssemblyName Microsoft.VisualBasic; [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($env:ORVANE_TRASH, 'OnlyErrorDialogs', 'SendToRecycleBin')";
      // Handed over in the environment, so the path needs no quoting within the command.
      const env = { ...process.env, ORVANE_TRASH: path };
      await run("powershell", ["-NoProfile", "-Command", script], { env });
      break;
    }
    default:
      // The two dashes keep a path that begins with a dash from being read as an option.
      await run("gio", ["trash", "--", path]);
  }
}
