// What a program wants to do, as the card shows it that asks for a yes. All of it stands
// there: what is approved is what happens. What the program calls it never stands in its
// place: an agent that was misled would call it something harmless.

import type { Step } from "@orvane/agent-host";
import type { ComputerWish } from "./mind.ts";

export function wishOf(step: Step, folder: string): ComputerWish {
  const { kind, title, paths, changes, command, cwd, input: given } = step;
  const wish = (tool: string, input: ComputerWish["input"]): ComputerWish => ({
    kind: "computer",
    tool,
    summary: "",
    input,
  });
  if (kind === "command" && command !== null) return wish("exec", { command, cwd: cwd ?? folder });
  const [change, ...others] = changes;
  if (change && others.length === 0) {
    const { path, before, after } = change;
    return before === null
      ? wish("write", { path, content: after })
      : wish("edit", { path, old_text: before, new_text: after });
  }
  if (change) {
    const texts = (side: "before" | "after") =>
      changes.map((one) => `${one.path}\n${one[side] ?? ""}`).join("\n\n");
    const what = { old_text: texts("before"), new_text: texts("after") };
    return wish("edit", { path: folder, paths: changes.map((one) => one.path), ...what });
  }
  const path = paths.join("\n");
  if (kind === "read" && path !== "") return wish("read", { path });
  if (kind === "search") return wish("search_files", { path: path || folder, query: title });
  return wish("exec", { command: title, cwd: folder, ...(given && { stdin: given }) });
}
