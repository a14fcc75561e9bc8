// The first page that a new user meets: the teammates, and one question. It loads
// nothing, and works without a script.

import { translate } from "@orvane/protocol/i18n/messages";
import type { InviteRefusal } from "@orvane/protocol/records/members";
import { escapeHtml, page, textsOf } from "../browser-pages/layout.ts";
import type { AccountRow } from "../store/rows.ts";
import { signInTexts } from "./texts.ts";

const textIn = textsOf(signInTexts);

export interface SignInPageFacts {
  readonly locale: string;
  /** Accounts that were here before. */
  readonly known: readonly AccountRow[];
  /** The workspace that an invitation opens, or why it doesn't. */
  readonly invitedTo?: string | undefined;
  readonly refusal?: InviteRefusal | undefined;
  /** What was typed, when it wasn't enough. */
  readonly refused?: { readonly name: string; readonly email: string };
}

export function signInPage({
  locale,
  known,
  invitedTo,
  refusal,
  refused,
}: SignInPageFacts): string {
  const t = textIn(locale);
  const invitation =
    (invitedTo !== undefined
      ? `<div class="note good">${t("invited", { name: invitedTo })}</div>`
      : "") +
    (refusal ? `<div class="note">${t(`invite_${refusal}`)} ${t("without_invite")}</div>` : "");
  const form = personForm(locale, {
    typed: refused,
    problem: refused && t("invalid"),
    emailHint: t("email_hint"),
    isFirst: known.length === 0,
  });
  if (known.length === 0) {
    const title = translate(signInTexts, locale, "title");
    return page(locale, title, `<p>${t("intro")}</p>${invitation}${form}`);
  }
  const title = translate(signInTexts, locale, "back_title");
  const accounts = known.map(knownAccount).join("");
  return page(
    locale,
    title,
    `<p>${t("back")}</p>${invitation}${accounts}<details${refused ? " open" : ""}><summary>${t("other")}</summary>${form}</details>`,
  );
}

function knownAccount({ email, name }: AccountRow): string {
  const initial = escapeHtml([...name][0]?.toUpperCase() ?? "");
  return `<form method="post" class="known"><input type="hidden" name="email" value="${escapeHtml(email)}"><button><b aria-hidden="true">${initial}</b><span>${escapeHtml(name)}<small>${escapeHtml(email)}</small></span></button></form>`;
}

export interface PersonFormFacts {
  readonly typed: { readonly name: string; readonly email: string } | undefined;
  /** Why what was typed wasn't enough. */
  readonly problem: string | undefined;
  readonly emailHint: string;
  /** Nothing else on the page comes before it. */
  readonly isFirst: boolean;
}

/** Asks who somebody is. Texts are given as they go into a page. */
export function personForm(
  locale: string,
  { typed, problem, emailHint, isFirst }: PersonFormFacts,
): string {
  const t = textIn(locale);
  const { name = "", email = "" } = typed ?? {};
  const alert = problem ? `<div class="note" role="alert">${problem}</div>` : "";
  const focus = isFirst ? " autofocus" : "";
  return `<form method="post">${alert}<label>${t("name")}<input name="name" autocomplete="name" required maxlength="100" value="${escapeHtml(name)}"${focus}></label><label>${t("email")}<input name="email" type="email" autocomplete="email" required maxlength="200" aria-label="${t("email")}" aria-describedby="why" value="${escapeHtml(email)}"><small id="why">${emailHint}</small></label><button>${t("continue")}</button></form>`;
}

/**
 * Opens the link that leads back into the application. Should the system not follow
 * it, the page hands the same link to the core itself after a moment.
 */
export function returningPage(locale: string, link: string, nonce: string): string {
  const t = textIn(locale);
  const title = translate(signInTexts, locale, "returning");
  return page(
    locale,
    title,
    `<p><a class="button" href="${escapeHtml(link)}">${t("return")}</a></p><form method="post" action="/return"><input type="hidden" name="link" value="${escapeHtml(link)}"><noscript><button>${t("continue")}</button></noscript></form><script nonce="${nonce}">location.href = document.querySelector("a").href; setTimeout(() => document.forms[0].submit(), 2500);</script>`,
  );
}

export function donePage(locale: string, name: string): string {
  const title = translate(signInTexts, locale, "done_title", { name });
  return page(locale, title, `<p>${textIn(locale)("done")}</p>`);
}

export function refusedPage(locale: string, refusal: InviteRefusal, more = ""): string {
  const t = textIn(locale);
  const title = translate(signInTexts, locale, "refused_title");
  return page(locale, title, `<p>${t(`invite_${refusal}`)} ${t("ask_again")}</p>${more}`);
}

export function expiredPage(locale: string, why: "expired" | "unreached" = "expired"): string {
  const title = translate(signInTexts, locale, `${why}_title`);
  return page(locale, title, `<p>${textIn(locale)(why)}</p>`);
}
