// Agent programs that were found on a computer, and what agents made of them are called.

import { readName } from "@orvane/protocol/names";
import type { LocalAgentProgram } from "@orvane/protocol/records/computers";
import { LOCAL_DEFAULT_MODEL } from "../../data/models.ts";

export function readyAgentsFirst<Program extends { readonly ready: boolean }>(
  programs: readonly Program[],
): readonly Program[] {
  return programs.toSorted((one, other) => Number(other.ready) - Number(one.ready));
}

export function displayVersion(text: string | null | undefined): string | undefined {
  const trimmed = text?.trim();
  if (!trimmed) return undefined;
  const number = /\d+(?:\.\d+)+(?:-[a-z\d.]+)?/i.exec(trimmed)?.[0];
  return number ? `v${number}` : trimmed;
}

/** `taken` holds names as they are read. */
export function uniqueName(name: string, taken: ReadonlySet<string>): string {
  let candidate = name;
  for (let count = 2; taken.has(readName(candidate)); count += 1) candidate = `${name} ${count}`;
  return candidate;
}

export function defaultModelIdOf(program: LocalAgentProgram): string {
  return program.default_model_id ?? program.models[0]?.id ?? LOCAL_DEFAULT_MODEL;
}
