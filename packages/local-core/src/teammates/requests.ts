// What becomes of a teammate's request once the person has been to the browser.

import type { Account, Connectors } from "@orvane/connectors";
import type { ConnectorRequest } from "@orvane/protocol/records/approvals";
import type { Changes } from "../changes.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import { readOwnerKey } from "../workspace/owner-key.ts";
import type { Reply } from "./answers/reply.ts";
import { connectedReply } from "./answers/tools.ts";
import { type ApprovalRow, askingOf, type Kept, noteStatus } from "./approvals.ts";
import { openAccountTo, placeOfAccount } from "./grants.ts";
import { type GoOnNeeds, goOn } from "./late-answers.ts";
import { thinks } from "./minds/who-thinks.ts";
import { offeredTools, wishFor } from "./offered-tools.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { RequestWish } from "./wish.ts";

export interface RequestNeeds extends GoOnNeeds {
  readonly connectors: Connectors;
}

/**
 * Touches a request only while it is pending. One that has ended, or where nobody has begun to
 * connect, stays as it is, so a late or repeated failure changes nothing. The reason is added to
 * what is shown and the rest of the record is kept.
 */
export function failRequest(core: CoreBase, id: string, reason: string, changes: Changes): void {
  const row = core.store.get<ApprovalRow>(
    "SELECT * FROM approvals WHERE id = ? AND status = 'pending'",
    id,
  );
  if (!row) return;
  const kept = JSON.parse(row.record) as Kept<RequestWish>;
  const shown = { ...(kept.shown as ConnectorRequest), error_code: reason };
  noteStatus(core.store, row, { ...kept, shown }, "error", changes);
}

/**
 * The account was connected, at the request with this id or in the settings. Others that wait for
 * it end as well: a conversation hears of it once.
 */
export function endRequests(
  core: CoreWith<RequestNeeds>,
  account: Account,
  requestId: string | undefined,
  changes: Changes,
): void {
  const { store } = core;
  const { workspaceId, personId } = readOwnerKey(account.owner);
  // The request that the person came from is found however old it is; others have to be younger
  // than a question's lifetime. It also sorts first, since IS gives 1 for it and 0 for the rest.
  // From the settings the id is null: then age alone decides, and the oldest comes first.
  const rows = store.all<ApprovalRow>(
    `SELECT a.* FROM approvals a JOIN conversations c ON c.id = a.conversation_id
     WHERE a.kind = 'request' AND a.status IN ('requested', 'pending')
       AND (a.created_at > @since OR a.id = @requestId)
       AND a.account_id = @personId AND c.workspace_id = @workspaceId
     ORDER BY a.id IS @requestId DESC, a.created_at`,
    {
      since: Date.now() - QUESTION_LIFETIME_MS,
      requestId: requestId ?? null,
      personId,
      workspaceId,
    },
  );
  // Streams that have heard of the account. As the person's own request comes first, it is the one
  // that speaks in its stream.
  const told = new Set<string>();
  for (const row of rows) {
    const asking = askingOf(store, row);
    const kept = JSON.parse(row.record) as Kept<RequestWish>;
    // Connecting at this very request counts as consent, so it skips both checks below. Another
    // one that fails them keeps its status and goes on waiting.
    if (row.id === requestId) openAccountTo(store, asking, account.id);
    // Where it may not be used, its owner has yet to say so.
    else if (
      !isMetBy(kept.wish, account) ||
      placeOfAccount(store, asking, account.id)?.allowed === false
    )
      continue;
    noteStatus(store, row, kept, kept.wish.ask === "access" ? "granted" : "connected", changes);
    const stream = kept.streamId ?? row.conversation_id;
    // A request with a next step is always told, because a call of its own waits to be taken up.
    // Of three plain ones in a stream, three get their status and one speaks.
    if (kept.wish.next || !told.has(stream)) tell(core, row, kept, account, changes);
    told.add(stream);
  }
}

/** Some ask for one account, others for a certain server, and the rest for any. */
function isMetBy({ accountId, address, connector }: RequestWish, account: Account): boolean {
  // An account id settles it, whatever else the wish names.
  if (accountId !== undefined) return accountId === account.id;
  // Without an address only an empty connector is met by any account; a named one is not. An
  // address is compared in its normal form, with the host in lower case and a slash after a bare
  // host, and it must be a full URL or the constructor throws.
  return address === undefined ? connector === "" : new URL(address).href === account.address;
}

function tell(
  core: CoreWith<RequestNeeds>,
  row: ApprovalRow,
  kept: Kept<RequestWish>,
  account: Account,
  changes: Changes,
): void {
  const asking = askingOf(core.store, row);
  // A model gets the word to go on only outside groups and when no certain call is waiting.
  // Otherwise, and for agents that don't think, a ready reply is given.
  const isMeant = !kept.wish.next && asking.conversation.kind !== "group";
  if (isMeant && thinks(core, asking.agent)) {
    const text = `(The person has connected ${account.title}, as you proposed: you have its tools. Go on with what they asked for.)`;
    goOn(core, row, kept, { text }, changes);
  } else goOn(core, row, kept, { reply: replyFor(core, kept.wish, account, asking) }, changes);
}

function replyFor(
  core: CoreWith<RequestNeeds>,
  { next }: RequestWish,
  account: Account,
  { conversation, ownerId }: ReturnType<typeof askingOf>,
): Reply {
  // Undefined without a next step, and also when the account turns out not to have that tool. Both
  // then end in the list of tools below.
  const tool = next && account.tools.find(({ name }) => name === next.tool);
  if (next && tool)
    return {
      text: say(personLocale(core, ownerId), "done.again", { title: account.title }),
      wish: wishFor({ account, tool }, next.input),
    };
  // Worked out for the whole conversation and then cut down to the new account, so the reply
  // doesn't list tools that are not offered here.
  const tools = offeredTools(core, conversation, ownerId);
  return connectedReply(
    tools.filter((one) => one.account.id === account.id),
    account.title,
    personLocale(core, ownerId),
  );
}
