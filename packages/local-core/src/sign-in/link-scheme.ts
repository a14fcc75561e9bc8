import { execFile } from "node:child_process";

/**
 * Whether a link is the way back from the browser: this system knows which application our
 * links are for, and lets no program bring its own window forward.
 */
export async function leadsBackByLink(scheme: string): Promise<boolean> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // Under X11 ours can, and browsers would ask people about "xdg-open".
  if (process.platform === "linux" && DISPLAY && !WAYLAND_DISPLAY) return false;
  // Installed applications declare their links there, and development builds can't.
  if (process.platform === "darwin") return !scheme.endsWith("-dev");
  return process.platform === "win32"
    ? hasOutput("reg", "query", `HKCU\\Software\\Classes\\${scheme}`, "/ve")
    : hasOutput("xdg-mime", "query", "default", `x-scheme-handler/${scheme}`);
}

function hasOutput(command: string, ...args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    execFile(command, args, { timeout: 1000 }, (error, output) =>
      resolve(!error && output.trim() !== ""),
    );
  });
}
