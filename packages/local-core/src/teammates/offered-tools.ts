// Which tools of connected servers a teammate may ask for in a conversation: those of
// the person it talks with, and in a group those that members opened to it.

import type { Account, Connectors, RemoteTool } from "@orvane/connectors";
import { humanizeToolName } from "@orvane/protocol/tool-words";
import { accountById } from "../account/accounts.ts";
import type { CoreWith } from "../core-base.ts";
import type { ConversationRow } from "../store/rows.ts";
import { ownerKey, readOwnerKey } from "../workspace/owner-key.ts";
import { accountsAllowedIn } from "./grants.ts";
import type { ToolWish } from "./wish.ts";

export interface OfferedTool {
  /** Unlike that of any other tool offered here, and fit for models. */
  readonly name: string;
  readonly account: Account;
  /** Whose account it is, where others take part: two may have one at the same service. */
  readonly owner?: string | undefined;
  readonly tool: RemoteTool;
}

const LONGEST_NAME = 64;

export function offeredTools(
  { connectors, store }: CoreWith<{ connectors: Connectors }>,
  conversation: ConversationRow,
  personId: string,
): readonly OfferedTool[] {
  const own = connectors.accounts(ownerKey(conversation.workspace_id, personId));
  const opened = accountsAllowedIn(store, conversation).flatMap((id) => connectors.find(id) ?? []);
  const tools = toolsOf([...own, ...opened]);
  if (conversation.kind !== "group") return tools;
  return tools.map((one) => {
    const { personId: ownerId } = readOwnerKey(one.account.owner);
    return { ...one, owner: accountById(store, ownerId)?.name };
  });
}

/** Two accounts of one service have the same tools. People name theirs, so whose it is comes first. */
export const accountWords = ({ account, owner }: Omit<OfferedTool, "tool">): string =>
  [owner ? `${owner}'s ${account.title}` : account.title, account.name].filter(Boolean).join(", ");

/** All that the person of this computer connected, with whichever account they are signed in. */
export function accountsHere({
  connectors,
  store,
}: CoreWith<{ connectors: Connectors }>): readonly Account[] {
  const places = store.all<{ readonly workspace_id: string; readonly account_id: string }>(
    `SELECT workspace_id, account_id FROM members
     WHERE account_id IN (SELECT account_id FROM sign_ins) ORDER BY created_at`,
  );
  return places.flatMap((place) =>
    connectors.accounts(ownerKey(place.workspace_id, place.account_id)),
  );
}

export function toolsOf(all: readonly Account[]): readonly OfferedTool[] {
  const accounts = new Map(all.map((account) => [account.id, account]));
  const offered = new Map<string, OfferedTool>();
  for (const account of accounts.values()) {
    if (account.isExpired) continue;
    for (const tool of account.tools) {
      const name = freeName(`${prefixOf(account)}_${tool.name}`.replace(/[^\w-]/g, "_"), offered);
      offered.set(name, { name, account, tool });
    }
  }
  return [...offered.values()];
}

function freeName(wanted: string, taken: ReadonlyMap<string, unknown>): string {
  let name = wanted.slice(0, LONGEST_NAME);
  for (let count = 2; taken.has(name); count += 1) {
    const ending = `_${count}`;
    name = wanted.slice(0, LONGEST_NAME - ending.length) + ending;
  }
  return name;
}

/** What people call the server: "linear" for mcp.linear.app. */
function prefixOf({ address }: Account): string {
  const { hostname } = new URL(address);
  const parts = /[a-z]/i.test(hostname) && !hostname.includes(":") ? hostname.split(".") : [];
  return parts.slice(0, -1).findLast((part) => !/^(?:www|api|mcp|com?)$/.test(part)) ?? "local";
}

/** What is asked before a tool runs: this tool, as it is described now, with this input. */
export function wishFor(
  { account, tool, name }: Pick<OfferedTool, "account" | "tool"> & Partial<OfferedTool>,
  input: ToolWish["input"],
): ToolWish {
  return {
    kind: "connector",
    accountId: account.id,
    accountName: account.name,
    connector: account.connector,
    title: account.title,
    tool: tool.name,
    ...(name !== undefined && { offeredAs: name }),
    print: tool.print,
    input,
    ...(isReading({ account, tool }) && { isReading: true }),
    ...(tool.isRepeatable && { isRepeatable: true }),
  };
}

/** Whoever finds or creates something may create it. */
const READING =
  /^(?!.* (?:and|or) )(?:count|describe|fetch|find|get|list|read|search|show|view)\b/i;

/** Many servers don't say what their tools do, but for the name. */
const isReading = ({ account, tool }: Pick<OfferedTool, "account" | "tool">): boolean =>
  tool.isReading ?? READING.test(humanizeToolName(tool.name, account.connector));
