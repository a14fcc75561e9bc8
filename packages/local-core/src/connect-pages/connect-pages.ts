// Connecting an account: the core shows the person's browser a page, where they name a
// server or pick one, and the server's own page has the browser come back to us.

import {
  type Account,
  ConnectorFailure,
  knownServers,
  readServerAddress,
  type ServerChoice,
} from "@orvane/connectors";
import type { ConnectPage } from "@orvane/protocol/connect-page";
import { cutText } from "@orvane/protocol/cut-text";
import type { Done } from "@orvane/protocol/web-routes";
import type { PageAnswer, PageRequest } from "../browser-pages/page-server.ts";
import { Visits } from "../browser-pages/visits.ts";
import type { Call, LastingCommand } from "../call.ts";
import type { CoreWith } from "../core-base.ts";
import { optionalText, text } from "../input.ts";
import { findApproval } from "../teammates/approvals.ts";
import { endRequests, failRequest, type RequestNeeds } from "../teammates/requests.ts";
import type { RequestWish } from "../teammates/wish.ts";
import { requireRole } from "../workspace/access.ts";
import { ownerKey } from "../workspace/owner-key.ts";
import { connectPage, endPage, leavingPage } from "./page.ts";
import { type Chosen, serverAt } from "./server-choice.ts";

/** All servers that the catalogue doesn't know have this place in it. */
export const OWN_SERVER = "mcp_";

interface Visit {
  readonly owner: string;
  readonly chosen: Chosen | undefined;
  /** They come to name a server of their own. */
  readonly isOwnServer: boolean;
  /** The teammate's request that waits for it. */
  readonly requestId: string | undefined;
}

export const openConnectPage: LastingCommand<
  "connectors.openPage",
  { connectPages: ConnectPages }
> = async (call, args): Promise<Done> => {
  const [connector, request] = [optionalText(args, "connector"), optionalText(args, "request")];
  await call.core.connectPages.open(call, {
    workspaceId: text(args, "workspaceId"),
    ...(connector && { connector }),
    ...(request && { request }),
  });
  return {};
};

export class ConnectPages {
  readonly #visits = new Visits<Visit>(
    (request) => this.#answer(request),
    () => this.#expired().html,
  );
  /** Visits by what the server's page sends back. */
  readonly #leaving = new Map<string, Visit>();

  readonly #core: CoreWith<RequestNeeds>;

  constructor(core: CoreWith<RequestNeeds>) {
    this.#core = core;
  }

  async open(call: Call, { workspaceId, connector, request }: ConnectPage): Promise<void> {
    requireRole(call.store, workspaceId, call.account.id);
    const owner = ownerKey(workspaceId, call.account.id);
    const wish = request && (findApproval(call, "request", request).kept.wish as RequestWish);
    const chosen = wish ? this.#chosenFor(wish) : this.#chosenBy(owner, connector);
    const isOwnServer = connector === OWN_SERVER;
    await this.#visits.begin("/connect", { owner, chosen, isOwnServer, requestId: request });
  }

  stop(): void {
    this.#visits.stop();
  }

  #chosenFor({ accountId, address, connector, title }: RequestWish): Chosen | undefined {
    const account = accountId === undefined ? undefined : this.#core.connectors.find(accountId);
    if (account) return { ...chosenAgain(account), accountId };
    return address ? { connector, title, address: new URL(address) } : undefined;
  }

  #chosenBy(owner: string, connector: string | undefined): Chosen | undefined {
    const known = knownServers.find(({ name }) => name === connector);
    if (known)
      return { connector: known.name, title: known.title, address: new URL(known.address) };
    const account = this.#core.connectors
      .accounts(owner)
      .find((one) => one.connector === connector);
    return account && chosenAgain(account);
  }

  async #answer(request: PageRequest): Promise<PageAnswer> {
    const { address, form } = request;
    if (address.pathname === "/connected") return this.#comeBack(address.searchParams);
    const visit = this.#visits.find(address);
    if (address.pathname !== "/connect" || !visit) return this.#expired();
    if (!form) return this.#show(visit, 200);
    const account = this.#accountsOf(visit).find(({ id }) => id === form.get("account"));
    switch (form.get("do")) {
      case "disconnect": {
        const isTold = account && (await this.#core.connectors.disconnect(account.id));
        return this.#show(visit, 200, { note: isTold === false ? "not_told" : "disconnected" });
      }
      case "reconnect":
        return account
          ? this.#connect(visit, { ...chosenAgain(account), accountId: account.id }, request)
          : this.#show(visit, 422);
      default:
        return this.#connect(visit, this.#pickedBy(visit, form), request);
    }
  }

  #pickedBy({ chosen, owner }: Visit, form: URLSearchParams): Chosen | undefined {
    return chosen ?? this.#chosenBy(owner, form.get("server") ?? "");
  }

  /** Addresses change: where one fails, the person can put it right. */
  async #connect(
    visit: Visit,
    picked: Chosen | undefined,
    { address, form, nonce }: PageRequest,
  ): Promise<PageAnswer> {
    const typed = form?.get("address") ?? undefined;
    try {
      const chosen =
        picked && typed !== undefined
          ? { ...picked, address: readServerAddress(typed) }
          : (picked ?? serverAt(typed ?? ""));
      return await this.#begin(visit, chosen, form?.get("name") ?? "", address, nonce);
    } catch (error) {
      const shown = { ...visit, chosen: picked };
      return this.#show(shown, 422, { note: noteOf(error), typed: typed ?? picked?.address.href });
    }
  }

  async #begin(
    visit: Visit,
    chosen: Chosen,
    name: string,
    { origin }: URL,
    nonce: string,
  ): Promise<PageAnswer> {
    const choice: ServerChoice = { ...chosen, owner: visit.owner, name: cutText(name.trim(), 60) };
    const beginning = await this.#core.connectors.begin(choice, `${origin}/connected`);
    if (beginning.kind === "connected") return this.#done(visit, beginning.account);
    this.#leaving.set(beginning.state, visit);
    const { locale } = this.#core.preferences;
    return { status: 200, html: leavingPage(locale, beginning.address, nonce, chosen) };
  }

  async #comeBack(answer: URLSearchParams): Promise<PageAnswer> {
    const state = answer.get("state") ?? "";
    const visit = this.#leaving.get(state);
    this.#leaving.delete(state);
    if (!visit) return this.#expired();
    const error = answer.get("error");
    if (error) {
      this.#tellRequest(visit, error);
      return this.#end("failed_title", error === "access_denied" ? "cancelled" : "failed");
    }
    try {
      const code = answer.get("code") ?? "";
      const account = await this.#core.connectors.finish(state, code, answer.getAll("iss"));
      return this.#done(visit, account);
    } catch (failure) {
      this.#tellRequest(visit, "failed");
      return this.#end("failed_title", noteOf(failure));
    }
  }

  #done(visit: Visit, account: Account): PageAnswer {
    this.#visits.end(visit);
    this.#core.attempt(() =>
      this.#core.change((changes) => endRequests(this.#core, account, visit.requestId, changes)),
    );
    return this.#end("done_title", "done");
  }

  #tellRequest({ requestId }: Visit, reason: string): void {
    if (requestId === undefined) return;
    this.#core.attempt(() =>
      this.#core.change((changes) => failRequest(this.#core, requestId, reason, changes)),
    );
  }

  #accountsOf({ owner, chosen }: Visit): readonly Account[] {
    const all = this.#core.connectors.accounts(owner);
    return chosen ? all.filter(({ connector }) => connector === chosen.connector) : all;
  }

  #show(
    visit: Visit,
    status: number,
    more: { readonly note?: string; readonly typed?: string | undefined } = {},
  ): PageAnswer {
    const { locale } = this.#core.preferences;
    const { chosen, isOwnServer } = visit;
    const accounts = this.#accountsOf(visit);
    return {
      status,
      html: connectPage({ locale, chosen, accounts, ...(isOwnServer && { typed: "" }), ...more }),
    };
  }

  #end(title: string, words: string): PageAnswer {
    return { status: 200, html: endPage(this.#core.preferences.locale, title, words) };
  }

  #expired(): PageAnswer {
    return { ...this.#end("expired_title", "expired"), status: 410 };
  }
}

const chosenAgain = ({ connector, title, address }: Account): Chosen => ({
  connector,
  title,
  address: new URL(address),
});

function noteOf(error: unknown): string {
  const isKnown = error instanceof ConnectorFailure && error.code.startsWith("connector_server_");
  if (!isKnown) console.error("[Core] an account could not be connected:", error);
  return isKnown ? error.code : "failed";
}
