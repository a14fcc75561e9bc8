// Where a person connects an account, and withdraws one.

import { knownServers } from "@orvane/connectors/known-servers";
import { translate } from "@orvane/protocol/i18n/messages";
import type {
  ChosenServer,
  ConnectionOffer,
  OwnAccount,
} from "@orvane/protocol/records/connectors";
import { escapeHtml, page, textsOf } from "../browser-pages/layout.ts";
import { connectTexts } from "./texts.ts";

const textIn = textsOf(connectTexts);

/**
 * Without a server in the offer, the page lets the person pick one.
 */
export interface ConnectPageFacts extends ConnectionOffer {
  readonly locale: string;
  /** The key of what there is to say first. */
  readonly note?: string | undefined;
  /**
   * The address of the server, to be typed or put right. Undefined where they may pick one,
   * or where the one that is known has not failed.
   */
  readonly typed?: string | undefined;
}

/**
 * Whether a server is chosen decides the title and the form. The note and the list of accounts
 * stand on the page either way.
 */
export function connectPage({ locale, server, accounts, note, typed }: ConnectPageFacts): string {
  const t = textIn(locale);
  const alert = note ? `<div class="note" role="alert">${t(note)}</div>` : "";
  const intro = `<p>${t("intro")}</p>`;
  const title = server
    ? translate(connectTexts, locale, "title", { title: server.title })
    : translate(connectTexts, locale, "title_any");
  const form = server ? chosenForm(locale, server, accounts, typed) : anyServer(locale, typed);
  return page(locale, title, `${intro}${alert}${form}${accountList(locale, accounts, server)}`);
}

function chosenForm(
  locale: string,
  { connector, url, account_id }: ChosenServer,
  accounts: readonly OwnAccount[],
  typed: string | undefined,
) {
  const t = textIn(locale);
  const host = `<p>${t("leads_to", { host: new URL(url).host })}</p>`;
  // Compared with undefined, not tested for truth, so that a blank address still brings up the
  // field. The connector is posted along with it, which keeps the choice while its address is put
  // right.
  const place =
    typed === undefined
      ? ""
      : `<input type="hidden" name="server" value="${escapeHtml(connector)}">${addressField(locale, typed)}`;
  // A name is needed only to tell accounts apart. With two accounts and no account_id it is
  // required; the first account, or one that is signed in again, goes without.
  const isFurther = accounts.length > 0 && account_id === undefined;
  const name = isFurther
    ? `<label>${t("name")}<input name="name" required maxlength="60" aria-describedby="why"><small id="why">${t("name_hint")}</small></label>`
    : "";
  return `${host}<form method="post">${place}${name}<button name="do" value="connect">${t("continue")}</button></form>`;
}

/**
 * Used by either form but never by both on one page, so the id that the hint is tied to stays
 * unique.
 */
function addressField(locale: string, typed: string): string {
  const t = textIn(locale);
  return `<label>${t("address")}<input name="address" inputmode="url" required maxlength="2000" placeholder="https://" value="${escapeHtml(typed)}" aria-describedby="which"><small id="which">${t("own_hint")}</small></label>`;
}

function anyServer(locale: string, typed: string | undefined): string {
  const t = textIn(locale);
  // Each known server has a form of its own, so its button posts that server's name and nothing of
  // the others.
  const known = knownServers
    .map(
      ({ name, title, address }) =>
        `<form method="post" class="known"><input type="hidden" name="server" value="${name}"><button name="do" value="connect"><b aria-hidden="true">${escapeHtml(title.charAt(0))}</b><span>${escapeHtml(title)}<small>${escapeHtml(new URL(address).host)}</small></span></button></form>`,
    )
    .join("");
  // Stands open when there is an address to put right, which would otherwise be hidden under the
  // summary.
  return `${known}<details${typed === undefined ? "" : " open"}><summary>${t("own")}</summary><form method="post">${addressField(locale, typed ?? "")}<button name="do" value="connect">${t("continue")}</button></form></details>`;
}

function accountList(
  locale: string,
  accounts: readonly OwnAccount[],
  server: ChosenServer | undefined,
) {
  if (accounts.length === 0) return "";
  const t = textIn(locale);
  const rows = accounts.map(({ id, title, name, is_expired: isExpired }) => {
    // An account with an empty name goes by its title. It is escaped once here, for both the text
    // and the labels.
    const shown = escapeHtml(name || title);
    // The label repeats the account, since the same words stand on the buttons of every row.
    const button = (action: string) =>
      `<button name="do" value="${action}" aria-label="${t(action)}: ${shown}">${t(action)}</button>`;
    // The account that the page is already about gets no such button: the form above signs it in
    // again.
    const again = isExpired && server?.account_id !== id ? button("reconnect") : "";
    return `<li><span>${shown}</span><form method="post"><input type="hidden" name="account" value="${id}">${again}${button("disconnect")}</form></li>`;
  });
  return `<section class="list"><h2>${t("accounts")}</h2><ul>${rows.join("")}</ul></section>`;
}

/**
 * Says where to, and goes on by itself. But a server may send people to somebody else's
 * page, or lead them on there from its own, to get what they allow there: then they decide.
 */
export function leavingPage(
  locale: string,
  address: URL,
  nonce: string,
  { href, host: server }: URL,
): string {
  const { host } = address;
  const t = textIn(locale);
  // The whole address has to match. Another path on a known server's host counts as unknown.
  const isKnown = knownServers.some((known) => known.address === href);
  const button = `<p><a class="button" href="${escapeHtml(address.href)}">${t("go", { host })}</a></p>`;
  if (!isKnown) {
    // Both hosts include the port. A server at a.example that sends to a.example may still lead
    // on; one that sends to b.example already leads elsewhere.
    const danger = host === server ? "may_lead_on" : "elsewhere";
    const warning = `<div class="note" role="alert">${t(danger, { host, server })}</div>`;
    // No script here: nothing happens until the link is followed.
    return page(locale, translate(connectTexts, locale, "go", { host }), warning + button);
  }
  // Runs as soon as it is parsed and takes the first link in the document. So the button has to
  // come before it, and the layout must put no link ahead of that.
  const leave = `<script nonce="${nonce}">location.href = document.querySelector("a").href;</script>`;
  return page(locale, translate(connectTexts, locale, "going", { host }), button + leave);
}

/**
 * Both title and text are keys of connectTexts, not words to be shown.
 */
export function endPage(locale: string, title: string, text: string): string {
  return page(locale, translate(connectTexts, locale, title), `<p>${textIn(locale)(text)}</p>`);
}
