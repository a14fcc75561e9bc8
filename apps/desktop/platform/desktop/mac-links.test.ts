/*
 * Runs the shell command that linkScript puts into its AppleScript, to show that quotes,
 * backslashes, dollar signs and blanks in a path survive both layers of quoting.
 */
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { linkScript } from "./mac-links.ts";

test.skipIf(process.platform === "win32")(
  "a Mac's script starts the application with the link, whatever its folder is called",
  () => {
    const folder = `/Users/o'hara/"new" \\ $HOME/\u00fc`;
    // printf repeats its format for each argument, so the link gets its own line.
    const command = ["printf", "%s\\n", folder];
    const script = linkScript({ command, env: { ORVANE_CHROMIUM: folder } });
    // The text of the script's own language is written as here.
    const [, text = '""'] = /do shell script (".*") & quoted form of address/.exec(script) ?? [];
    const started = execFileSync("sh", ["-c", `${JSON.parse(text)}'the link'`], {
      encoding: "utf8",
    });
    expect(started.trim().split("\n")).toEqual([folder, "the link"]);
  },
);
