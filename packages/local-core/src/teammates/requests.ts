// What becomes of a teammate's request once the person has been to the browser.

import type { Account, Connectors } from "@orvane/connectors";
import type { ModelServers } from "@orvane/model-servers";
import type { ConnectorRequest } from "@orvane/protocol/records/approvals";
import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import { readOwnerKey } from "../workspace/owner-key.ts";
import type { Answering } from "./answering.ts";
import type { Reply, RequestWish } from "./answers/reply.ts";
import { connectedReply } from "./answers/tools.ts";
import { type ApprovalRow, askingOf, type Kept, noteStatus } from "./approvals.ts";
import { openAccountTo, placeOfAccount } from "./grants.ts";
import { speakOn, thinkOn } from "./late-answers.ts";
import { thinks } from "./minds/who-thinks.ts";
import { offeredTools } from "./offered-tools.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";
import { personLocale } from "./spoken/person-locale.ts";
import { say } from "./spoken/spoken.ts";
import { wishFor } from "./tool-wish.ts";

export interface RequestNeeds {
  readonly connectors: Connectors;
  readonly teammates: Answering;
  readonly models: ModelServers;
}

/** The request ends with the account, or with the reason for which there is none. */
export function endRequest(
  core: CoreWith<RequestNeeds>,
  id: string,
  outcome: Account | string,
  changes: Changes,
): void {
  const row = core.store.get<ApprovalRow>(
    "SELECT * FROM approvals WHERE id = ? AND status = 'pending'",
    id,
  );
  if (!row) return;
  const kept = JSON.parse(row.record) as Kept<RequestWish>;
  if (typeof outcome === "string") {
    const shown = { ...(kept.shown as ConnectorRequest), error_code: outcome };
    noteStatus(core.store, row, { ...kept, shown }, "error", changes);
    return;
  }
  openAccountTo(core.store, askingOf(core.store, row), outcome.id);
  grant(core, row, outcome, changes);
}

/** The account was connected in the settings, or at the request of another conversation. */
export function endOtherRequests(
  core: CoreWith<RequestNeeds>,
  account: Account,
  changes: Changes,
): void {
  const { workspaceId, personId } = readOwnerKey(account.owner);
  const rows = core.store.all<ApprovalRow>(
    `SELECT a.* FROM approvals a JOIN conversations c ON c.id = a.conversation_id
     WHERE a.kind = 'request' AND a.status IN ('requested', 'pending') AND a.created_at > ?
       AND a.account_id = ? AND c.workspace_id = ?`,
    Date.now() - QUESTION_LIFETIME_MS,
    personId,
    workspaceId,
  );
  for (const row of rows) {
    if (!isMetBy((JSON.parse(row.record) as Kept<RequestWish>).wish, account)) continue;
    // Where it may not be used, its owner has yet to say so.
    const place = placeOfAccount(core.store, askingOf(core.store, row), account.id);
    if (place?.allowed !== false) grant(core, row, account, changes);
  }
}

/** Some ask for one account, others for a certain server, and the rest for any. */
function isMetBy({ accountId, address, connector }: RequestWish, account: Account): boolean {
  if (accountId !== undefined) return accountId === account.id;
  return address === undefined ? connector === "" : new URL(address).href === account.address;
}

function grant(
  core: CoreWith<RequestNeeds>,
  row: ApprovalRow,
  account: Account,
  changes: Changes,
): void {
  const kept = JSON.parse(row.record) as Kept<RequestWish>;
  const asking = askingOf(core.store, row);
  noteStatus(core.store, row, kept, kept.wish.ask === "access" ? "granted" : "connected", changes);
  const isMeant = !kept.wish.next && asking.conversation.kind !== "group";
  if (isMeant && thinks(core, asking.agent)) {
    const text = `(The person has connected ${account.title}, as you proposed: you have its tools. Go on with what they asked for.)`;
    thinkOn(core, row, kept, { text }, changes);
  } else speakOn(core, row, kept, goOn(core, kept.wish, account, asking), changes);
}

function goOn(
  core: CoreWith<RequestNeeds>,
  { next }: RequestWish,
  account: Account,
  { conversation, ownerId }: ReturnType<typeof askingOf>,
): Reply {
  const tool = next && account.tools.find(({ name }) => name === next.tool);
  if (next && tool)
    return {
      text: say(personLocale(core, ownerId), "done.again", { title: account.title }),
      wish: wishFor({ account, tool }, next.input),
    };
  const tools = offeredTools(core, conversation, ownerId);
  return connectedReply(
    tools.filter((one) => one.account.id === account.id),
    account.title,
    personLocale(core, ownerId),
  );
}
