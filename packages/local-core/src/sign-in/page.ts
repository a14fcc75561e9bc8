// The first page that a new user meets: one question, nothing else. It needs no
// script and loads nothing.

import { bcp47For } from "../../../../apps/desktop/shared/i18n/locales.ts";
import { translate } from "../../../../apps/desktop/shared/i18n/messages.ts";
import type { AccountRow } from "../rows.ts";
import { signInTexts } from "./texts.ts";

const style = `
:root { color-scheme: light dark; --ink: #1c2030; --soft: #5d6478; --page: #f3f4fa; --card: #fff;
  --line: #d9dce8; --accent: #4453d6; --on-accent: #fff; }
@media (prefers-color-scheme: dark) { :root { --ink: #eceef6; --soft: #a0a7bd; --page: #0f1115;
  --card: #191c24; --line: #2d3240; --accent: #8b97ff; --on-accent: #10121a; } }
* { box-sizing: border-box; }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px;
  font: 16px/1.5 system-ui, sans-serif; color: var(--ink); background: var(--page); }
main { width: min(400px, 100%); padding: 36px 32px; border-radius: 20px; background: var(--card);
  box-shadow: 0 1px 2px #0001, 0 12px 40px #0000000f; }
svg { display: block; width: 44px; height: 44px; margin-bottom: 20px; }
h1 { margin: 0 0 6px; font-size: 24px; line-height: 1.25; letter-spacing: -.01em; }
p { margin: 0 0 24px; color: var(--soft); }
label { display: block; margin: 0 0 14px; font-size: 14px; font-weight: 550; }
input { display: block; width: 100%; height: 44px; margin-top: 6px; padding: 0 12px; font: inherit; font-weight: 400;
  color: inherit; background: transparent; border: 1px solid var(--line); border-radius: 10px; }
button { width: 100%; height: 46px; margin-top: 8px; font: inherit; font-weight: 600; border: 0; border-radius: 10px;
  color: var(--on-accent); background: var(--accent); cursor: pointer; }
:is(input, button):focus-visible { outline: 3px solid color-mix(in srgb, var(--accent) 45%, transparent); outline-offset: 1px; }
form.known button { display: flex; gap: 12px; align-items: center; height: 58px; padding: 0 14px; text-align: start;
  color: var(--ink); background: transparent; border: 1px solid var(--line); }
form.known button:hover { border-color: var(--accent); }
form.known b { flex: none; display: grid; place-items: center; width: 34px; height: 34px; border-radius: 50%;
  color: var(--on-accent); background: var(--accent); }
form.known small { display: block; font-weight: 400; color: var(--soft); }
.or { margin: 24px 0 18px; font-size: 14px; }
[role=alert] { margin-bottom: 16px; color: #c2363b; }
`;

const mark =
  '<svg viewBox="0 0 44 44" aria-hidden="true"><rect width="44" height="44" rx="12" fill="var(--accent)"/><circle cx="22" cy="22" r="10" fill="none" stroke="var(--on-accent)" stroke-width="4"/><circle cx="32" cy="12" r="4" fill="#fdd03c"/></svg>';

function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

function page(locale: string, title: string, body: string): string {
  return `<!doctype html><html lang="${bcp47For(locale)}"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(title)}</title><style>${style}</style><main>${mark}<h1>${escapeHtml(title)}</h1>${body}</main></html>`;
}

const textIn =
  (locale: string) =>
  (key: string, values?: Record<string, string>): string =>
    translate(signInTexts, locale, key, values);

export function signInPage(
  locale: string,
  known: readonly AccountRow[],
  refused?: { readonly name: string; readonly email: string },
): string {
  const t = textIn(locale);
  const accounts = known
    .map(
      ({ email, name }) =>
        `<form method="post" class="known"><input type="hidden" name="email" value="${escapeHtml(email)}"><button><b aria-hidden="true">${escapeHtml([...name][0]?.toUpperCase() ?? "")}</b><span>${escapeHtml(name)}<small>${escapeHtml(email)}</small></span></button></form>`,
    )
    .join("");
  const { name = "", email = "" } = refused ?? {};
  const form = `<form method="post">${refused ? `<div role="alert">${t("invalid")}</div>` : ""}<label>${t("name")}<input name="name" autocomplete="name" required maxlength="100" value="${escapeHtml(name)}"${known.length === 0 ? " autofocus" : ""}></label><label>${t("email")}<input name="email" type="email" autocomplete="email" required maxlength="200" value="${escapeHtml(email)}"></label><button>${t("continue")}</button></form>`;
  const other = accounts ? `<p class="or">${t("other")}</p>` : "";
  return page(locale, t("title"), `<p>${t("intro")}</p>${accounts}${other}${form}`);
}

export function donePage(locale: string, name: string): string {
  const t = textIn(locale);
  return page(locale, t("done_title", { name }), `<p>${t("done")}</p>`);
}

export function expiredPage(locale: string): string {
  const t = textIn(locale);
  return page(locale, t("expired_title"), `<p>${t("expired")}</p>`);
}
