// What a tool was called with, read the same way for every connector: short values with
// their names in a fixed order, long texts, and files. What only steers the tool is left
// out.

import { cutText } from "@orvane/protocol/cut-text";
import { isValidTimeZone } from "@orvane/protocol/time-zones";
import { snakeKey } from "@orvane/protocol/tool-words";
import {
  formatDateRange,
  formatSingleDate,
  otherYear,
  type ParsedDate,
  parseDateArgument,
} from "./argument-dates.ts";
import { type FileLink, fileLinksOfArgument } from "./file-links.ts";
import { type BodyLink, looksLikeHtml, readHtmlBody } from "./html-body.ts";
import { EMAIL_CONNECTORS, isCalendarTool } from "./tool-names.ts";

/**
 * What a value comes down to before it is shown. "empty" is only a step on the way: valueRows
 * drops it, or turns it into a dash when the tool updates something, so finished rows hold a flag,
 * a text or JSON. Numbers count as texts, and so do lists that can be joined with commas.
 */
export type ArgumentValue =
  | { readonly kind: "empty" }
  | { readonly kind: "flag"; readonly on: boolean }
  | { readonly kind: "text"; readonly text: string }
  | { readonly kind: "data"; readonly json: string };

interface ArgumentRow {
  readonly name: string;
  readonly canonicalKey: string | null;
  readonly value: ArgumentValue;
  /** The value names people or accounts. */
  readonly isIdentity: boolean;
  /** Only of a date outside the present year: agents easily get the year wrong. */
  readonly year?: string | undefined;
}

export interface ArgumentBlock {
  readonly name: string;
  readonly canonicalKey: string | null;
  readonly text: string;
  readonly collapsedText: string;
  readonly collapsible: boolean;
  readonly links: readonly BodyLink[];
}

export interface ArgumentProjection {
  readonly rows: readonly ArgumentRow[];
  readonly blocks: readonly ArgumentBlock[];
  readonly attachments: readonly FileLink[];
}

/** The roles in the order in which they are shown, each with the names that it goes by. */
const argumentAliases: readonly (readonly [string, string])[] = [
  ["from", "sender from_email"],
  ["to", "recipient recipients recipient_email to_email to_emails"],
  ["cc", "cc_emails"],
  ["bcc", "bcc_emails"],
  ["subject", ""],
  ["title", "summary"],
  ["name", "file_name filename"],
  ["query", "q search_query keyword keywords"],
  ["time", ""],
  ["start", "start_time start_datetime start_date"],
  ["end", "end_time end_datetime end_date"],
  ["date", ""],
  ["due", "due_date"],
  ["timezone", "time_zone"],
  ["location", ""],
  ["folder", "folder_name parent_folder"],
  ["attendees", "attendee_emails"],
  ["reviewer", "reviewers requested_reviewers"],
  ["assignee", "assignees"],
  ["labels", "label"],
  ["description", ""],
  ["body", "message_body email_body"],
  ["content", "text message markdown_text"],
  ["calendar_account", ""],
  ["account", ""],
];

/**
 * Each name leads to its role, and the role to itself: "recipients" and "to" both give "to".
 * Without the trim, a role that has no other names would also enter the empty string as a name.
 */
const roleOf = new Map(
  argumentAliases.flatMap(([role, names]) =>
    `${role} ${names}`
      .trim()
      .split(" ")
      .map((name) => [name, role] as const),
  ),
);
const orderOf = new Map(argumentAliases.map(([role], index) => [role, index]));

export function argumentRole(key: string): string | null {
  return roleOf.get(snakeKey(key)) ?? null;
}

/**
 * What stands under these stays a row however long it is, and is never read as HTML, since
 * valueRows and isBlock both ask about identity first.
 */
const identityRoles = new Set(
  "from account calendar_account to cc bcc attendees reviewer assignee".split(" "),
);
export const LONG_TEXT_ROLES: readonly string[] = ["body", "content", "description"];
const accountRoles = ["calendar_account", "account"];
const dateRoles = ["start", "end", "date", "due", "time"];

interface FormatOptions {
  readonly connector?: string;
  readonly tool?: string;
  readonly accountName?: string;
  readonly locale?: string;
  readonly nowMs?: number;
  readonly viewerTimeZone?: string;
}

interface Candidate {
  readonly key: string;
  readonly role: string | null;
  readonly raw: unknown;
  readonly position: number;
}

interface PlacedRow extends ArgumentRow {
  readonly position: number;
  readonly links?: readonly BodyLink[];
}

/**
 * Arguments are first sorted into files and candidates, then a start and an end that can both be
 * read as dates become one range. The other candidates are tried as a date and, failing that, as a
 * plain value. The account comes after them, because accountRow has to see which rows are there
 * already. Only the sorted whole is split into rows and blocks.
 */
export function formatToolArguments(
  input: Readonly<Record<string, unknown>>,
  options: FormatOptions = {},
): ArgumentProjection {
  const { connector = "", tool = "", nowMs = Date.now(), accountName = "" } = options;
  const isCalendar = isCalendarTool(connector, tool);
  const isMail =
    EMAIL_CONNECTORS.includes(snakeKey(connector)) ||
    Object.keys(input).some((key) => ["to", "cc", "bcc"].includes(argumentRole(key) ?? ""));
  const isUpdate = updatingTool.test(snakeKey(tool));
  const { attachments, candidates } = sortArguments(input, isUpdate, nowMs);
  const zone = zoneArgument(input);
  const range = rangeOf(candidates, zone, isCalendar);
  const call: Call = {
    isUpdate,
    zone,
    nowMs,
    reader: { locale: options.locale ?? "en", timeZone: options.viewerTimeZone },
    isHtml: htmlTest(input, isMail || isCalendar),
  };
  // Compared as objects, so a second argument with the role "start" keeps a row of its own. The
  // start gives way to the range row and the end to nothing, or the same time would be said twice.
  const rows = candidates.flatMap((candidate) =>
    candidate === range?.startsAt
      ? [rangeRow(range, call)]
      : candidate === range?.endsAt
        ? []
        : (dateRow(candidate, call) ?? valueRows(candidate, call)),
  );
  const account = accountRow(accountName.trim(), rows, isMail, isCalendar);
  const all = [...rows, ...account].sort(
    (left, right) => rowOrder(left) - rowOrder(right) || left.position - right.position,
  );
  return {
    rows: all.filter((row) => !isBlock(row)).map(({ position: _position, ...row }) => row),
    blocks: all.filter(isBlock).map(blockOf),
    attachments,
  };
}

/** What the arguments of one call have in common. */
interface Call {
  readonly isUpdate: boolean;
  readonly zone: string | undefined;
  readonly nowMs: number;
  readonly reader: { readonly locale: string; readonly timeZone: string | undefined };
  readonly isHtml: (text: string) => boolean;
}

function sortArguments(input: Readonly<Record<string, unknown>>, isUpdate: boolean, nowMs: number) {
  const attachments: FileLink[] = [];
  const candidates: Candidate[] = [];
  for (const [position, [key, raw]] of Object.entries(input).entries()) {
    const isEmpty = raw === null || raw === "";
    if (raw === undefined || (isEmpty && !isUpdate) || isNoise(key, raw)) continue;
    const files = fileLinksOfArgument(key, raw, nowMs);
    if (files) attachments.push(...files);
    else candidates.push({ key, role: argumentRole(key), raw, position });
  }
  return { attachments, candidates };
}

/** Told that a text is no HTML, a tool sends its tags as they are written. */
function htmlTest(input: Readonly<Record<string, unknown>>, isForPeople: boolean): Call["isHtml"] {
  const declared = input.is_html ?? input.isHtml;
  // Elsewhere, "write <b>" is said in plain words.
  const canBeHtml = (text: string) => isForPeople || /^\s*</.test(text);
  // Only a real true or false settles it; the string "false" leaves the text itself to be looked
  // at. Outside mail and calendars a text has to begin with an opening angle bracket as well, so a
  // sentence that merely mentions a tag stays as it is.
  return (text) =>
    declared === true || (declared !== false && canBeHtml(text) && looksLikeHtml(text));
}

function rangeRow({ start, end, startsAt }: Range, { reader, nowMs }: Call): PlacedRow {
  const text = formatDateRange(start, end, reader);
  const year = otherYear([start, end], nowMs, reader);
  // Named "time" and not "start", so the range stands where a time argument would, ahead of single
  // dates.
  return {
    name: "time",
    canonicalKey: "time",
    ...textValue(text),
    year,
    position: startsAt.position,
  };
}

function dateRow(candidate: Candidate, call: Call): readonly PlacedRow[] | undefined {
  const { key, role, raw, position } = candidate;
  const { reader } = call;
  const date = parseDateArgument(raw, isDateLikeKey(key, role), call.zone);
  // Undefined, and not an empty list, hands the candidate on to valueRows through the ?? of the
  // caller.
  if (!date) return undefined;
  const year = otherYear([date], call.nowMs, reader);
  const said = textValue(formatSingleDate(date, reader));
  return [{ name: key, canonicalKey: role, position, ...said, year }];
}

function valueRows({ key, role, raw, position }: Candidate, call: Call): readonly PlacedRow[] {
  const row = { name: key, canonicalKey: role, position };
  const value = argumentValueOf(raw);
  // The dash goes without its role. An emptied body then stays a short row and becomes no block,
  // and an emptied "from" doesn't count as an account given in the call.
  if (value.kind === "empty")
    return call.isUpdate ? [{ ...row, canonicalKey: null, ...textValue("—") }] : [];
  const isIdentity = isIdentityValue(role, value);
  // Identity is asked first: a "content" that holds nothing but mail addresses is a list of
  // people, and stays a row.
  const isBody = !isIdentity && value.kind === "text" && LONG_TEXT_ROLES.includes(role ?? "");
  if (!isBody || !call.isHtml(value.text)) return [{ ...row, value, isIdentity }];
  const { text, links, hidesWords } = readHtmlBody(value.text);
  return [
    ...(text || links.length > 0 ? [{ ...row, ...textValue(text), links }] : []),
    // A yes is for all that is sent, also for what no mail program shows.
    ...(hidesWords
      ? [{ name: "HTML", canonicalKey: null, position, ...textValue(value.text) }]
      : []),
  ];
}

/** These empty what they are given nothing for: a yes is for that as well. */
const updatingTool = /(?:^|_)(?:update|patch|edit|modify|change|replace|overwrite|set)(?:_|$)/;

const textValue = (text: string) => ({ value: { kind: "text", text }, isIdentity: false }) as const;

/** How a text is written, and not what it says. */
const noiseKeys = ["is_html", "parse_mode", "mime_type", "content_type"];
/**
 * Only the usual values are noise, and the whole value has to match: a mime_type of "text/plain;
 * charset=utf-8" is left out, while one that isn't listed here gets its row.
 */
const usualNoise =
  /^(?:true|false|none|html|markdown(?:v2)?|text\/(?:html|plain|markdown|csv)(?:; ?charset=utf-8)?|image\/(?:png|jpeg|gif|webp|svg\+xml)|application\/(?:pdf|json|zip|octet-stream))$/i;
/** What these say when they say nothing. */
const defaults: Readonly<Record<string, readonly string[]>> = {
  user_id: ["me", "self"],
  calendar_id: ["primary"],
  send_updates: ["all", "none"],
};

function isNoise(key: string, value: unknown): boolean {
  const name = snakeKey(key);
  // Without hasOwn, an argument called "constructor" would find the one that objects inherit, and
  // the includes below would throw for a string value.
  const usual = Object.hasOwn(defaults, name) ? defaults[name] : undefined;
  return (
    (noiseKeys.includes(name) && usualNoise.test(String(value).trim())) ||
    (typeof value === "string" && usual?.includes(value.trim().toLowerCase()) === true)
  );
}

/**
 * The first valid zone wins. One that isn't valid is passed over here, but stays among the
 * candidates.
 */
function zoneArgument(input: Readonly<Record<string, unknown>>): string | undefined {
  const zones = Object.entries(input).flatMap(([key, value]) =>
    argumentRole(key) === "timezone" && typeof value === "string" && isValidTimeZone(value)
      ? [value.trim()]
      : [],
  );
  return zones[0];
}

function isDateLikeKey(key: string, role: string | null): boolean {
  const name = snakeKey(key);
  return (
    dateRoles.includes(role ?? "") ||
    name === "deadline" ||
    name === "timestamp" ||
    /_(?:at|date|time|datetime|deadline)$/i.test(key) ||
    /_(?:at|date|time|datetime|deadline)$/.test(name)
  );
}

/**
 * startsAt and endsAt are the candidates themselves, not copies: formatToolArguments finds them
 * again by identity. The end is the last day to be shown, which may be a day before the one in the
 * argument.
 */
interface Range {
  readonly startsAt: Candidate;
  readonly endsAt: Candidate;
  readonly start: ParsedDate;
  readonly end: ParsedDate;
}

const DAY_MS = 86_400_000;

function rangeOf(
  candidates: readonly Candidate[],
  zone: string | undefined,
  isCalendar: boolean,
): Range | undefined {
  // The first candidate of each role is taken. Unless both can be read as dates there is no range,
  // and each is shown by itself.
  const [startsAt, endsAt] = ["start", "end"].map((role) =>
    candidates.find((candidate) => candidate.role === role),
  );
  const [start, end] = [startsAt, endsAt].map(
    (candidate) => candidate && parseDateArgument(candidate.raw, true, zone),
  );
  if (!startsAt || !endsAt || !start || !end) return undefined;
  // Calendars name the day after the last one as the end.
  const isExclusive = isCalendar && start.allDay && end.allDay && end.date > start.date;
  // An all-day event from 3 May to 4 May is shown as 3 May alone. An end on the same day as the
  // start is kept, as it would otherwise fall before it.
  const last = isExclusive ? { ...end, date: new Date(end.date.getTime() - DAY_MS) } : end;
  return { startsAt, endsAt, start, end: last };
}

function argumentValueOf(value: unknown): ArgumentValue {
  if (value === null || value === undefined) return { kind: "empty" };
  if (typeof value === "boolean") return { kind: "flag", on: value };
  if (typeof value === "number") return { kind: "text", text: String(value) };
  if (typeof value === "string")
    return value.trim() === "" ? { kind: "empty" } : { kind: "text", text: value };
  if (Array.isArray(value)) {
    const isBlank = (item: unknown) => item === null || item === undefined || item === "";
    const items = value.filter((item) => !isBlank(item));
    if (items.length === 0) return { kind: "empty" };
    // What follows an empty cell of a row would seem to stand in that.
    const hasGap = value.slice(0, items.length).some(isBlank) && !items.every(isPerson);
    // A comma within one would make two of it, but for "Lee, Ann <ann@…>".
    const isOne = (item: string) => items.length === 1 || !item.includes(",") || isAddress(item);
    const isPlain = items.every((item) =>
      typeof item === "string" ? isOne(item) : ["number", "boolean"].includes(typeof item),
    );
    // Blanks after the last item do no harm: ["a", "b", ""] becomes "a, b". In ["a", "", "b"] the
    // first two places already hold a blank, so there is a gap. formatAddressList takes objects
    // alone, so strings that can't be joined end up as JSON, blanks included.
    const text = isPlain && !hasGap ? items.join(", ") : formatAddressList(items);
    if (text !== undefined) return { kind: "text", text };
  }
  return Object.keys(value).length === 0
    ? { kind: "empty" }
    : { kind: "data", json: JSON.stringify(value, null, 2) };
}

const addressKeys = ["email", "address", "name", "display_name"];

function formatAddressList(items: readonly unknown[]): string | undefined {
  const addresses = items.map(formatAddress);
  return addresses.every((address) => address !== undefined) ? addresses.join(", ") : undefined;
}

/** Undefined for whoever says more than a name and an address: a tool may read the rest. */
function formatAddress(item: unknown): string | undefined {
  if (typeof item !== "object" || item === null || Array.isArray(item)) return undefined;
  // Sets drop repeats: an email and an address that agree count once. Two different ones, or two
  // different names, give undefined, and the list is then shown as JSON with both in it.
  const addresses = new Set<string>();
  const names = new Set<string>();
  for (const [key, value] of Object.entries(item)) {
    const field = snakeKey(key);
    if (!addressKeys.includes(field)) return undefined;
    if (value === null || value === "") continue;
    if (typeof value !== "string") return undefined;
    (field === "email" || field === "address" ? addresses : names).add(value.trim());
  }
  const [address = "", otherAddress] = addresses;
  const [name, otherName] = names;
  if (address === "" || otherAddress !== undefined || otherName !== undefined) return undefined;
  return name && name !== address ? `${name} <${address}>` : address;
}

const LONGEST_ADDRESS = 320;
const mailAddress = /^(?:[^<>]*<\s*)?[^\s,;<>@]+@[^\s,;<>@]+\.[^\s,;<>@]+\s*>?$/;

/**
 * The length comes first, so that the pattern runs over 320 characters at the most. It takes a
 * bare address, or one in angle brackets after a name, commas in that name included.
 */
const isAddress = (text: string) => text.length <= LONGEST_ADDRESS && mailAddress.test(text);
const isPerson = (item: unknown) => typeof item === "string" && isAddress(item);

function isIdentityValue(role: string | null, value: ArgumentValue): boolean {
  if (value.kind !== "text") return false;
  if (identityRoles.has(role ?? "")) return true;
  // Without a fitting role, each piece has to be an address. A name with a comma before its
  // address, such as "Lee, Ann", is cut in two and fails on "Lee"; there only the role tells.
  const pieces = value.text
    .split(/[,;\n]/)
    .map((piece) => piece.trim())
    .filter((piece) => piece !== "");
  return pieces.length > 0 && pieces.every(isAddress);
}

/**
 * The account may follow a name in angle brackets. It has to come last and be spelt with the same
 * capitals; anything else counts as another account.
 */
const names = (text: string, account: string) =>
  text.trim() === account || text.trim().endsWith(`<${account}>`);

function accountRow(
  name: string,
  rows: readonly PlacedRow[],
  isMail: boolean,
  isCalendar: boolean,
): PlacedRow[] {
  const usual = isMail ? "from" : isCalendar ? "calendar_account" : "account";
  const given = rows.filter((row) => row.canonicalKey === usual);
  if (name === "" || given.some(({ value }) => value.kind === "text" && names(value.text, name)))
    return [];
  // Agents may write another one into their call, and the account is used all the same.
  const role = given.length > 0 ? "account" : usual;
  // The largest number keeps this account behind those that the call itself names, which share its
  // place in rowOrder.
  const position = role === "from" ? -1 : Number.MAX_SAFE_INTEGER;
  return [
    {
      name: role,
      canonicalKey: role,
      value: { kind: "text", text: name },
      isIdentity: true,
      position,
    },
  ];
}

/** Unknown names follow the known ones, and the account closes the list. */
function rowOrder({ canonicalKey }: ArgumentRow): number {
  // With 25 roles, unknown names get 25 and the two account roles 26, while the others keep their
  // own 0 to 22.
  if (canonicalKey === null) return argumentAliases.length;
  return accountRoles.includes(canonicalKey)
    ? argumentAliases.length + 1
    : (orderOf.get(canonicalKey) ?? 0);
}

const ROW_LENGTH = 100;

/**
 * A body, content or description is a block even if it is one word; any other text needs a line
 * break or more than 100 characters. JSON may have line breaks too, but stays a row, because only
 * texts can become blocks.
 */
function isBlock(row: PlacedRow): boolean {
  const { isIdentity, value, canonicalKey } = row;
  if (isIdentity || value.kind !== "text") return false;
  const { text } = value;
  return (
    LONG_TEXT_ROLES.includes(canonicalKey ?? "") || text.includes("\n") || text.length > ROW_LENGTH
  );
}

function blockOf({ name, canonicalKey, value, links = [] }: PlacedRow): ArgumentBlock {
  const text = value.kind === "text" ? value.text : "";
  const collapsedText = text.replace(/\n{2,}/g, "\n").trim();
  const lineCount = (of: string) => of.split("\n").length;
  // The last test looks at the full text: three lines with blank ones between them are five, and
  // collapse to three, yet there is still something to unfold.
  const collapsible =
    lineCount(collapsedText) > 4 || collapsedText.length > 140 || lineCount(text) > 4;
  return { name, canonicalKey, text, collapsedText, collapsible, links };
}

const SUMMARY_LENGTH = 120;

/** One line for a question that was answered. */
export function summarizeToolArguments(
  { rows, blocks, attachments }: ArgumentProjection,
  label: (key: string) => string,
): string {
  const texts = rows.flatMap((row) =>
    row.value.kind === "text" ? [{ row, text: row.value.text }] : [],
  );
  const others = texts.filter(
    ({ row }) => !["from", ...accountRoles].includes(row.canonicalKey ?? ""),
  );
  const facts = (others.length > 0 ? others : texts)
    .slice(0, 3)
    .map(({ row, text }) => `${label(row.canonicalKey ?? row.name)} ${text}`);
  const [block] = blocks;
  const firstLine = block?.collapsedText.split("\n").find((line) => line.trim() !== "");
  // Each step speaks only when the ones before it give nothing: up to three facts, the first line
  // of the first block, its first link, the file names, and at last the bare names of rows that
  // hold flags or JSON. The facts are not shortened here.
  return (
    facts.join(" · ") ||
    cutText(firstLine?.trim() ?? "", SUMMARY_LENGTH) ||
    block?.links[0]?.url.slice(0, SUMMARY_LENGTH) ||
    attachments.map(({ name }) => name).join(" · ") ||
    rows
      .slice(0, 3)
      .map((row) => label(row.canonicalKey ?? row.name))
      .join(" · ")
  );
}
