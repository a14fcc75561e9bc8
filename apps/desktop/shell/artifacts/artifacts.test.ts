/*
 * Checks how the shell opens, places, replaces and ends the views that show artifacts, and what
 * those views may load, open and save. Most tests start a shell with a fake host, call it over the
 * page's channels, and then fire events on the view or ask it for an answer as its page would. The
 * later tables need no shell: they check addresses, URLs, contents and file names directly. Time
 * is faked throughout, so that the order of views and the age of a click are exact.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import type { NetworkInterfaceInfo } from "node:os";
import { join } from "node:path";
import { isPrivateAddress, ownNetworks } from "@orvane/protocol/private-address";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestShell, type TestShellOptions } from "../test-shell.ts";
import { isValidArtifactContent } from "./content.ts";
import { pdfContentDisposition, pdfFileName } from "./pdf-name.ts";
import { checkArtifactUrl } from "./url-check.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const html = { kind: "html", html: "<p>made" };
const pdf = { kind: "pdf", mediaUrl: "/_media/files/1?name=Quarterly%20report" };

function startShell(options: TestShellOptions = {}) {
  const shell = createTestShell(options);
  const { page } = shell.openMain();
  // Gives back the view that the host opened last. When a slot keeps its view, that is the same
  // one as before, provided no other slot has opened one since.
  const open = async (slot: string, content: object = html) => {
    await page.call("artifact:open", [slot, content]);
    return shell.host.openedViews.at(-1)!;
  };
  // The slots whose views the page was told have ended, in the order of the messages.
  const stopped = () =>
    page.sent.filter(({ channel }) => channel === "artifact:stopped").map(({ data }) => data[0]);
  return { ...shell, page, open, stopped };
}

test("a fourth view stops the one that was shown longest ago, but none in sight", async () => {
  const { open, page, stopped, host } = startShell();
  const place = { x: 1, y: 2, width: 30, height: 40 };
  for (const slot of ["a", "b", "c"]) {
    await open(slot);
    await page.call("artifact:place", [slot, place]);
    // Only a stays in sight. It is the oldest, shown at 0 ms, yet b from 10 ms has to go, and c
    // from 20 ms may stay.
    if (slot !== "a") await page.call("artifact:place", [slot, null]);
    vi.advanceTimersByTime(10);
  }
  await open("d");
  expect(stopped()).toEqual(["b"]);
  expect(host.openedViews.map((view) => view.isClosed())).toEqual([false, true, false, false]);
});

test("a slot keeps its place, and loses its view when opened anew or closed", async () => {
  const { open, page } = startShell();
  const place = { x: 1, y: 2, width: 30, height: 40 };
  // The place is told before there is any view, and the slot holds it for the view to come.
  await page.call("artifact:place", ["a", place]);
  const first = await open("a");
  expect(first.placed).toEqual(place);
  const second = await open("a");
  expect([first.isClosed(), second.placed]).toEqual([true, place]);
  second.focused = true;
  page.focused = false;
  // A place without width counts as out of sight. The view had the keyboard, which goes back to
  // the page, as nobody could type into a hidden view.
  await page.call("artifact:place", ["a", { ...place, width: 0 }]);
  expect([second.placed, page.focused]).toEqual([null, true]);
  await page.call("artifact:close", ["a"]);
  expect(second.isClosed()).toBe(true);
});

test("a viewer that waits gets its document, and no view gives way to it", async () => {
  const media = { status: 200, contentType: "text/html", body: new Uint8Array([7]) };
  const { open, stopped, host } = startShell({ fetchMedia: async () => media });
  const viewer = { kind: "office", format: "xlsx", labels: {}, dark: false };
  const view = await open("ready", viewer);
  const url = `https://${view.options.host}/document`;
  // Not awaited yet: the viewer has no document, so the answer stays open until the same slot is
  // given a media URL.
  const answer = view.options.answer({ url, method: "GET", headers: new Headers() });
  // It shows whatever format comes, and hears which.
  await open("ready", { ...viewer, format: "pptx", mediaUrl: pdf.mediaUrl });
  expect(host.openedViews).toHaveLength(1);
  const { body, headers } = await answer;
  expect(body).toEqual(media.body);
  expect(new Headers(headers as [string, string][]).get("orvane-file-format")).toBe("pptx");

  // One in the other theme is another viewer.
  await open("light", viewer);
  await open("light", { ...viewer, dark: true, mediaUrl: pdf.mediaUrl });
  expect(host.openedViews.map((each) => each.isClosed())).toEqual([false, true, false]);

  // Two views are left by now, so this one is the third. The next would be a fourth, and a viewer
  // without a document isn't worth stopping another: it isn't opened at all.
  await open("idle", viewer);
  await open("unwanted", viewer);
  expect(host.openedViews).toHaveLength(4);
  await open("last");
  // A page with content does get room, and the viewer that still waits makes it, although others
  // were opened earlier. The view that was replaced for its theme isn't in this list, since its
  // slot never went without one.
  expect(stopped()).toEqual(["idle"]);
});

test("an empty view becomes a viewer, or shows a document at once", async () => {
  const media = { status: 200, contentType: "text/html", body: new Uint8Array([7]) };
  const { open, host } = startShell({ fetchMedia: async () => media });
  const viewer = { kind: "office", format: "xlsx", labels: {}, dark: false };
  const sheet = { ...viewer, mediaUrl: pdf.mediaUrl };
  // The document comes straight away, after a viewer in its own theme, or after one in the other
  // theme.
  for (const contents of [[sheet], [viewer, sheet], [{ ...viewer, dark: true }, sheet]]) {
    const view = await open("waits", { kind: "empty" });
    expect([view.isEmpty, view.loaded]).toEqual([true, []]);
    // Nobody waits for its page before the next one comes.
    await Promise.all(contents.map((content) => open("waits", content)));
    const shown = host.openedViews.at(-1)!;
    expect(shown.isEmpty).toBe(false);
    const url = `https://${shown.options.host}/document`;
    const { body } = await shown.options.answer({ url, method: "GET", headers: new Headers() });
    expect(body).toEqual(media.body);
    // Only a viewer in the other theme is of no use.
    expect(view.isClosed()).toBe(contents[0]?.dark === true);
  }
  // An empty view can turn into a viewer for documents, but a page of HTML needs a view of its
  // own.
  const view = await open("waits", { kind: "empty" });
  await open("waits", html);
  expect(view.isClosed()).toBe(true);
});

test("a document that failed is tried again for whoever comes to see it", async () => {
  const { open, page, stopped, host } = startShell();
  const office = { kind: "office", format: "docx", labels: {}, dark: false };
  // A width of 0 stands for a slot that is out of sight.
  const place = (slot: string, width: number) =>
    page.call("artifact:place", [slot, width ? { x: 0, y: 0, width, height: 9 } : null]);
  // Each row has a slot, its content, the path its page asks for, whether it is in sight by then,
  // and how many views are opened in all. Asking for /failed is how a viewer reports that it
  // couldn't show its document; from a page of HTML it means nothing.
  for (const [slot, content, path, isShownFirst, tries] of [
    ["shown", office, "/failed", true, 2],
    ["ahead", office, "/failed", false, 2],
    ["fine", office, "/document", true, 1],
    ["made", html, "/failed", true, 1],
  ] as const) {
    const before = host.openedViews.length;
    const view = await open(slot, { ...content, mediaUrl: pdf.mediaUrl });
    if (isShownFirst) await place(slot, 9);
    const url = `https://${view.options.host}${path}`;
    await view.options.answer({ url, method: "GET", headers: new Headers() });
    // A new size while it is in sight is no new visit, so the failed view stays, with its message.
    // Only being hidden and shown again opens another.
    if (isShownFirst) await place(slot, 8);
    expect(view.isClosed()).toBe(false);
    await place(slot, 0);
    await place(slot, 9);
    expect([slot, host.openedViews.length - before]).toEqual([slot, tries]);
    expect(host.openedViews.at(-1)!.placed).toMatchObject({ width: 9 });
    await page.call("artifact:close", [slot]);
  }
  // The page would take that for a view that was stopped in sight.
  expect(stopped()).toEqual([]);
});

test("a document that is opened again knows where it was left, and no other one does", async () => {
  const { open } = startShell();
  const office = { kind: "office", format: "docx", labels: {}, dark: false };
  // Asks as the viewer does. The query tells the shell a place to remember, and the answer is the
  // place known from an earlier opening, or 204 if there is none.
  const ask = async (slot: string, mediaUrl: string, query = "") => {
    const { options } = await open(slot, { ...office, mediaUrl });
    const url = `https://${options.host}/reading-place${query}`;
    const { status, body } = await options.answer({ url, method: "GET", headers: new Headers() });
    return status === 200 ? new TextDecoder().decode(body as Uint8Array) : status;
  };
  expect(await ask("a", "/_media/files/1", "?is=%7B%22unit%22%3A7%7D")).toBe(204);
  // Another slot finds the place, because it belongs to the document's media URL and not to the
  // slot.
  expect(await ask("b", "/_media/files/1")).toBe('{"unit":7}');
  expect(await ask("c", "/_media/files/2")).toBe(204);

  // A page of HTML doesn't report its place itself: the shell hears its view scroll, and scrolls
  // the next view with the same content.
  (await open("page")).scroll.fire(120);
  expect((await open("page")).scrolledTo).toBe(120);
  expect((await open("other", { ...html, html: "<p>other" })).scrolledTo).toBeUndefined();
});

test("a document stays open when the theme or the language changes", async () => {
  const { open, host } = startShell();
  const shown = { kind: "office", format: "docx", labels: {}, mediaUrl: pdf.mediaUrl };
  const view = await open("a", { ...shown, dark: false });
  await open("a", { ...shown, dark: true });
  expect(host.openedViews).toEqual([view]);
  await open("a", { ...shown, dark: true, labels: { lang: "es", find: "Buscar & más" } });
  expect(host.openedViews).toEqual([view]);
  // Dates and numbers stay those of the reader's country.
  expect(view.loaded[0]).toContain("region=en-GB");
  // Only the fragment changes, which doesn't load the page again. Each one tells everything that
  // differs from the first address, so the second repeats the dark theme along with the new
  // language.
  const later = ["dark=1", "lang=es&find=Buscar+%26+m%C3%A1s&dark=1"];
  expect(view.loaded.slice(1)).toEqual(later.map((told) => `${view.loaded[0]}#${told}`));
  // Another format needs another viewer, which a fragment can't bring.
  await open("a", { ...shown, dark: true, format: "pptx" });
  expect(view.isClosed()).toBe(true);
});

test("a page that loads again finds neither its views nor their places", async () => {
  const { open, page } = startShell();
  await page.call("artifact:place", ["a", { x: 1, y: 2, width: 30, height: 40 }]);
  const view = await open("a");
  // The page that has loaded knows nothing of its former slots, so the place given above must not
  // reach a new view of the same name.
  await page.load(page.url());
  expect(view.isClosed()).toBe(true);
  expect((await open("a")).placed).toBeNull();
});

test("a view that ended is gone, and its page hears of it", async () => {
  const { open, stopped } = startShell();
  const view = await open("a");
  view.gone.fire("memory");
  expect([view.isClosed(), stopped()]).toEqual([true, ["a"]]);
});

test("only a person's click opens a link, and only one", async () => {
  const { open, links } = startShell();
  const view = await open("a");
  const follow = () => view.link.fire("https://example.com/");
  follow();
  view.input.fire("mouseDown");
  // This link is refused for its protocol and doesn't use up the click: the one that follows 900
  // ms after the click still opens. The second after it finds the click spent, and the last comes
  // 1001 ms after a new click, which is too late.
  view.link.fire("http://example.com/");
  vi.advanceTimersByTime(900);
  follow();
  follow();
  view.input.fire("mouseDown");
  vi.advanceTimersByTime(1001);
  follow();
  expect(links).toEqual(["https://example.com/"]);
});

test.each([
  ["a PDF's link to a letter opens", pdf, 1],
  ["a page writes no letters", html, 0],
])("%s", async (_name, content, opened) => {
  const { open, links } = startShell();
  const view = await open("a", content);
  view.link.fire("mailto:ada@example.com");
  // Even a PDF needs the click first.
  expect(links).toEqual([]);
  view.input.fire("mouseDown");
  view.link.fire("mailto:ada@example.com");
  expect(links).toHaveLength(opened);
});

test("a page reaches nobody until its reader wants that, who hears of it once", async () => {
  const { open, page } = startShell();
  const ask = async (content: object) => {
    const { options } = await open("a", content);
    // Two requests at once, so that a notice for each of them would show up in the count.
    const tries = ["/font", "/library"].map((path) =>
      options.answer({ url: `https://127.0.0.1${path}`, method: "GET", headers: new Headers() }),
    );
    return (await Promise.all(tries)).map(({ body }) => Buffer.from(body as Uint8Array).toString());
  };
  const told = () => page.sent.filter(({ channel }) => channel === "artifact:outside");
  expect(await ask(html)).toEqual([" ", " "]);
  expect(told()).toHaveLength(1);
  // It gets as far as any page does, which isn't this machine.
  expect((await ask({ ...html, loadsOutside: true }))[0]).toMatch(/^blocked: /);
  expect(told()).toHaveLength(1);
});

test("saving a PDF goes through the shell, under the name that people know", async () => {
  const { open, downloads } = startShell();
  const view = await open("a", pdf);
  // Only the view's own root is the PDF. The name comes from the media URL's query and gets its
  // ending here, and the suggested "download" is ignored.
  const own = `https://${view.options.host}/`;
  for (const url of ["https://example.com/", `${own}other`, own])
    view.download.fire({ url, suggestedName: "download" });
  expect(downloads.map(({ fileName }) => fileName)).toEqual(["Quarterly report.pdf"]);
});

test("a viewer's program may load from its own site, whichever way it comes", async () => {
  const { open, dataDir } = startShell();
  writeFileSync(join(dataDir, "words.worker.js"), "program");
  const view = await open("a", { kind: "office", format: "docx", labels: {}, dark: false });
  const site = `https://${view.options.host}`;
  const { headers } = await view.options.answer({
    url: `${site}/words.worker.js`,
    method: "GET",
    headers: new Headers(),
  });
  // A worker that is loaded from a URL follows the policy of its own response, not the one of the
  // page that starts it.
  const policy = new Map(headers).get("Content-Security-Policy");
  expect(policy).toMatch(`default-src ${site};`);
  // It would mean the port over which a large program comes.
  expect(policy).not.toMatch("'self'");
});

test("a view's host serves its own content, and no other file", async () => {
  const body = new Uint8Array([1]);
  // The body is a single byte, but the range tells a total of 50 MiB and one byte. A PDF is passed
  // on in such parts, while an office document is refused for its total with 413.
  const media = { status: 206, contentType: "text/html", contentRange: "bytes 0-0/52428801", body };
  const { open, dataDir } = startShell({ fetchMedia: async () => media });
  mkdirSync(join(dataDir, "sandbox"));
  writeFileSync(join(dataDir, "sandbox", "office.html"), "viewer");
  writeFileSync(join(dataDir, "sandbox", "carlito.woff2"), "face");
  writeFileSync(join(dataDir, "core.db"), "secret");
  const ask = async (content: object, path: string) => {
    const view = await open("a", content);
    const url = `https://${view.options.host}${path}`;
    const { status, headers } = await view.options.answer({
      url,
      method: "GET",
      headers: new Headers(),
    });
    return [status, new Headers(headers.map((pair) => [...pair])).get("content-type")];
  };
  const office = {
    kind: "office",
    format: "docx",
    labels: {},
    dark: false,
    mediaUrl: pdf.mediaUrl,
  };
  expect(await ask(html, "/")).toEqual([200, "text/html; charset=utf-8"]);
  expect(await ask(html, "/other")).toEqual([404, null]);
  // The type follows from the kind of content. What the media answer claims, here text/html, would
  // let a file run as a page.
  expect(await ask(pdf, "/")).toEqual([206, "application/pdf"]);
  expect(await ask(office, "/document")).toEqual([413, null]);
  expect(await ask(office, "/sandbox/office.html")).toEqual([200, "text/html; charset=utf-8"]);
  expect(await ask(office, "/sandbox/carlito.woff2")).toEqual([200, "font/woff2"]);
  // This file does exist in the directory that the view's files come from, so 404 shows that being
  // there isn't enough.
  expect(await ask(office, "/core.db")).toEqual([404, null]);
  expect(await ask(office, "/..%2f..%2fetc/passwd.html")).toEqual([404, null]);
});

// The rows lie at the edges of reserved ranges, or hold an IPv4 address within an IPv6 one, which
// decides then. In 64:ff9b::a00:1 the hex a begins it with 10, so it is private; cb00 begins the
// other with 203, which is public. What can't be read as an address counts as private.
test.each([
  ["10.1.2.3", true],
  ["100.64.0.1", true],
  ["100.128.0.1", false],
  ["198.19.255.255", true],
  ["198.20.0.1", false],
  ["203.0.113.7", false],
  ["224.0.0.1", true],
  ["::", true],
  ["::1", true],
  ["::ffff:127.0.0.1", true],
  ["::ffff:203.0.113.7", false],
  ["::ffff:0:192.168.1.1", true],
  ["64:ff9b::a00:1", true],
  ["64:ff9b::cb00:7107", false],
  ["64:ff9b:1::1", true],
  ["2002:c0a8:101::", true],
  ["2002:cb00:710a::", false],
  ["2001:0:1::1", true],
  ["2001:db8::1", true],
  ["2606:4700::1111", false],
  ["3fff::1", false],
  ["fd12::1", true],
  ["fe80::1%eth0", true],
  ["fec0::1", true],
  ["ff02::1", true],
  ["no address", true],
])("%s is private: %s", (address, isPrivate) => expect(isPrivateAddress(address)).toBe(isPrivate));

test.each([
  ["203.0.113.9", true],
  ["203.0.114.9", false],
  ["2606:4700::1111", true],
  ["2606:4701::1111", false],
  ["198.51.100.1", true],
  ["198.51.100.2", false],
])("%s is a neighbour of this machine: %s", (address, isNeighbour) => {
  const at = (cidr: string, family: "IPv4" | "IPv6") =>
    ({ address: cidr.split("/")[0] ?? "", cidr, family, scopeid: 0 }) as NetworkInterfaceInfo;
  // A public address is a neighbour when it shares the network part of one of these: the first 24
  // bits for the wired IPv4, 64 for IPv6. A prefix of 0 would take in every address, so the tunnel
  // counts for its own address alone.
  const own = ownNetworks({
    wired: [at("203.0.113.7/24", "IPv4"), at("2606:4700::7/64", "IPv6")],
    tunnel: [at("198.51.100.1/0", "IPv4")],
  });
  expect(isPrivateAddress(address, own)).toBe(isNeighbour);
});

// 2130706433 is the loopback address written as one number, which URL parsing turns into the usual
// form. One private address among several is enough to refuse a name, and the reason tells which
// it was.
test.each([
  ["https://printer.local/", "forbidden_hostname"],
  ["https://localhost./", "forbidden_hostname"],
  ["https://[::1]/", "forbidden_hostname"],
  ["https://2130706433/", "forbidden_hostname"],
  ["http://example.com/", "forbidden_protocol:http:"],
  ["nonsense", "invalid_url"],
  ["https://mixed.example/", "dns_resolved_private_ip:10.0.0.1"],
  ["https://empty.example/", "dns_empty"],
  ["https://missing.example/", "dns_lookup_failed"],
  ["https://public.example/", { address: "203.0.113.7", family: 4 }],
  ["https://[2606:4700::1111]/", { address: "2606:4700::1111", family: 6 }],
])("%s", async (url, expected) => {
  const addresses: Readonly<Record<string, readonly string[]>> = {
    "mixed.example": ["203.0.113.7", "10.0.0.1"],
    "public.example": ["203.0.113.7"],
    "empty.example": [],
  };
  const result = await checkArtifactUrl(url, async (name) => {
    // A name that isn't listed fails as an unknown host does, which differs from a known one
    // without addresses.
    const known = addresses[name];
    if (!known) throw new Error("ENOTFOUND");
    return known.map((address) => ({ address, family: 4 }));
  });
  expect(result.allowed ? result.pinned : result.reason).toEqual(expected);
});

// A PDF may come as bytes alone, but a media path that climbs with ".." is refused, as is HTML
// without its text.
test.each([
  [{ kind: "pdf", bytes: new ArrayBuffer(1) }, true],
  [{ kind: "pdf", mediaUrl: "/_media/files/../x" }, false],
  [{ kind: "office", format: "doc", bytes: new ArrayBuffer(1), labels: {} }, false],
  [{ kind: "model3d", bytes: new ArrayBuffer(1) }, false],
  [{ kind: "html" }, false],
])("%j can be shown: %s", (content, valid) => expect(isValidArtifactContent(content)).toBe(valid));

// What stands before the last slash of either kind is dropped, and signs that file systems refuse
// become "_". A name of mere dots leaves nothing to use, and an ending in capitals isn't added a
// second time.
test.each([
  ["a/b\\Plan: B?", "Plan_ B_.pdf"],
  ["..", "document.pdf"],
  ["Übersicht (1).PDF", "Übersicht (1).PDF"],
])("a PDF named %s", (given, name) => expect(pdfFileName(given)).toBe(name));

test("a name beyond ASCII travels in both forms", () => {
  // The plain form replaces both the umlaut and the quote, which would end the value early, with
  // "_". The second form keeps them as UTF-8 in percent signs, and also encodes the brackets,
  // which encodeURIComponent would leave.
  expect(pdfContentDisposition('Ü"(1).pdf')).toBe(
    `inline; filename="__(1).pdf"; filename*=UTF-8''%C3%9C%22%281%29.pdf`,
  );
});
