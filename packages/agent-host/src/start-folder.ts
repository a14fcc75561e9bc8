// Where adapters start. Whatever runs a package obeys what lies around it: the package manager's
// settings, and packages that call themselves like the one that is wanted. An agent's folder may
// hold such files, since any archive brings them along, and a folder for temporary files those of
// other users. So this one is ours, and its own list of packages ends every search above it.

import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { codexLauncher, codexLauncherIn } from "./codex-launcher.ts";
import { projectGuide, projectGuideIn } from "./project-guide.ts";

/** Made anew each time: what stands there is as it should be, whoever was there before. */
export function startFolder(folder: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, "package.json"), '{ "private": true }\n');
  writeFileSync(codexLauncherIn(folder), codexLauncher, { mode: 0o700 });
  writeFileSync(projectGuideIn(folder), projectGuide);
  return folder;
}
