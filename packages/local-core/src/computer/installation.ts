// This installation among others, and whether agents may use its computer.

import { randomUUID } from "node:crypto";
import type { CoreBase } from "../core-base.ts";

export function installId(core: CoreBase): string {
  const known = core.state("install_id");
  if (known) return known;
  const made = randomUUID();
  core.setState("install_id", made);
  return made;
}

/** The person has turned access to the computer off. */
export function isPaused(core: CoreBase): boolean {
  return core.state("computer_paused") === "1";
}
