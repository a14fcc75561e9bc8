// Signing in through the browser. The core sends the browser a one-time state to a
// page of its own on this machine; the page comes back with a code that only fits
// that state. Both work once, for ten minutes, and are never logged. Links of
// invitations lead to the same page, which keeps its address from run to run.

import type { ModelServers } from "@orvane/model-servers";
import { linkScheme } from "@orvane/protocol/app-links";
import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import { firstNameOf } from "../account/accounts.ts";
import {
  isSameSecret,
  oneTimeSecret,
  type PageAnswer,
  type PageRequest,
  PageServer,
  showInBrowser,
} from "../browser-pages/page-server.ts";
import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import type { AccountRow } from "../store/rows.ts";
import { inviteRefusal, openInvite } from "../workspace/invites.ts";
import { deviceName } from "./device.ts";
import { enter, isComplete, type Person, personFrom } from "./enter.ts";
import { leadsBackByLink } from "./link-scheme.ts";
import {
  donePage,
  expiredPage,
  refusedPage,
  returningPage,
  type SignInPageFacts,
  signInPage,
} from "./page.ts";

const LIFE_MS = 10 * 60_000;
const PORT = "web_port";

interface Attempt {
  readonly state: string;
  readonly endsAt: number;
  readonly inviteCode: string | null;
  code?: string;
  person?: Person;
}

/** Whoever came from the page of a service, and the place that they came for. */
export interface Comer {
  readonly name: string;
  readonly place?: NavigateToPayload;
}

/**
 * Somebody comes from the page of a service. Gives the address of its next page where there is one,
 * and null where the service can't be reached. Undefined when nobody waited for them.
 */
type ComeBack = (answer: URLSearchParams) => Promise<Comer | URL | null | undefined> | undefined;

export class SignIn {
  readonly #pages = new PageServer(
    (request) => this.#answer(request),
    () => expiredPage(this.#core.preferences.locale),
  );
  #attempt: Attempt | undefined;
  /** The link that worked last, for a page that asks after the system was faster. */
  #done: { readonly link: string; readonly name: string } | undefined;

  /** Where the browser is led that was sent to a service last. */
  #wayOut: { readonly secret: string; readonly address: string } | undefined;

  readonly #core: CoreWith<{ models: ModelServers }>;
  readonly #comeBack: ComeBack;

  constructor(core: CoreWith<{ models: ModelServers }>, comeBack: ComeBack) {
    this.#core = core;
    this.#comeBack = comeBack;
  }

  /** Keeps the pages where the links of invitations say that they are. */
  async listen(): Promise<string> {
    const core = this.#core;
    const known = core.state(PORT);
    const origin = await this.#pages.start(Number(known ?? 0));
    const { port } = new URL(origin);
    if (port === known || core.isClosed) return origin;
    core.setState(PORT, port);
    // Windows that show already learn of it.
    if (core.activeAccount) core.change(() => undefined);
    return origin;
  }

  /** Gives the address that the browser is sent to. */
  async start(inviteCode: string | null): Promise<string> {
    const path = this.#begin(inviteCode);
    const address = (await this.listen()) + path;
    showInBrowser(address);
    return address;
  }

  /**
   * Everybody at this computer can read with which addresses programs are started, and this one
   * holds an invitation: the browser gets one of ours, from where only this person is led on.
   */
  async showOutside(address: string): Promise<void> {
    const secret = oneTimeSecret();
    this.#wayOut = { secret, address };
    showInBrowser(`${await this.listen()}/service?page=${secret}`, address);
  }

  #begin(inviteCode: string | null): string {
    const state = oneTimeSecret();
    this.#attempt = { state, endsAt: Date.now() + LIFE_MS, inviteCode };
    return `/sign-in?state=${state}`;
  }

  stop(): void {
    this.#pages.stop();
    this.#attempt = undefined;
  }

  /** The link with which the browser returns. One that doesn't fit changes nothing. */
  async complete(link: string): Promise<void> {
    const attempt = this.#attempt;
    if (!attempt?.code || !attempt.person || Date.now() > attempt.endsAt || !URL.canParse(link))
      return;
    const { searchParams } = new URL(link);
    const fits =
      isSameSecret(searchParams.get("state"), attempt.state) &&
      isSameSecret(searchParams.get("code"), attempt.code);
    if (!fits) return;
    this.#attempt = undefined;
    const { person, inviteCode } = attempt;
    this.#core.change((changes) => this.#signInAs(person, inviteCode, changes));
    this.#done = { link, name: firstNameOf(person) };
  }

  #signInAs(person: Person, inviteCode: string | null, changes: Changes): void {
    const core = this.#core;
    const device = deviceName(core.config.version);
    core.useAccount(enter(core, person, { device, inviteCode }, changes).id);
    core.setState("pending_invite_code", null);
    changes.tell("auth", "auth_state_changed", { state: "signed_in" });
  }

  async #answer({ address, form, nonce }: PageRequest): Promise<PageAnswer> {
    const { locale } = this.#core.preferences;
    const expired = { status: 410, html: expiredPage(locale) };
    if (address.pathname === "/return" && form) {
      const link = form.get("link") ?? "";
      await this.complete(link);
      const done = this.#done;
      return done && isSameSecret(link, done.link)
        ? { status: 200, html: donePage(locale, done.name) }
        : expired;
    }
    if (address.pathname === "/service") {
      const way = this.#wayOut;
      return way && isSameSecret(address.searchParams.get("page"), way.secret)
        ? { status: 303, html: "", location: way.address }
        : expired;
    }
    const [, invited] = /^\/app\/join\/([\w-]+)$/.exec(address.pathname) ?? [];
    if (invited) {
      const refusal = inviteRefusal(this.#core.store, invited);
      return refusal
        ? { status: 410, html: refusedPage(locale, refusal) }
        : { status: 303, html: "", location: this.#begin(invited) };
    }
    if (address.pathname === "/signed-in") {
      const comer = await this.#comeBack(address.searchParams);
      if (comer === null) return { status: 502, html: expiredPage(locale, "unreached") };
      if (comer === undefined) return expired;
      if (comer instanceof URL) return { status: 303, html: "", location: comer.href };
      this.#comeForward(comer.place);
      return { status: 200, html: donePage(locale, firstNameOf(comer)) };
    }
    const attempt = this.#attempt;
    const isOpen =
      address.pathname === "/sign-in" &&
      attempt &&
      Date.now() <= attempt.endsAt &&
      isSameSecret(address.searchParams.get("state"), attempt.state);
    if (!isOpen) return expired;
    const facts = { locale, known: this.#knownAccounts(), ...this.#invitation(attempt) };
    if (!form) return { status: 200, html: signInPage(facts) };
    const person = this.#personFrom(form);
    if (!isComplete(person))
      return { status: 422, html: signInPage({ ...facts, refused: person }) };
    attempt.code = oneTimeSecret();
    attempt.person = person;
    const scheme = linkScheme(this.#core.config.stage);
    const link = `${scheme}://auth/callback?code=${attempt.code}&state=${attempt.state}`;
    if (await leadsBackByLink(scheme))
      return { status: 200, html: returningPage(locale, link, nonce) };
    await this.complete(link);
    this.#comeForward();
    return { status: 200, html: donePage(locale, firstNameOf(person)) };
  }

  /** The person is done in the browser, and goes on in the application. */
  #comeForward(place?: NavigateToPayload): void {
    this.#core.change((changes) => changes.tell("auth", "window_wanted", place && { place }));
  }

  #invitation({ inviteCode }: Attempt): Pick<SignInPageFacts, "invitedTo" | "refusal"> {
    const { store } = this.#core;
    if (inviteCode === null) return {};
    const invite = openInvite(store, inviteCode);
    if (!invite) return { refusal: inviteRefusal(store, inviteCode) };
    return {
      invitedTo: store.value<string>(
        "SELECT name FROM workspaces WHERE id = ?",
        invite.workspace_id,
      ),
    };
  }

  #knownAccounts(): AccountRow[] {
    return this.#core.store.all<AccountRow>(
      "SELECT * FROM accounts WHERE gone_at IS NULL ORDER BY created_at",
    );
  }

  #personFrom(form: URLSearchParams): Person {
    const typed = personFrom(form);
    const known = this.#knownAccounts().find(({ email }) => email === typed.email);
    return { ...typed, ...(known && { name: known.name }) };
  }
}
