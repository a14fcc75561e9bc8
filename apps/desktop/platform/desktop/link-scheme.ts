// Makes the system start us for links of our scheme. Links reach a running
// application as the arguments of a later start. Linux has one entry for that, for the
// menu of programs, and for whatever shows to which program a window belongs.

import { execFile } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { type LinkHandler, shellLine } from "./link-handler.ts";
import { registerOnMac } from "./mac-links.ts";
import { readIfThere } from "./read-if-there.ts";
import { windowClass } from "./window-class.ts";

const run = promisify(execFile);

export async function registerLinkScheme(handler: LinkHandler): Promise<void> {
  if (process.platform === "win32") await registerInWindows(handler);
  else if (process.platform === "darwin") await registerOnMac(handler);
  else await registerInLinux(handler);
}

async function registerInLinux(handler: LinkHandler): Promise<void> {
  const data = process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
  const folder = join(data, "applications");
  const name = `${handler.applicationId}.desktop`;
  const entry = desktopEntry(withoutQuotes(handler));
  const before = keepFile(join(folder, name), entry);
  if (process.env.WAYLAND_DISPLAY)
    await showInTitleBars(handler, data).catch((error) =>
      console.warn("[Desktop] KDE won't show the picture in title bars yet:", error.message),
    );
  // A portal offers no program that this list lacks.
  if (!readIfThere(join(folder, "mimeinfo.cache"))?.includes(name))
    await run("update-desktop-database", [folder]).catch((error) =>
      console.warn("[Desktop] some browsers won't offer the application:", error.message),
    );
  // Whoever has chosen another handler since keeps it.
  if (before && startOf(before) === startOf(entry)) return;
  await run("xdg-mime", ["default", name, `x-scheme-handler/${handler.scheme}`]);
}

/**
 * KWin looks for the picture in an entry named like the window, which no menu has to list.
 * The picture has to be among the desktop's own: of any other, KWin sends a copy to the panel, which
 * then asks once more whose window it is, and takes it for the browser's.
 */
async function showInTitleBars(
  { applicationId, applicationName, icon }: LinkHandler,
  data: string,
): Promise<void> {
  const entry = `[Desktop Entry]\nType=Application\nName=${applicationName}\nIcon=${applicationId}\nNoDisplay=true\n`;
  keepFile(join(data, "applications", `${windowClass()}.desktop`), entry);
  const picture = readFileSync(icon, "utf8");
  const pictures = join(data, "icons", "hicolor", "scalable", "apps");
  if (keepFile(join(pictures, `${applicationId}.svg`), picture) === picture) return;
  // Those who run already know the folders that were there when they started.
  const change = ["--type=signal", "/KIconLoader", "org.kde.KIconLoader.iconChanged", "int32:0"];
  await run("dbus-send", change);
}

/** Returns what was there before. */
function keepFile(path: string, text: string): string | undefined {
  const before = readIfThere(path);
  if (before !== text) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
  return before;
}

const startOf = (entry: string) => /^Exec=.*$/m.exec(entry)?.[0];

export function desktopEntry(handler: Omit<LinkHandler, "applicationId" | "folder">): string {
  const { scheme, applicationName, command, env, icon } = handler;
  const variables = Object.entries(env).map(([name, value]) => `${name}=${value}`);
  const words = variables.length > 0 ? ["env", ...variables, ...command] : command;
  return `[Desktop Entry]
Type=Application
Name=${applicationName}
Exec=${words.map(quoted).join(" ")} %u
Icon=${icon.replaceAll("\\", "\\\\")}
Categories=Office;Network;
StartupWMClass=${windowClass()}
SingleMainWindow=true
MimeType=x-scheme-handler/${scheme};
`;
}

/** Where no desktop runs, links are opened by a script that knows no quotes. Ours has them inside. */
function withoutQuotes(handler: LinkHandler): LinkHandler {
  const words = [...Object.values(handler.env), ...handler.command];
  if (words.every((word) => quoted(word) === word)) return handler;
  const script = join(handler.folder, "open-link.sh");
  keepFile(script, `exec env ${shellLine(handler)} "$@"\n`);
  return { ...handler, env: {}, command: ["sh", script] };
}

/** The line is read twice: as a text of the file, then as a command. */
function quoted(word: string): string {
  if (/^[\w@+=:,./-]+$/.test(word)) return word;
  const argument = word.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%");
  return `"${argument.replaceAll("\\", "\\\\")}"`;
}

async function registerInWindows({ scheme, applicationName, command }: LinkHandler): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const line = [...command, "%1"].map((word) => `"${word}"`).join(" ");
  await run("reg", ["add", key, "/ve", "/d", `URL:${applicationName}`, "/f"]);
  await run("reg", ["add", key, "/v", "URL Protocol", "/d", "", "/f"]);
  await run("reg", ["add", `${key}\\shell\\open\\command`, "/ve", "/d", line, "/f"]);
}
