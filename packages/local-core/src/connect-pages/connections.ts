// An account is connected in two steps, between which its person agrees at the server's own page:
// the same sign-in begins and finishes. The core that keeps the workspace keeps the accounts.

import {
  type Account,
  type Beginner,
  ConnectorFailure,
  type ConnectorFailureCode,
  knownServers,
  readServerAddress,
} from "@orvane/connectors";
import { cutText } from "@orvane/protocol/cut-text";
import type {
  ChosenServer,
  ConnectionAnswer,
  ConnectionBeginning,
  ConnectionOffer,
  ConnectionReason,
  ConnectionWish,
} from "@orvane/protocol/records/connectors";
import type { Done, ServerTrouble } from "@orvane/protocol/web-routes";
import type { Call } from "../call.ts";
import { fail } from "../failure.ts";
import { type Given, optionalText, text, texts, wholeNumber } from "../input.ts";
import { findApproval } from "../teammates/approvals.ts";
import { endRequests, failRequest, type RequestNeeds } from "../teammates/requests.ts";
import type { RequestWish } from "../teammates/wish.ts";
import { requireRole } from "../workspace/access.ts";
import { withdrawOrphans } from "../workspace/orphans.ts";
import { ownerKey } from "../workspace/owner-key.ts";
import { serverAt } from "./server-choice.ts";

/**
 * The name field on the connect page stops at 60 too, but the value that arrives here needn't have
 * come through that field.
 */
const LONGEST_NAME = 60;

/** Who connects an account, and for which workspace. */
interface Asked<Fields> {
  readonly call: Call<RequestNeeds>;
  readonly workspaceId: string;
  readonly fields: Given<Fields>;
}

/**
 * Offering, beginning and finishing all call this first, so somebody without a role in the
 * workspace is stopped before a server is chosen or an account touched. The key is made of
 * workspace and account together.
 */
function beginnerOf({ call, workspaceId }: Asked<object>): Beginner {
  requireRole(call.store, workspaceId, call.account.id);
  return { owner: ownerKey(workspaceId, call.account.id), signIn: call.caller.signIn };
}

/**
 * Once a server is chosen, only the owner's accounts with the same connector are listed. While
 * none is, all of the owner's accounts are.
 */
export function offerConnection(asked: Asked<ConnectionReason>): ConnectionOffer {
  const { owner } = beginnerOf(asked);
  const chosen = chosenFor(asked, owner);
  const accounts = asked.call.core.connectors
    .accounts(owner)
    .filter(({ connector }) => !chosen || connector === chosen.connector)
    .map(({ id, title, name, isExpired }) => ({ id, title, name, is_expired: isExpired }));
  return { ...(chosen && { server: chosen }), accounts };
}

/** Undefined where the person names a server. */
function chosenFor(
  { call, fields }: Asked<ConnectionReason>,
  owner: string,
): ChosenServer | undefined {
  // A request goes before a named connector. If its wish names an account that is gone and has no
  // address either, the connector field is tried next.
  const request = optionalText(fields, "request");
  const { connectors } = call.core;
  if (request) {
    const wish = findApproval(call, "request", request).kept.wish as RequestWish;
    const { accountId, address, connector, title } = wish;
    const account = accountId === undefined ? undefined : connectors.find(accountId);
    // The id goes along, so that this account is signed in again and no further one is added.
    if (account) return chosenAgain(account, account.id);
    if (address) return { connector, title, url: address };
  }
  const name = optionalText(fields, "connector");
  const known = knownServers.find((one) => one.name === name);
  if (known) return serverAt(known.address);
  // A connector outside the known list can be found only through an account that the owner already
  // has there. No id is passed on, so this asks for a further account at the same server.
  const account = connectors.accounts(owner).find(({ connector }) => connector === name);
  return account && chosenAgain(account);
}

const chosenAgain = ({ connector, title, address }: Account, accountId?: string): ChosenServer => ({
  connector,
  title,
  url: address,
  ...(accountId !== undefined && { account_id: accountId }),
});

export async function beginConnection(asked: Asked<ConnectionWish>): Promise<ConnectionBeginning> {
  const beginner = beginnerOf(asked);
  const { core } = asked.call;
  const { fields } = asked;
  // A missing port becomes 0 and meets the same refusal as 65536 does. From 1 to 65535 all pass.
  const port = wholeNumber(fields, "port") ?? 0;
  if (port < 1 || port > 65_535) fail("validation", "invalid_argument", "No port has this number");
  // The address is read inside this wrapper, so one that can't be read is reported like any other
  // trouble with connecting.
  return withReasons(async () => {
    // Looked for among the owner's accounts alone: the id of somebody else's finds nothing, and
    // the choice falls to the request or the connector.
    const account = core.connectors
      .accounts(beginner.owner)
      .find(({ id }) => id === optionalText(fields, "account"));
    const picked = account ? chosenAgain(account, account.id) : chosenFor(asked, beginner.owner);
    // Addresses change: where one fails, the person can put it right.
    const typed = optionalText(fields, "address");
    // An address typed for a picked server replaces its url but leaves connector and title as they
    // were. Without a picked server, both are derived from the address.
    const chosen =
      picked && typed !== null
        ? { ...picked, url: readServerAddress(typed).href }
        : (picked ?? serverAt(typed ?? ""));
    // Trimmed before it is cut, so that spaces in front use up none of the 60.
    const name = cutText((optionalText(fields, "name") ?? "").trim(), LONGEST_NAME);
    // Only the person's own computer gets the answer.
    const back = `http://127.0.0.1:${port}/connected`;
    // Only connector and title remain in the rest. The url goes on as a URL object, while the page
    // gets the whole choice back below.
    const { url, account_id: accountId, ...server } = chosen;
    const choice = { ...server, ...beginner, address: new URL(url), accountId, name };
    const beginning = await core.connectors.begin(choice, back);
    // Some servers need no sign-in. The empty answer then means that there is no page to leave
    // for.
    if (beginning.kind === "connected") {
      noteConnected(asked, beginning.account);
      return {};
    }
    const { address, state } = beginning;
    return { leave: { url: address.href, state, server: chosen } };
  });
}

export async function finishConnection(asked: Asked<ConnectionAnswer>): Promise<Done> {
  const beginner = beginnerOf(asked);
  const { fields } = asked;
  // A refusal comes without a code to exchange, so it is noted on the request and ends here as
  // done, not as an error.
  const refusal = optionalText(fields, "error");
  if (refusal !== null) {
    noteFailed(asked, refusal);
    return {};
  }
  return withReasons(async () => {
    const { connectors } = asked.call.core;
    const answer = [text(fields, "state"), text(fields, "code"), texts(fields, "issuers")] as const;
    // The request is marked as failed first, then the same error is thrown on, for withReasons to
    // choose what the person reads.
    const account = await connectors.finish(beginner, ...answer).catch((error) => {
      noteFailed(asked, "failed");
      throw error;
    });
    noteConnected(asked, account);
    return {};
  });
}

function noteConnected({ call: { core }, fields }: Asked<ConnectionReason>, account: Account) {
  const request = optionalText(fields, "request") ?? undefined;
  core.attempt(() => core.change((changes) => endRequests(core, account, request, changes)));
  // Its server may have taken its time, and its person may have been removed since they began.
  withdrawOrphans(core);
}

/**
 * A connection that no request asked for has nothing to mark.
 */
function noteFailed({ call, fields }: Asked<ConnectionReason>, reason: string): void {
  const request = optionalText(fields, "request");
  if (request === null) return;
  const { row } = findApproval(call, "request", request);
  const { core } = call;
  core.attempt(() => core.change((changes) => failRequest(core, row.id, reason, changes)));
}

/**
 * The compiler takes a guard at its word: ServerTrouble has to hold just the codes that begin like
 * this.
 */
const isServerTrouble = (code: ConnectorFailureCode): code is ServerTrouble =>
  code.startsWith("connector_server_");

/** People are told what is wrong with a server. Whatever else fails is told in the log. */
async function withReasons<T>(step: () => Promise<T>): Promise<T> {
  try {
    // Without the await, a rejected step would leave the function past this catch.
    return await step();
  } catch (error) {
    // Refusals made by fail inside the step aren't connector failures, and keep their own code.
    if (!(error instanceof ConnectorFailure)) throw error;
    if (isServerTrouble(error.code)) fail("validation", error.code, error.message);
    console.error("[Core] an account could not be connected:", error);
    return fail("validation", "connector_failed", error.message);
  }
}
