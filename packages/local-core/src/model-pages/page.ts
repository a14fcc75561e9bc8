// Where a person lends a model, and takes it back.

import type { LentServer } from "@orvane/model-servers";
import { knownServices } from "@orvane/model-servers/known-services";
import { translate } from "@orvane/protocol/i18n/messages";
import { escapeHtml, page, textsOf } from "../browser-pages/layout.ts";
import { modelTexts } from "./texts.ts";

/**
 * Turns the facts of a visit into the HTML of the lending page, and keeps no state between calls.
 * modelPage chooses between the layout after a model was lent and the one with the form in front,
 * and fills either from lendingForm and serverList. A note is shown in one place: fieldOf says
 * which field it belongs to, and wholeNote takes those that concern the file or a server taken
 * back.
 */
const textIn = textsOf(modelTexts);

/** Where the service stands in the form for a server that only the person knows. */
export const OWN = "own";
/**
 * Of 11 names, the first 8 are shown, followed by " + 3".
 */
const MOST_NAMES = 8;

/**
 * These words are also the keys under which the texts are looked up, so a new one needs a text in
 * modelTexts and a place in fieldOf or wholeNote.
 */
export type LendingNote =
  NonNullable<LentServer["trouble"]> | "no_service" | "unsaved" | "lent" | "taken_back";

/**
 * Its presence matters as well as its content: without it no field is marked as wrong, and the
 * answer to a form has status 200 instead of 422.
 */
export interface Typed {
  readonly service: string;
  readonly address: string;
  /** What stands for the key, which no page gives back. */
  readonly key: string;
}

export interface ModelPageFacts {
  readonly locale: string;
  readonly nonce: string;
  readonly servers: readonly LentServer[];
  /** The model that answers for all who have none of their own. */
  readonly thinking: string | undefined;
  /** The file that names the servers. */
  readonly path: string;
  readonly note?: LendingNote;
  /** What there was in the form that couldn't be lent. */
  readonly typed?: Typed;
}

export function modelPage({ locale, servers, thinking, note, ...facts }: ModelPageFacts): string {
  const t = textIn(locale);
  const isLent = note === "lent";
  // Servers found on this computer are told of in a line of their own. They are kept out of the
  // list, where each row has a way to take it back or names its setting.
  const here = servers.filter(({ from }) => from === "here");
  const found = here.length > 0 ? good(t("found_here", { models: namesOf(here) })) : "";
  const form = lendingForm(locale, facts, note);
  const others = servers.filter(({ from }) => from !== "here");
  const list = serverList(locale, others, thinking);
  // Once a model is lent, the form is folded away for another one, and the list comes before it.
  const body = isLent
    ? `<p role="status">${t("lent")}</p>${list}<details><summary>${t("another")}</summary>${form}</details>`
    : `<p>${t("intro")}</p>${wholeNote(locale, facts.path, note)}${found}${form}${list}`;
  return page(locale, translate(modelTexts, locale, isLent ? "lent_title" : "title"), body);
}

const good = (text: string) => `<div class="note good" role="status">${text}</div>`;

/** What is about no field. */
function wholeNote(locale: string, path: string, note: LendingNote | undefined): string {
  const t = textIn(locale);
  if (note === "taken_back") return good(t(note));
  // Other notes give nothing here, since lendingForm puts them beside a field or modelPage has a
  // layout for them.
  if (note !== "unreadable" && note !== "unsaved") return "";
  return `<div class="note" role="alert">${t(note, { path })}</div>`;
}

type Field = "service" | "address" | "key";

const aboutAddress: readonly LendingNote[] = ["no_address", "insecure", "unreachable", "empty"];

/**
 * A known service brings its own address, so trouble with it is told beside the choice:
 * "unreachable" gives "address" for OWN but "service" for a known one.
 */
function fieldOf(note: LendingNote, service: string): Field | undefined {
  if (note === "refused_key") return "key";
  if (aboutAddress.includes(note) && service === OWN) return "address";
  return note === "no_service" || aboutAddress.includes(note) ? "service" : undefined;
}

function lendingForm(
  locale: string,
  { nonce, typed }: Pick<ModelPageFacts, "nonce" | "typed">,
  note: LendingNote | undefined,
): string {
  const t = textIn(locale);
  const { service = "", address = "", key = "" } = typed ?? {};
  // A note alone marks nothing; there must also be typed values to correct.
  const wrong = note && typed && fieldOf(note, service);
  /** Label, hint and what is wrong are heard one by one. */
  const field = (name: Field, hint: string, control: (attributes: string) => string) => {
    const isWrong = name === wrong;
    const state = isWrong ? ' aria-invalid="true" autofocus' : "";
    const described = `aria-describedby="${name}-note"`;
    const said = isWrong ? `<small id="${name}-note" class="wrong">${t(note ?? "")}</small>` : "";
    // The message replaces the hint and takes over its id, so `aria-describedby` fits both. With
    // neither, the attribute is left out, as for the service before anything is wrong.
    const told = said || (hint && `<small id="${name}-note">${hint}</small>`);
    const attributes = `id="${name}" name="${name}"${told && ` ${described}`}${state}`;
    return `<div class="field ${name}"><label for="${name}">${t(name)}</label>${control(attributes)}${told}</div>`;
  };
  // Only the value is escaped here; the text goes in as it is, so callers escape names first.
  const option = (value: string, text: string) =>
    `<option value="${escapeHtml(value)}"${value === service ? " selected" : ""}>${text}</option>`;
  const services = knownServices.map(({ name }) => option(name, escapeHtml(name))).join("");
  const fields = [
    field(
      "service",
      "",
      (attributes) =>
        `<select ${attributes} required>${option("", t("choose"))}${services}${option(OWN, t("own"))}</select>`,
    ),
    field(
      "address",
      t("address_hint"),
      (attributes) =>
        `<input ${attributes} inputmode="url" autocomplete="off" spellcheck="false" maxlength="2000" value="${escapeHtml(address)}">`,
    ),
    // Browsers would fill in a key that they kept, though it was for another service.
    field(
      "key",
      t("key_hint"),
      (attributes) =>
        `<input ${attributes} type="password" autocomplete="new-password" maxlength="4000" value="${escapeHtml(key)}">`,
    ),
  ];
  // Whoever pastes another key is to replace the one that was refused.
  const select = `<script nonce="${nonce}">const key = document.getElementById("key"); key.focus(); key.select();</script>`;
  // The script follows the form because it looks up the key field as soon as it is read. It is
  // added only when the key was refused.
  return `<form method="post" class="lending">${fields.join("")}<button>${t("lend")}</button></form>${wrong === "key" ? select : ""}`;
}

function serverList(
  locale: string,
  servers: readonly LentServer[],
  thinking: string | undefined,
): string {
  // Without servers the whole section goes, heading and usual model included.
  if (servers.length === 0) return "";
  const t = textIn(locale);
  const rows = servers.map((server) => {
    const { name, url, from, trouble } = server;
    const shown = escapeHtml(name);
    // Trouble takes the place of the model names, so a row shows one or the other.
    const state = trouble
      ? `<small class="wrong">${t(trouble)}</small>`
      : `<small>${escapeHtml(namesOf([server]))}</small>`;
    // The hidden name and url are the pair by which the server is found again. `do` is sent by the
    // button and tells this form from the one for lending.
    const button = `<form method="post"><input type="hidden" name="name" value="${shown}"><input type="hidden" name="url" value="${escapeHtml(url)}"><button name="do" value="take_back" aria-label="${t("take_back")}: ${shown}">${t("take_back")}</button></form>`;
    // Only entries of the file can be taken back. For others, the variable that sets them is named
    // instead.
    const action = from === "file" ? button : "<small>ORVANE_MODELS_URL</small>";
    return `<li><span>${shown}${state}</span>${action}</li>`;
  });
  const usual = thinking ? `<small>${t("thinking", { model: thinking })}</small>` : "";
  return `<section class="list"><h2>${t("servers")}</h2><ul>${rows.join("")}</ul>${usual}</section>`;
}

/** Some services have hundreds. */
function namesOf(servers: readonly LentServer[]): string {
  // Only what follows the last slash is shown: "group/small" becomes "small".
  const names = servers.flatMap(({ models }) => models.map((name) => name.split("/").at(-1) ?? ""));
  const more = names.length - MOST_NAMES;
  return names.slice(0, MOST_NAMES).join(", ") + (more > 0 ? ` + ${more}` : "");
}

/**
 * Needs the locale alone, as an expired address leads to no visit whose facts could be shown.
 */
export function expiredPage(locale: string): string {
  const title = translate(modelTexts, locale, "expired_title");
  return page(locale, title, `<p>${textIn(locale)("expired")}</p>`);
}
