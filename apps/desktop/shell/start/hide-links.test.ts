/*
 * Starts a second Node process with a link as its last argument, lets it hide its links, and
 * counts how often the link still turns up in what it prints.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { expect, test } from "vitest";

test.runIf(process.platform === "linux")(
  "others at the computer don't read the link that the application was started with",
  async () => {
    const script = `
      import { readFileSync } from "node:fs";
      import { hideLinks } from ${JSON.stringify(import.meta.resolve("./hide-links.ts"))};
      hideLinks();
      console.log(readFileSync("/proc/self/cmdline", "utf8"), process.argv.at(-1));`;
    const [link, loader] = ["orvane-desktop://app/join/seven-oaks", "scripts/typescript.mjs"];
    // After "-e" and its script, the child's argv is the Node path, "main.js" and the link: three
    // entries, so the title is cut to the first two.
    const words = ["--import", `./${loader}`, "--input-type=module", "-e", script, "main.js", link];
    const { stdout } = await promisify(execFile)(process.execPath, words);
    // The application itself still knows it.
    expect(stdout.split("seven-oaks")).toHaveLength(2);
  },
);
