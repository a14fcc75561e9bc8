import { execFile, spawn } from "node:child_process";
import { networkInterfaces } from "node:os";
import { dirname } from "node:path";
import { promisify } from "node:util";
import type { NetworkAddress } from "../host.ts";

const run = promisify(execFile);

export function networkAddresses(): NetworkAddress[] {
  return Object.entries(networkInterfaces()).flatMap(([name, addresses]) =>
    (addresses ?? []).map(({ address, internal }) => ({ name, address, internal })),
  );
}

/** Preferred first, read afresh: people change it while we run. */
export function systemLanguages(): string[] {
  const { LANGUAGE = "", LC_ALL, LC_MESSAGES, LANG } = process.env;
  const named = [...LANGUAGE.split(":"), LC_ALL || LC_MESSAGES || LANG || ""]
    .map((name) => (name.split(/[.@]/, 1)[0] ?? "").replace("_", "-"))
    .filter((name) => /^[a-z]{2,3}(-|$)/i.test(name));
  return named.length > 0 ? [...new Set(named)] : [Intl.DateTimeFormat().resolvedOptions().locale];
}

/** A machine with an address that others can reach counts as online. */
export function isOnline(): boolean {
  return networkAddresses().some(
    ({ internal, address }) => !internal && !/^(fe80|169\.254)/i.test(address),
  );
}

/** An address or a file, as a double click opens it. */
export async function openWithSystem(target: string): Promise<void> {
  switch (process.platform) {
    case "darwin":
      await run("open", ["--", target]);
      break;
    case "win32":
      await run("rundll32", ["url.dll,FileProtocolHandler", target]);
      break;
    default:
      await run(process.env.BROWSER && /^https?:/.test(target) ? process.env.BROWSER : "xdg-open", [
        target,
      ]);
  }
}

/** On a machine without a browser of its own, ours serves, as the person's and not as our window. */
export function openInBrowser(executable: string, url: string): void {
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  const args = [...asRoot, "--no-first-run", url];
  const browser = spawn(executable, args, { stdio: "ignore", detached: true });
  browser.on("error", (error) => console.warn("[Windows] no browser could be opened:", error));
  browser.unref();
}

export async function revealInFolder(path: string): Promise<void> {
  switch (process.platform) {
    case "darwin":
      await run("open", ["-R", "--", path]);
      break;
    case "win32":
      // The file manager reports success as a failure.
      await run("explorer", [`/select,${path}`]).catch(() => undefined);
      break;
    default:
      await openWithSystem(dirname(path));
  }
}

export async function moveToTrash(path: string): Promise<void> {
  switch (process.platform) {
    case "darwin": {
      const script =
        'on run {path}\ntell application "Finder" to delete (POSIX file path as alias)\nend run';
      await run("osascript", ["-e", script, path]);
      break;
    }
    case "win32": {
      const script =
        "Add-Type -AssemblyName Microsoft.VisualBasic; [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($env:ORVANE_TRASH, 'OnlyErrorDialogs', 'SendToRecycleBin')";
      const env = { ...process.env, ORVANE_TRASH: path };
      await run("powershell", ["-NoProfile", "-Command", script], { env });
      break;
    }
    default:
      await run("gio", ["trash", "--", path]);
  }
}
