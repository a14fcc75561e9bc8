/*
 * Runs the font sources of a document in a page, from descriptors to faces in document.fonts. Most
 * tests build a SourceFonts, let ensure ask the sources and load files, then look at its names and
 * faces, at the addresses fetched and at the one warning that may come. Fetch is replaced where a
 * test has to count, fail or hold requests. Stylesheets that were read stay in a map of the module
 * across tests, so tests that need different answers use different addresses. Each SourceFonts
 * goes into a shared list, which is released before the mocks are restored.
 */
import packedCarlito from "@fontsource/carlito/files/carlito-latin-400-normal.woff?url";
import carlito from "@fontsource/carlito/files/carlito-latin-400-normal.woff2?url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { holdFace } from "./face-holds.ts";
import {
  type FontSourceDescriptor,
  fontCss,
  fontCssApi,
  fontFiles,
  fontResolver,
} from "./font-sources.ts";
import { coversAny, SourceFonts, sortedCodes } from "./source-fonts.ts";

const warn = vi.fn();
/**
 * Taken before any test replaces fetch. Calling globalThis.fetch from inside the mock would lead
 * back into the mock.
 */
const realFetch = globalThis.fetch;
let opened: SourceFonts[] = [];

beforeEach(() => {
  // One mock serves all tests, so afterEach resets it; otherwise a warning from one test would
  // count in the next.
  vi.spyOn(console, "warn").mockImplementation(warn);
  // A busy machine may take its time.
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => new AbortController().signal);
});
afterEach(() => {
  // A test may have released its fonts already. A second release finds the list of held faces
  // empty and does no harm.
  for (const fonts of opened) fonts.release();
  opened = [];
  warn.mockReset();
  vi.restoreAllMocks();
});

async function load(sources: readonly FontSourceDescriptor[], family: string, text = "abc") {
  const fonts = new SourceFonts(sources);
  // Listed before the first await, so the fonts are released even when ensure or a later check
  // fails.
  opened.push(fonts);
  await fonts.ensure([{ families: [family, "serif"], text }]);
  return fonts;
}

/** What a server on this machine answers to the addresses of these tests. */
function serve(answer: (url: string) => Response | Promise<Response>) {
  const asked: string[] = [];
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const url = String(input);
    if (!url.startsWith("http://fonts.test/")) return realFetch(input, init);
    asked.push(url);
    return answer(url);
  });
  return asked;
}

const sheet = (family: string) => `
  @font-face { font-family: "${family}"; src: url(${new URL(carlito, location.href)}) format("woff2"); unicode-range: U+0-FF; }
  @font-face { font-family: "${family}"; src: url(greek.woff2); unicode-range: U+370-3FF; }`;

test("a document has the faces of its sources, and they leave with it", async () => {
  const fonts = await load(
    [fontFiles({ faces: [{ family: "My Face", url: packedCarlito }] })],
    "My Face",
  );
  const name = fonts.names.get("my face")!;
  // The registered name goes in front of the family it belongs to; the generic serif stays as it
  // is.
  expect(fonts.rewriteFamilies('"My Face", serif')).toBe(`"${name}", "My Face", serif`);
  expect(fonts.metrics).toMatchObject([{ metrics: { winAscent: 1950 } }]);
  const has = () => [...document.fonts].some(({ family }) => family.includes(name));
  expect(has()).toBe(true);
  fonts.release();
  expect(has()).toBe(false);
});

test("only faces with characters of the text are fetched, by the stand-in's name too", async () => {
  const asked = serve((url) => new Response(url.endsWith("faces.css") ? sheet("Stand-in") : ""));
  const source = fontCss({
    url: "http://fonts.test/faces.css",
    substitutions: [{ for: "Real Face", use: "Stand-in" }],
  });
  const fonts = await load([source], "Real Face");
  expect(fonts.faces).toMatchObject([{ requestedFamily: "Real Face", weight: 400 }]);
  // The Greek file would show up here if it were fetched. The Latin one comes from the page's own
  // server and so isn't listed.
  expect(asked).toEqual(["http://fonts.test/faces.css"]);
  expect(warn).not.toHaveBeenCalled();
});

// Each row gives the answer and the start of the reason that the warning must show. The last body
// has 1048577 characters of one byte, one above the limit for stylesheets.
test.each<[string, () => Response | Promise<Response>, string]>([
  ["is down", () => Promise.reject(new TypeError("Failed to fetch")), "Failed to fetch"],
  ["has nothing", () => new Response("", { status: 404 }), "HTTP 404"],
  ["talks nonsense", () => new Response("<html>{{{"), "no usable @font-face rule"],
  [
    "never ends",
    () => new Response("a".repeat(2 ** 20 + 1)),
    "Font source limit exceeded (stylesheet)",
  ],
])("a server that %s costs the text nothing but its face", async (name, answer, reason) => {
  serve(answer);
  // The names are 7, 11, 14 and 10 characters long, so each row has an address of its own.
  const urlTemplate = `http://fonts.test/${name.length}?{family}`;
  const fonts = await load([fontCssApi({ urlTemplate })], "Nowhere");
  expect(fonts.faces).toEqual([]);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(`Nowhere (${reason}`));
});

test("text doesn't wait for a source that is slow", async () => {
  // The signal has ended before ensure begins. The check for installed families then falls back to
  // the whole list, so Nowhere stays wanted and is reported as timed out, though the resolver
  // never answers.
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => AbortSignal.abort());
  const never = fontResolver(() => new Promise(() => {}));
  const fonts = await load([never], "Nowhere");
  expect(fonts.names.size).toBe(0);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("Nowhere (timed out)"));
});

test("a service that answers with another family is asked for the next stand-in", async () => {
  serve((url) => new Response(sheet(url.endsWith("Third") ? "Third" : "Usual")));
  // The names are tried in the order First, Second, Third. The first two get a sheet for Usual,
  // whose faces don't match the family asked for; Third matches. The earlier failures are dropped
  // because one name succeeded.
  const substitutions = ["Second", "Third"].map((use) => ({ for: "First", use }));
  const urlTemplate = "http://fonts.test/other?{family}";
  const fonts = await load([fontCssApi({ urlTemplate, substitutions })], "First");
  expect(fonts.faces).toMatchObject([{ requestedFamily: "First" }]);
  expect(warn).not.toHaveBeenCalled();
  await load([fontCssApi({ urlTemplate })], "First");
  const reason = "First (no @font-face rule for First)";
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(reason));
});

test("documents whose sources say the same fetch a file once, also when the first one has closed", async () => {
  const asked = serve(() => realFetch(carlito));
  const face = { family: "Own", url: "http://fonts.test/own.woff2" };
  const open = (more = {}) => load([fontFiles({ faces: [face], ...more })], "Own");
  // Same-origin is the default that goes into the digest, so both spellings give one registered
  // name and share one fetch.
  const [first, second] = await Promise.all([open(), open({ credentials: "same-origin" })]);
  // The second document still holds the face, so the third finds it loaded.
  first.release();
  const third = await open();
  expect(asked).toHaveLength(1);
  expect(third.names.size).toBe(1);
  expect(third.names).toEqual(second.names);
  // Other credentials change the digest, and with it the name; the file is fetched again.
  const other = await open({ credentials: "omit" });
  expect(asked).toHaveLength(2);
  expect(other.names).not.toEqual(third.names);
});

test("a download goes on for whoever still waits, and ends with the last", async () => {
  const signals: (AbortSignal | null | undefined)[] = [];
  const face = { family: "Own", url: "http://fonts.test/own.woff2" };
  const source = fontFiles({ faces: [face] });
  vi.spyOn(globalThis, "fetch").mockImplementation((_url, init) => {
    signals.push(init?.signal);
    // Never resolves, and rejects only on abort, so the download is still running at both
    // releases.
    return new Promise((_, reject) => init?.signal?.addEventListener("abort", reject));
  });
  const [first, second] = [1, 2].map(() => holdFace(face, "own", source));
  first!.release();
  // A single entry shows that two holds under one name made one request; false shows that it
  // outlives the first release.
  expect(signals.map((signal) => signal?.aborted)).toEqual([false]);
  second!.release();
  expect(signals.map((signal) => signal?.aborted)).toEqual([true]);
  await expect(second!.loaded).rejects.toBeDefined();
});

test("a function of the page is asked once for all families", async () => {
  const resolver = vi.fn(() => [{ family: "One", url: new URL(carlito, location.href).href }]);
  const fonts = new SourceFonts([fontResolver(resolver)]);
  opened.push(fonts);
  await fonts.ensure([{ families: ["One", "Two"], text: "a" }]);
  // The call to the resolver is put off by a microtask, and both families join the same question
  // before it runs. The letter a lies below the characters that call for fallback families, so
  // that list is empty.
  expect(resolver).toHaveBeenCalledExactlyOnceWith(
    { authoredFamilies: ["One", "Two"], fallbackFamilies: [] },
    { signal: expect.any(AbortSignal) },
  );
  expect([...fonts.names.keys()]).toEqual(["one"]);
});

test("a Korean text that quotes Chinese asks for the fonts of both", async () => {
  const resolver = vi.fn(() => []);
  const fonts = new SourceFonts([fontResolver(resolver)]);
  opened.push(fonts);
  const korean = { families: ["One"], text: "한글 漢字" };
  // The needs are merged by family, so One is asked for once with the characters of both texts.
  // The language tc of the second need adds the TC families behind the KR ones.
  await fonts.ensure([korean, { families: ["One"], text: "漢字", cjkLanguage: "tc" }]);
  const of = (language: string) => [`Noto Sans ${language}`, `Noto Serif ${language}`];
  expect(resolver).toHaveBeenCalledExactlyOnceWith(
    { authoredFamilies: ["One"], fallbackFamilies: [...of("KR"), ...of("TC")] },
    expect.anything(),
  );
});

test("of all families together six files are fetched at once", async () => {
  let running = 0;
  let most = 0;
  const asked = serve(async () => {
    running += 1;
    most = Math.max(most, running);
    // Giving way to a timer lets other requests start before this one ends; without it the peak
    // could stay below the real limit.
    await new Promise((resolve) => setTimeout(resolve));
    running -= 1;
    return new Response(null, { status: 404 });
  });
  const faces = ["One", "Two"].flatMap((family) =>
    Array.from({ length: 8 }, (_, file) => ({ family, url: `http://fonts.test/${family}${file}` })),
  );
  const fonts = new SourceFonts([fontFiles({ faces })]);
  opened.push(fonts);
  await fonts.ensure([{ families: ["One", "Two"], text: "a" }]);
  // Two families with eight files each make 16 requests. None states a range, so all are needed,
  // and a 404 for one doesn't stop the rest. The peak of 6 is counted across both families.
  expect([asked.length, most]).toEqual([16, 6]);
});

test("signs that few fonts have are drawn in a family for them, behind all others", async () => {
  const sans = { family: "Noto Sans TC", url: carlito };
  const fonts = new SourceFonts([
    fontFiles({ faces: [sans, { ...sans, family: "Noto Sans JP" }] }),
  ]);
  opened.push(fonts);
  // The language passed here picks TC over JP for ideographs, so only one name is registered. The
  // faces state no range and count as covering any text, whatever is in the file.
  await fonts.ensure([{ families: ["Nowhere"], text: "漢字" }], "tc");
  const name = fonts.names.get("noto sans tc");
  expect(fonts.names.size).toBe(1);
  expect(fonts.rewriteFamilies('"Nowhere", serif')).toBe(`"Nowhere", serif, "${name}"`);
  expect(warn).not.toHaveBeenCalled();
});

test("a family for one script stands in as soon as some text is written in it", async () => {
  const source = fontFiles({
    faces: [{ family: "Stand-in", url: new URL(carlito, location.href).href }],
    substitutions: [{ for: "Traditional", use: "Stand-in", script: "arabic" }],
  });
  const resolver = vi.fn(() => []);
  const fonts = await load([fontResolver(resolver), source], "Traditional");
  await fonts.ensure([{ families: ["Traditional"], text: "later" }]);
  expect(fonts.names.size).toBe(0);
  expect(resolver).toHaveBeenCalledTimes(1);
  await fonts.ensure([{ families: ["Traditional"], text: "سلام" }]);
  expect([...fonts.names.keys()]).toEqual(["traditional"]);
});

// The codes are 61, 62 and 63 in hex. U+41-5A misses, as the next code from 41 on is 61, but U+62
// hits. U+4?? means 400 to 4FF, above all three; U+6? means 60 to 6F and finds 61. No range covers
// everything.
test.each([
  [undefined, true],
  ["U+41-5A, U+62", true],
  ["U+4??", false],
  ["U+6?", true],
])("a face for %s has an a, b or c: %s", (range, expected) => {
  expect(coversAny(range, sortedCodes("cab"))).toBe(expected);
});
