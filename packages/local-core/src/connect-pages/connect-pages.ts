// Where a person connects accounts: a page in their own browser, from this computer, whichever core
// keeps the account. They name a server there or pick one, and its own page has the browser come
// back to this one. Nobody else's browser can bring an answer here.

import { randomUUID } from "node:crypto";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import { isLoopbackHost } from "@orvane/protocol/private-address";
import type { ConnectionReason } from "@orvane/protocol/records/connectors";
import {
  apiRequest,
  type RouteAnswer,
  type RouteArguments,
  type WebRouteName,
} from "@orvane/protocol/web-routes";
import { ACCOUNT_ORIGIN } from "../account/accounts.ts";
import type { PageAnswer, PageRequest } from "../browser-pages/page-server.ts";
import { Visits } from "../browser-pages/visits.ts";
import type { LastingCommand } from "../call.ts";
import type { CoreBase } from "../core-base.ts";
import { text } from "../input.ts";
import type { Services } from "../visited-services/services.ts";
import { connectPage, endPage, leavingPage } from "./page.ts";
import { connectTexts } from "./texts.ts";

/** All servers that the catalogue doesn't know have this place in it. */
export const OWN_SERVER = "mcp_";

interface Visit extends ConnectionReason {
  readonly accountKey: string;
  readonly workspaceId: string;
}

interface PageNeeds {
  readonly connectPages: ConnectPages;
  readonly services: Services | undefined;
}

export const openConnectPage: LastingCommand<"connectors.openPage", PageNeeds> = async (
  { core, accountKey },
  args,
) => {
  const own = core.services?.find(accountKey)?.row.origin;
  // Pages may belong to the account origin or to the service that the account is at. For any other
  // origin nothing is opened, and the answer says so.
  const isOurs = args.origin === new URL(ACCOUNT_ORIGIN).origin || args.origin === own;
  if (isOurs)
    await core.connectPages.open({
      accountKey,
      workspaceId: text(args, "workspaceId"),
      connector: args.connector || undefined,
      request: args.request || undefined,
    });
  return { is_ours: isOurs };
};

/** The core, as pages of the application ask it. */
type AskedCore = CoreBase &
  Readonly<
    Record<"query" | "command", (context: string, name: string, args: string) => Promise<string>>
  >;

/**
 * `open` starts a visit, and the browser's requests for it come to `#answer`, which shows the form
 * or acts on it. When a server has a page of its own, `#connect` files the visit under the `state`
 * it was given and sends the leaving page; `#comeBack` finds it by that `state` and finishes.
 * `#done` ends a visit only once an account is connected, so a failure alone doesn't end it.
 */
export class ConnectPages {
  /**
   * Both are arrow functions because fields are set up before the constructor has filled `#core`;
   * they read it only when called.
   */
  readonly #visits = new Visits<Visit>(
    (request) => this.#answer(request),
    () => this.#expired().html,
  );
  /** Visits by what the server's page sends back. */
  readonly #leaving = new Map<string, Visit>();

  readonly #core: AskedCore;

  constructor(core: AskedCore) {
    this.#core = core;
  }

  open(visit: Visit): Promise<void> {
    return this.#visits.begin("/connect", visit);
  }

  stop(): void {
    this.#visits.stop();
  }

  /** In the name of whoever opened the page, also when another account is in use by now. */
  async #ask<Name extends WebRouteName>(
    { accountKey: forAccount, workspaceId }: Visit,
    name: Name,
    args: Omit<RouteArguments<Name>, "workspaceId">,
  ): Promise<CoreResult<RouteAnswer<Name>>> {
    const request = apiRequest(name, { ...args, workspaceId } as RouteArguments<Name>);
    const context = JSON.stringify({ windowId: "connect", traceId: randomUUID(), forAccount });
    const kind = request.method === "GET" ? "query" : "command";
    return JSON.parse(await this.#core[kind](context, "api.request", JSON.stringify(request)));
  }

  async #answer(request: PageRequest): Promise<PageAnswer> {
    const { address, form } = request;
    // Checked before the visit is looked up, since this address is known by its `state` and not by
    // the visit.
    if (address.pathname === "/connected") return this.#comeBack(address.searchParams);
    const visit = this.#visits.find(address);
    if (address.pathname !== "/connect" || !visit) return this.#expired();
    if (!form) return this.#show(visit);
    // Whatever isn't "disconnect" connects, so "connect" and "reconnect" take the same way here,
    // and the other fields make the difference.
    if (form.get("do") !== "disconnect") return this.#connect(visit, request, form);
    const id = form.get("account") ?? "";
    const told = await this.#ask(visit, "DELETE /api/app/connector-accounts/{id}", { id });
    // Disconnecting can succeed here without the server having been told, and the person gets to
    // know that.
    const note = !told.ok ? "failed" : told.data.told ? "disconnected" : "not_told";
    return this.#show(visit, note);
  }

  async #connect(
    visit: Visit,
    { address, nonce }: PageRequest,
    form: URLSearchParams,
  ): Promise<PageAnswer> {
    const [typed, account] = [form.get("address"), form.get("account")];
    const picked = { connector: form.get("server") ?? visit.connector, request: visit.request };
    const begun = await this.#ask(visit, "POST /api/app/connection", {
      body: {
        ...picked,
        address: typed ?? undefined,
        account: account ?? undefined,
        name: form.get("name") ?? "",
        port: Number(address.port),
      },
    });
    // The visit stays as it was; only this showing carries the picked server. `typed` is null when
    // the form had no address field.
    if (!begun.ok) return this.#show({ ...visit, ...picked }, wordsFor(begun.error), { typed });
    const { leave } = begun.data;
    if (!leave) return this.#done(visit);
    const [url, server] = [URL.parse(leave.url), URL.parse(leave.server.url)];
    // A service could name anything.
    const isSafe =
      url?.protocol === "https:" || (url?.protocol === "http:" && isLoopbackHost(url.hostname));
    // An https address passes, and http to a loopback host; http to any other host and every other
    // scheme end here.
    if (!url || !server || !isSafe) return this.#end("failed_title", "failed");
    this.#leaving.set(leave.state, visit);
    const { locale } = this.#core.preferences;
    return { status: 200, html: leavingPage(locale, url, nonce, server) };
  }

  async #comeBack(answer: URLSearchParams): Promise<PageAnswer> {
    const state = answer.get("state") ?? "";
    const visit = this.#leaving.get(state);
    // Each `state` counts once: loading the same address again finds no visit and gets the expired
    // page.
    this.#leaving.delete(state);
    if (!visit) return this.#expired();
    const error = answer.get("error");
    // The core is told of an error too, though the page shown then goes by the error alone.
    // `getAll` keeps every `iss`, where `get` would give just the first.
    const finished = await this.#ask(visit, "POST /api/app/connection/finish", {
      body: {
        state,
        code: answer.get("code") ?? "",
        issuers: answer.getAll("iss"),
        error: error || undefined,
        request: visit.request,
      },
    });
    if (error) return this.#end("failed_title", error === "access_denied" ? "cancelled" : "failed");
    return finished.ok ? this.#done(visit) : this.#end("failed_title", wordsFor(finished.error));
  }

  #done(visit: Visit): PageAnswer {
    this.#visits.end(visit);
    return this.#end("done_title", "done");
  }

  /** `failed`: what was typed, to be put right. */
  async #show(
    visit: Visit,
    note?: string,
    failed?: { readonly typed: string | null },
  ): Promise<PageAnswer> {
    const { connector, request } = visit;
    const offer = await this.#ask(visit, "GET /api/app/connection", {
      query: { connector, request },
    });
    if (!offer.ok) return this.#end("failed_title", wordsFor(offer.error));
    const first = connector === OWN_SERVER ? "" : undefined;
    // After a failure without an address field the known server's own address is filled in, so
    // that it can be put right. At first only a server outside the catalogue gets a value here,
    // others undefined.
    const typed = failed ? (failed.typed ?? offer.data.server?.url) : first;
    const { locale } = this.#core.preferences;
    return {
      status: failed ? 422 : 200,
      html: connectPage({ locale, ...offer.data, note, typed }),
    };
  }

  #end(title: string, words: string): PageAnswer {
    return { status: 200, html: endPage(this.#core.preferences.locale, title, words) };
  }

  #expired(): PageAnswer {
    // The spread brings status 200, which the later 410 replaces.
    return { ...this.#end("expired_title", "expired"), status: 410 };
  }
}

/**
 * An error code serves as the key of a text if English has one; `hasOwn` keeps out inherited names
 * such as "constructor".
 */
const wordsFor = ({ code }: CoreError): string =>
  Object.hasOwn(connectTexts.en ?? {}, code) ? code : "failed";
