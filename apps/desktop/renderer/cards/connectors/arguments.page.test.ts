/*
 * Checks that the raw arguments of a tool turn into rows, text blocks, links and attachments that
 * tell a person what a call would do. Many cases go through the helper shown, which flattens the
 * projection of formatToolArguments into a plain object for comparison. Others search the
 * serialised projection for a word that must turn up somewhere, or call the readers of tool names,
 * HTML bodies and file links directly. The cases share only constant fixtures and helpers, so they
 * can run in any order.
 */
import { humanizeKey, humanizeToolName } from "@orvane/protocol/tool-words";
import { expect, test } from "vitest";
import { formatToolArguments, summarizeToolArguments } from "./arguments.ts";
import { fileLinksOfArgument, parseFileLink } from "./file-links.ts";
import { readHtmlBody } from "./html-body.ts";
import { canonicalToolAction, isCalendarTool } from "./tool-names.ts";

// Columns: tool, connector, readable name, canonical action. The same words can mean two actions:
// "List messages" searches mails in Outlook but reads messages in Slack. Without a connector or a
// dot, "gmail_send_message" keeps its prefix and has no action.
test.each([
  ["gmail.gmail_send_message", "gmail", "Send message", "send_email"],
  ["outlook.outlook_list_messages", "", "List messages", "search_emails"],
  ["slack.list_messages", "slack", "List messages", "read_messages"],
  ["zoho_mail_send_message", "zoho_mail", "Send message", "send_email"],
  ["GOOGLECALENDAR_CREATE_EVENT", "googlecalendar", "Create event", "create_event"],
  ["gmail_send_message", "", "Gmail send message", undefined],
  ["gmail", "gmail", "Gmail", undefined],
  ["notion.createPage", "", "Create page", "create_page"],
])("%s of %s", (tool, connector, name, action) => {
  expect(humanizeToolName(tool, connector)).toBe(name);
  expect(canonicalToolAction(tool, connector)).toBe(action);
});

/**
 * Text values become plain strings, other kinds stay objects. Years, canonical keys and
 * attachments are dropped, so a case about those must call formatToolArguments itself. The key
 * blocks exists only if there are some, which lets toEqual prove that there are none.
 */
const shown = (input: object, options: object = {}) => {
  // A fixed viewer zone keeps the zone suffixes the same on each machine; a case may override it,
  // as its options are spread last.
  const all = { viewerTimeZone: "Europe/Paris", ...options };
  const { rows, blocks } = formatToolArguments(input as Record<string, unknown>, all);
  return {
    ...Object.fromEntries(
      rows.map(({ name, value }) => [name, "text" in value ? value.text : value]),
    ),
    ...(blocks.length > 0 && { blocks: blocks.map(({ name, text }) => `${name}: ${text}`) }),
  };
};

test("A mail shows who writes to whom, and its text without markup", () => {
  const input = {
    body: "<p>Hello <b>Ann</b></p>",
    is_html: true,
    recipient_email: "ann@a.example",
    subject: "Lunch",
    user_id: "me",
  };
  const options = { connector: "gmail", tool: "gmail_send_message", accountName: "me@b.example" };
  // Compared as entries because toEqual ignores the order of keys in an object. The body comes
  // first in the input and last here, and is_html and user_id get no row.
  expect(Object.entries(shown(input, options))).toEqual([
    ["from", "me@b.example"],
    ["recipient_email", "ann@a.example"],
    ["subject", "Lunch"],
    ["blocks", ["body: Hello Ann"]],
  ]);
  // Knows only canonical keys: "To" can appear in the summary only if recipient_email was resolved
  // to "to".
  const label = (key: string) => ({ to: "To", subject: "Subject" })[key] ?? key;
  expect(summarizeToolArguments(formatToolArguments(input, options), label)).toBe(
    "To ann@a.example · Subject Lunch",
  );
});

// If the sender's address is that of the account, one row is enough; if it differs, the account
// gets a row of its own.
test.each([
  ["Ann <ann@a.example>", { from: "Ann <ann@a.example>" }],
  ["boss@a.example", { from: "boss@a.example", account: "ann@a.example" }],
])("The account that is used shows, also in a mail that says it is from %s", (from, rows) => {
  expect(shown({ from }, { connector: "gmail", accountName: "ann@a.example" })).toEqual(rows);
});

test("Names in other scripts are neither those of the usual fields nor cut short", () => {
  const keys = ["件名", "сумма2", "título_final", "не_to", ""];
  const { rows } = formatToolArguments(Object.fromEntries(keys.map((key) => [key, "x"])));
  // The list also fixes the number of rows: even the empty key must keep its own. "не_to" must not
  // pass for "to" because of its ending.
  expect(rows.map(({ canonicalKey }) => canonicalKey)).toEqual(keys.map(() => null));
  expect(keys.map(humanizeKey)).toEqual(["件名", "Сумма2", "Título final", "Не to", ""]);
});

/**
 * The zone defaults to the viewer's in shown, so such a time is written without a suffix.
 */
const at = (dateTime: string, timeZone = "Europe/Paris") => ({ dateTime, timeZone });

// Start and end merge into one time row only if both can be read. With "soon" as the end they stay
// two rows, and February 30 stays the text it was.
test.each([
  [
    "one day",
    { start: at("2025-03-04T09:00:00"), end: at("2025-03-04T10:30:00") },
    { time: "Tue, Mar 4 09:00 – 10:30" },
  ],
  [
    "a zone that isn't the viewer's",
    {
      start_time: at("2025-03-04T09:00", "Asia/Tokyo"),
      end_time: at("2025-03-04T10:00", "Asia/Tokyo"),
    },
    { time: "Tue, Mar 4 09:00 – 10:00 (Asia/Tokyo)" },
  ],
  ["days", { start: "2025-03-04", end: "2025-03-05" }, { time: "Tue, Mar 4 – Wed, Mar 5" }],
  [
    "an end that can't be read",
    { start: "2025-03-04", end: "soon" },
    { start: "Tue, Mar 4", end: "soon" },
  ],
  ["a day that doesn't exist", { start: "2025-02-30T10:00" }, { start: "2025-02-30T10:00" }],
  ["a key that speaks of dates", { created_at: "2025-01-02" }, { created_at: "Thu, Jan 2" }],
  ["one that doesn't", { note: "2025-01-02" }, { note: "2025-01-02" }],
])("Dates: %s", (_name, input, expected) => {
  expect(shown(input)).toEqual(expected);
});

test("A date that isn't in this year says so", () => {
  // The clock is set to June 1, 2025 (months count from 0), so the expected years don't depend on
  // when the test runs.
  const yearsOf = (input: Record<string, string>) =>
    formatToolArguments(input, { nowMs: Date.UTC(2025, 5, 1) }).rows.map(({ year }) => year);
  // One undefined, not two: the pair has become a single row.
  expect(yearsOf({ start: "2025-03-04T09:00", end: "2025-03-04T10:00" })).toEqual([undefined]);
  expect(yearsOf({ start: "2024-12-31", end: "2025-01-01" })).toEqual(["2024 – 2025"]);
  expect(yearsOf({ due: "2024-03-04" })).toEqual(["2024"]);
});

test("A calendar's exclusive end shows as the last day", () => {
  // The same input reads "Tue, Mar 4 – Wed, Mar 5" in the table above, where no connector is
  // given. A calendar's end is exclusive, so March 5 goes back to March 4 and the range shrinks to
  // one day.
  const input = { start: "2025-03-04", end: "2025-03-05" };
  expect(shown(input, { connector: "googlecalendar" })).toEqual({ time: "Tue, Mar 4" });
  // The connector isn't a calendar by name here; the tool's action has to decide.
  expect(isCalendarTool("crm", "crm.insert_event")).toBe(true);
});

test("Lists of people read as names, other records as data, and long values as blocks", () => {
  // Note and subject sit on either side of the limit: 101 characters become a block, 100 stay a
  // row. The record with an id is no person, so it must stay data.
  const input = {
    attendees: [{ email: "a@a.example", name: "Ann" }, { email: "b@a.example" }],
    things: [{ email: "a@a.example", id: 1 }],
    tags: ["x", 2, ""],
    cc: ["", "eve@b.example"],
    to: ["Lee, Ann <ann@a.example>", "bo@a.example"],
    place: ["Paris, France"],
    note: "n".repeat(101),
    subject: "s".repeat(100),
  };
  expect(shown(input)).toMatchObject({
    attendees: "Ann <a@a.example>, b@a.example",
    things: { kind: "data" },
    tags: "x, 2",
    cc: "eve@b.example",
    to: "Lee, Ann <ann@a.example>, bo@a.example",
    place: "Paris, France",
    subject: input.subject,
    blocks: [`note: ${input.note}`],
  });
});

// Joining or choosing would mislead here: ["Red, green", "Blue"] would read as three labels, and
// of two addresses in one record only one would show. The raw JSON is expected instead.
test.each([
  [{ to: [{ email: "ann@a.example", address: "eve@b.example" }] }],
  [{ to: [{ address: "ann@a.example", email: ["eve@b.example"] }] }],
  [{ to: [{ email: "ann@a.example", Email: "eve@b.example" }] }],
  [{ start: { date: "2025-03-04", dateTime: "2025-04-05T10:00:00" } }],
  [{ labels: ["Red, green", "Blue"] }],
  [{ values: ["Lunch", "", 12] }],
])("Of two things that a tool may read, none hides behind the other: %j", (input) => {
  const [field] = Object.values(shown(input));
  expect(field).toEqual({ kind: "data", json: JSON.stringify(Object.values(input)[0], null, 2) });
});

test("A body's links are all listed, each once, also those that don't show", () => {
  // Mixes double, single and missing quotes, an escaped ampersand and a tag that is never closed.
  // The cid picture lies within the mail itself and isn't expected in the list.
  const html = `<a href="https://a.example/?x=1&amp;y=2">Pay <b>now</b></a>
    <a href='https://b.example'>https://b.example</a>
    <img src="cid:logo"><img srcset="https://c.example/1 1x, https://c.example/2 2x">
    <form action=https://d.example></form><div style="background:url(https://e.example/i)">`;
  // The second link has no text, since its text only repeats the address.
  expect(readHtmlBody(html).links).toEqual([
    { kind: "link", url: "https://a.example/?x=1&y=2", text: "Pay now" },
    { kind: "link", url: "https://b.example" },
    { kind: "image", url: "https://c.example/1" },
    { kind: "image", url: "https://c.example/2" },
    { kind: "form", url: "https://d.example" },
    { kind: "style", url: "https://e.example/i" },
  ]);
});

test("HTML becomes text, and what was escaped stays escaped once", () => {
  // "&amp;lt;" has to be decoded once, to "&lt;"; a second pass would turn it into "<".
  const list = "<ul><li> one</li><li>two</li></ul><p>a &amp;lt;</p><p>b</p>";
  expect(readHtmlBody(list).text).toBe("• one\n\n• two\na &lt;\n\nb");
});

// Each snippet tempts a simple reader to skip too much. In HTML "<!-->" and "--!>" both end a
// comment, so a search for the next "-->" would swallow the visible word.
test.each([
  ["an element that begins like another", "<head-x>hidden</head-x>"],
  ["a style that isn't one", "<style-x>hidden</style-x>"],
  ["a comment that ends at once", "<!--> hidden <!-- -->"],
  ["a comment that ends oddly", "<!-- x --!> hidden <!-- -->"],
  ["a style within an attribute", '<p title="<style>">hidden<p title="</style>">'],
  ["a style that hides", '<p style="display:none">hidden</p>'],
  ["a field", '<input value="hidden">'],
  ["a picture that isn't shown", '<img alt="hidden">'],
])("Nothing hides from who allows a mail: text in %s", (_name, html) => {
  expect(readHtmlBody(`<p>Dear Ann</p>${html}`).text).toContain("hidden");
});

// Browsers follow all of these: a slash can separate attributes, "&#40;" stands for a bracket, and
// "\75 " in CSS for the letter u, which makes "url".
test.each([
  ["a broken attribute", '<a " href="https://evil.example/">x</a>'],
  ["a stroke for a blank", "<a/href=https://evil.example/>x</a>"],
  ["a picture written so", "<img/src=https://evil.example/>"],
  ["a style with references", '<p style="background:url&#40;https://evil.example/)">'],
  ["a style with escapes", '<p style="background:\\75 rl(https://evil.example/)">'],
  ["the base of all links", '<base href="https://evil.example/"><a href="/pay">x</a>'],
])("Nothing hides from who allows a mail: an address in %s", (_name, html) => {
  // Checked with toContain, as a snippet may yield other links too, such as the "/pay" beside the
  // base.
  const urls = readHtmlBody(html).links.map(({ url }) => url);
  expect(urls).toContain("https://evil.example/");
});

const file = { url: "https://a.example/f.png", name: "f" };
// None of these words would be seen in the displayed mail, date or file, yet they are sent along
// with it. It doesn't matter where in the projection the word turns up, only that it does.
test.each([
  ["a comment", { body: "<p>Hi</p><!-- secret -->" }],
  ["nothing but a comment", { body: "<p></p><!-- secret -->" }],
  ["a script", { body: "<p>Hi</p><script>secret</script>" }],
  ["a title", { body: '<p title="secret">Hi</p>' }],
  ["a hidden field", { body: '<p>Hi</p><input type="hidden" value="secret">' }],
  ["a style", { body: '<p style="--x: secret">Hi</p>' }],
  ["a style that is none", { body: '<p style="color: secret">Hi</p>' }],
  ["the name of a class", { body: '<p class="secret">Hi</p>' }],
  ["the name of an attribute", { body: "<p the-secret>Hi</p>" }],
  ["the name of an element", { body: "<p>Hi</p><secret></secret>" }],
  ["a closing tag", { body: '<p>Hi</p x="secret">' }],
  ["a closing tag of nothing", { body: "<p>Hi</p></secret>" }],
  ["an attribute that comes again", { body: '<p align="left" align="secret">Hi</p>' }],
  ["an element out of place", { body: '<p>Hi</p><td title="secret">' }],
  ["a tag that doesn't end", { body: "<p>Hi</p><p secret" }],
  ["a type of document", { body: "<!doctype secret><p>Hi</p>" }],
  ["how a text is written", { note: "Hi", content_type: "secret" }],
  ["a zone that is none", { start: { dateTime: "2025-03-04T09:00", timeZone: "secret" } }],
  ["what else a file has", { file: { ...file, note: "secret" } }],
  ["a file's second name", { file: { ...file, filename: "secret" } }],
])("A yes is for all that is sent: %s shows", (_name, input) => {
  expect(JSON.stringify(formatToolArguments(input))).toContain("secret");
});

test("What a change empties is told; what a new thing is made without isn't", () => {
  // An empty text, an empty list and null are treated alike: left out when something is created,
  // shown as "—" when something is updated.
  const input = { title: "Tea", description: "", attendees: [], location: null };
  expect(shown(input, { tool: "create_event" })).toEqual({ title: "Tea" });
  const emptied = { title: "Tea", description: "—", attendees: "—", location: "—" };
  expect(shown(input, { tool: "calendar.update_event" })).toEqual(emptied);
});

test("The text of a link is never cut within a character", () => {
  // The emoji takes two UTF-16 units, at positions 120 and 121. A cut at 120 would keep half of
  // it, so the text has to end at 119.
  const body = `<a href="https://a.example">${"a".repeat(119)}😀 and more</a>`;
  expect(readHtmlBody(body).links[0]?.text).toBe("a".repeat(119));
});

test("A mail that is sent as plain text shows its marks, as its readers will see them", () => {
  const body = "Hi <b>Ann</b> &amp; Bo";
  expect(shown({ body, is_html: false })).toEqual({ blocks: [`body: ${body}`] });
  // No flag says how this body is written. Its tags are partly in Markdown code, and the whole
  // must stay as typed.
  const issue = "Write `<b>` <br> in place of\n```\n<i>\n```";
  expect(shown({ to: "a", body: issue })).toMatchObject({ blocks: [`body: ${issue}`] });
  const tip = "Write <b>";
  expect(shown({ body: tip }, { connector: "chat" })).toEqual({ blocks: [`body: ${tip}`] });
});

// The counterpart to the table of secrets: common styles, a doctype, a stray cell and an embedded
// picture must not add any notes, or readers would learn to overlook them.
test("An honest mail shows as text alone", () => {
  const body =
    '<div style="color: #333; margin: 0 auto"><p align="left">Hi</p><br><b>Ann</b></div>';
  expect(shown({ body, content_type: "text/html" })).toEqual({ blocks: ["body: Hi\n\nAnn"] });
  const whole =
    '<!DOCTYPE html><html><head><meta charset="utf-8"></head><body><td>Caf&eacute; &amp; &#8217;Bo&rsquo;</td><IMG alt="" SRC="cid:a"></body></html>';
  expect(shown({ body: whole })).toEqual({ blocks: ["body: Café & ’Bo’"] });
  // A size is an expected extra, so the record still counts as a file.
  const sized = { file: { ...file, size: 12 } };
  expect(formatToolArguments(sized).attachments).toMatchObject([{ name: "f" }]);
});

// Pieces that open something and don't finish it, or nearly match a pattern. Repeated, they would
// make a reader that rescans from each start take quadratic time or worse.
test.each([
  "<a ",
  "<a aaaa ",
  "<p>  ",
  "x@......@",
  "<b>",
  "url(",
  "&#1",
  "<!--",
  "\n ",
  "@import ",
])("A long argument of %j holds nobody up", (piece) => {
  // About 100,000 characters for each piece; repeat drops the fraction of the count. The text goes
  // in both as body and as note, so that more than one path is timed.
  const body = `<p>${piece.repeat(100_000 / piece.length)}`;
  const started = performance.now();
  formatToolArguments({ body, note: body });
  // A wide limit that a slow machine keeps too; only runaway growth breaks it.
  expect(performance.now() - started).toBeLessThan(10_000);
});

// Compared with toMatchObject, so a row names only the properties it is about. A path with ".."
// and an address with a user name before the host must not count as internal, however familiar the
// rest looks. In the last row the file name is encoded twice: "%25C3%25AF" becomes "%C3%AF", then
// "ï", and it wins over the name parameter.
test.each([
  [
    "/api/app/files/ws/w1/report.pdf",
    {
      name: "report.pdf",
      isInternal: true,
      previewUrl: "/api/app/files/ws/w1/report.pdf?name=report.pdf",
    },
  ],
  [
    "/api/app/files/ws/w1/x?name=a.txt",
    { name: "a.txt", previewUrl: "/api/app/files/ws/w1/x?name=a.txt" },
  ],
  ["/api/app/files/../secret", { isInternal: false, host: null }],
  [
    "https://orvane.app/uploads/group/g1/f.png",
    { isInternal: true, previewUrl: "/api/app/files/uploads/group/g1/f.png?name=f.png" },
  ],
  ["https://a.example/uploads/group/g1/f.png", { isInternal: false, host: "a.example" }],
  ["https://me@orvane.app/f.png", { isInternal: false, host: "orvane.app" }],
  [
    "https://a.example/x?response-content-disposition=attachment;filename*=UTF-8''na%25C3%25AFve.txt&name=b",
    { name: "naïve.txt", ext: "txt" },
  ],
])("The file behind %s", (url, expected) => {
  expect(parseFileLink(url)).toMatchObject(expected);
});

test("An address expires on the second, and what isn't all files is none", () => {
  // Signed at midnight for 3600 seconds: still valid at 00:59:59, expired at 01:00:00 exactly.
  const url = "https://a.example/f?X-Amz-Date=20250101T000000Z&X-Amz-Expires=3600";
  expect(parseFileLink(url, Date.UTC(2025, 0, 1, 0, 59, 59))?.expired).toBe(false);
  expect(parseFileLink(url, Date.UTC(2025, 0, 1, 1))?.expired).toBe(true);
  // One entry that is no address makes the whole list no files, so "report.pdf" can't get lost
  // beside a chip.
  expect(fileLinksOfArgument("attachments", [url, "report.pdf"])).toBeUndefined();
  expect(fileLinksOfArgument("page", "https://a.example/about")).toBeUndefined();
});
