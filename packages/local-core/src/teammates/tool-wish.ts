import type { ToolWish } from "./answers/reply.ts";
import type { OfferedTool } from "./offered-tools.ts";

/** What is asked before a tool runs: this tool, as it is described now, with this input. */
export function wishFor(
  { account, tool }: Pick<OfferedTool, "account" | "tool">,
  input: ToolWish["input"],
): ToolWish {
  return {
    kind: "connector",
    accountId: account.id,
    accountName: account.name,
    connector: account.connector,
    title: account.title,
    tool: tool.name,
    print: tool.print,
    input,
  };
}
