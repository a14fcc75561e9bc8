// What the browser shows of the service: an invitation, and the way in. The pages load
// nothing, and work without a script.

import { escapeHtml, page, textsOf } from "@orvane/local-core/browser-pages/layout";
import type { Person } from "@orvane/local-core/sign-in/enter";
import { personForm, refusedPage } from "@orvane/local-core/sign-in/page";
import { signInTexts } from "@orvane/local-core/sign-in/texts";
import { translate } from "@orvane/protocol/i18n/messages";
import type { Admission } from "./entrance.ts";
import { serviceTexts } from "./texts.ts";

const ownText = textsOf(serviceTexts);
const signInText = textsOf(signInTexts);

export interface InvitationFacts {
  readonly locale: string;
  readonly admission: Admission;
  /** The page's own address, to be pasted. */
  readonly link: string;
  /** The same, for the application to open. */
  readonly appLink: string;
}

export function invitationPage({ locale, admission, link, appLink }: InvitationFacts): string {
  if (admission.kind === "refused") return closedPage(locale, admission.refusal, appLink);
  const t = ownText(locale);
  const title =
    admission.kind === "invited"
      ? translate(serviceTexts, locale, "invite_title", { name: admission.workspace })
      : admission.kind === "known"
        ? translate(serviceTexts, locale, "known_title", { email: admission.person.email })
        : translate(serviceTexts, locale, "entry_title");
  const whose = admission.kind === "known" ? `<p>${t("known", { ...admission.person })}</p>` : "";
  return page(
    locale,
    title,
    `${whose}${openFirst(locale, appLink)}<label>${t("link")}<input readonly value="${escapeHtml(link)}"><small>${t("paste")}</small></label>`,
  );
}

/** `appLink`: for those who have joined already. */
export function closedPage(
  locale: string,
  refusal: Extract<Admission, { kind: "refused" }>["refusal"],
  appLink = "",
): string {
  if (refusal !== "unknown") {
    const known = appLink && `<p>${ownText(locale)("joined")}</p>${openButton(locale, appLink)}`;
    return refusedPage(locale, refusal, known);
  }
  const title = translate(signInTexts, locale, "refused_title");
  const body = `${ownText(locale)("unknown")} ${signInText(locale)("ask_again")}`;
  return page(locale, title, `<p>${body}</p>`);
}

export function placePage(locale: string, appLink: string): string {
  const title = translate(serviceTexts, locale, "entry_title");
  return page(locale, title, openFirst(locale, appLink));
}

const openFirst = (locale: string, appLink: string) =>
  `<p>${ownText(locale)("open_first")}</p>${openButton(locale, appLink)}`;

const openButton = (locale: string, appLink: string) =>
  `<p><a class="button" href="${escapeHtml(appLink)}">${signInText(locale)("return")}</a></p>`;

export interface EntryFacts {
  readonly locale: string;
  readonly admission: Exclude<Admission, { kind: "refused" }>;
  /** The addresses under which the application has accounts here. */
  readonly accounts: readonly string[];
  /** What was typed, and why that wasn't enough. */
  readonly typed?: Person;
  readonly problem?: "invalid" | "has_account" | undefined;
}

export function entryPage({ locale, admission, accounts, typed, problem }: EntryFacts): string {
  const own = ownText(locale);
  const t = signInText(locale);
  if (admission.kind === "known") {
    const { name, email } = admission.person;
    const title = translate(serviceTexts, locale, "known_title", { email });
    const isOther = accounts.length > 0 && !accounts.includes(email);
    const beside = isOther
      ? `<div class="note">${own("known_beside", { own: accounts.join(", "), email })}</div>`
      : "";
    const form = `<form method="post"><button>${t("continue")}</button></form>`;
    return page(locale, title, `<p>${own("known", { name })}</p>${beside}${form}`);
  }
  const invitation =
    admission.kind === "invited"
      ? `<div class="note good">${t("invited", { name: admission.workspace })}</div>`
      : "";
  const email = (admission.kind === "new" && admission.email) || "";
  const form = personForm(locale, {
    typed: typed ?? { name: "", email },
    problem: problem && (problem === "has_account" ? own("has_account") : t("invalid")),
    emailHint: own("email_shared"),
    isFirst: true,
  });
  const title = translate(signInTexts, locale, "title");
  return page(locale, title, `<p>${t("intro")}</p>${invitation}${form}`);
}

/** Whoever comes without a link, or with one that is over, can paste another. */
export function codePage(
  locale: string,
  kept: URLSearchParams,
  refusal?: Extract<Admission, { kind: "refused" }>["refusal"],
): string {
  const t = ownText(locale);
  const hidden = [...kept]
    .filter(([name]) => name !== "invite")
    .map(
      ([name, value]) =>
        `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`,
    )
    .join("");
  const why =
    refusal === "unknown" ? t("unknown") : refusal && signInText(locale)(`invite_${refusal}`);
  const alert = why ? `<div class="note" role="alert">${why}</div>` : "";
  const title = translate(serviceTexts, locale, "code_title");
  return page(
    locale,
    title,
    `<p>${t("code")}</p><form method="get">${alert}${hidden}<label>${t("link")}<input name="invite" required autocomplete="off" autofocus></label><button>${signInText(locale)("continue")}</button></form>`,
  );
}
