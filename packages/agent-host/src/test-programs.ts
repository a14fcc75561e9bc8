// Programs for tests: one that speaks the protocol under a known name, and the adapter
// that the documentation shows.

import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Surroundings } from "./surroundings.ts";

const double = join(import.meta.dirname, "fixtures", "double-program.mjs");
const guide = join(import.meta.dirname, "../../../docs/agent-adapters.md");

/** Surroundings in which these commands, and no others, are installed. */
export function installDoubles(folder: string, ...commands: readonly string[]): Surroundings {
  mkdirSync(folder, { recursive: true });
  for (const command of commands) {
    const path = join(folder, command);
    // Its version is asked for whenever a core starts, and needs no Node.
    writeFileSync(
      path,
      `#!/bin/sh
      [ "$1" = --version ] && echo "double 1.2.3" && exit
      exec "${process.execPath}" "${double}" "$@"
      `,
    );
    chmodSync(path, 0o755);
  }
  return { PATH: folder, HOME: folder, DOUBLE_MEMORY: join(folder, "memory") };
}

export function installDocumentedAdapter(folder: string): string {
  const [, source = ""] = /```js\n([\s\S]+?)```/.exec(readFileSync(guide, "utf8")) ?? [];
  const path = join(folder, "notary.mjs");
  const started = source.replace("#!/usr/bin/env node", `#!${process.execPath}`);
  writeFileSync(path, started);
  chmodSync(path, 0o755);
  return path;
}
