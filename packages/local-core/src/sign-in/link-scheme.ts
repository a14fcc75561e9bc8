import { execFile } from "node:child_process";

/** Whether this system knows which application our links are for. */
export async function isLinkSchemeKnown(scheme: string): Promise<boolean> {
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
