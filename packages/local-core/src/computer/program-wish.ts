// What a program wants to do, as the card shows it that asks for a yes. All of it stands
// there: what is approved is what happens.

import { dirname, relative } from "node:path";
import type { Deed } from "@orvane/agent-host";
import type { ComputerWish } from "../teammates/wish.ts";
import { changeInput, type TrueChange } from "./file-wish.ts";

/**
 * The intersection keeps kind as "change", so a switch on it still narrows to the replaced
 * changes.
 */
export type TrueDeed =
  | Exclude<Deed, { kind: "change" }>
  | (Omit<Extract<Deed, { kind: "change" }>, "changes"> & {
      readonly changes: readonly TrueChange[];
    });

export function wishOf(deed: TrueDeed, folder: string): ComputerWish {
  const { paths, rest, label } = deed;
  // Label and rest are spread after the input, and an empty one adds no key at all.
  const wish = (tool: string, input: ComputerWish["input"]): ComputerWish => ({
    kind: "computer",
    tool,
    summary: "",
    input: {
      ...input,
      ...(label && { label }),
      ...(Object.keys(rest).length > 0 && { more: rest }),
    },
  });
  // One path per line; without paths this is an empty string.
  const path = paths.join("\n");
  const beside = { ...(paths.length > 0 && { paths }) };
  switch (deed.kind) {
    case "command": {
      const { command, cwd, env } = deed;
      return wish("exec", { command, cwd: cwd ?? folder, ...(env && { env }), ...beside });
    }
    case "change":
      return wish(...changeWish(deed.changes, paths, folder));
    case "read":
      return wish("read", { path });
    case "search":
      // An empty path must fall back to the folder too, which ?? wouldn't do.
      return wish("search_files", { path: path || folder, pattern: deed.pattern });
    case "files":
      return wish("use_files", { path, folder: commonFolder(paths) });
    case "other":
      return wish("other", beside);
  }
}

function changeWish(
  changes: readonly TrueChange[],
  paths: readonly string[],
  folder: string,
): readonly [string, ComputerWish["input"]] {
  const [change, ...others] = changes;
  // With no change at all, the code goes on to the form for several files.
  if (change && others.length === 0) {
    const input = changeInput(change);
    // The shape that changeInput returns decides the tool.
    const tool = "content" in input ? "write" : "edit";
    return [tool, { ...input, ...(paths.length > 0 && { paths }) }];
  }
  // Each file is its path, a line break and its text, with null as no text. For a new a.txt and
  // b.txt, the old side reads "a.txt\n\n\nb.txt\n".
  const texts = (side: "before" | "after") =>
    changes.map((one) => `${one.path}\n${one[side] ?? ""}`).join("\n\n");
  const all = [...changes.map((one) => one.path), ...paths];
  const overwrite = changes.filter((one) => one.overwrites).map((one) => one.path);
  const input = { path: folder, paths: all, old_text: texts("before"), new_text: texts("after") };
  return ["edit", { ...input, ...(overwrite.length > 0 && { overwrite }) }];
}

/** One of them may be the folder itself. */
function commonFolder([first = "", ...others]: readonly string[]): string {
  // Several paths start from the first itself, as it may hold the others. For "/etc/hosts" and
  // "/etc", the climb goes up once and stops at "/etc".
  let folder = others.length === 0 ? dirname(first) : first;
  // Only a whole ".." step leads out; a name such as "..old" still lies within.
  const holds = (path: string) => !/^\.\.(?:[\\/]|$)/.test(relative(folder, path));
  // At the root dirname returns its own argument, which ends the climb.
  while (!others.every(holds) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
}
