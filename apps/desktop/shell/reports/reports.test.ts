/*
 * Checks what leaves the computer in a crash report, what reaches the log, and what a person reads
 * when a start fails. Reports take the whole way through CrashReports and the Sentry client to a
 * local HTTP server, so the assertions see the bodies as sent. The other tests call the functions
 * directly or start the application on a memory host.
 */
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import type { ConsoleMessage } from "../../platform/host.ts";
import { MemoryHost } from "../../platform/memory-host.ts";
import { startApplication } from "../start/start-up.ts";
import { testFolder } from "../test-folder.ts";
import { limitedPageErrors } from "./capture-console.ts";
import { CrashReports } from "./crash-reports.ts";
import { scrubCrashText } from "./crash-text.ts";
import { tellOfFailure } from "./fatal-start.ts";

// The flood test fakes the clock and the test of a packaged build silences console.error; neither
// may reach the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  ['cannot open "Salary list.xlsx" now', "cannot open …"],
  ["GET /search?q=doctor failed", "GET /search…"],
  ["no such file /home/ada/notes.txt", "no such file ~/notes.txt"],
])("%s", (text, scrubbed) => expect(scrubCrashText(text, "/home/ada")).toBe(scrubbed));

/** What the makers are sent by then. */
async function reported(count: number, report: (reports: CrashReports) => void): Promise<string[]> {
  const sent: string[] = [];
  const server = createServer((request, response) => {
    let body = "";
    request.on("data", (chunk) => {
      body += chunk;
    });
    request.on("end", () => {
      sent.push(body);
      response.end("{}");
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const dsn = `http://key@127.0.0.1:${(server.address() as AddressInfo).port}/1`;
  // The working directory passes for the home folder, so that real paths in messages and stack
  // frames have something to be replaced.
  const reports = new CrashReports(
    { dsn, release: "orvane-desktop@1.0.0", environment: "prod" },
    process.cwd(),
  );
  reports.setUser("user-7");
  report(reports);
  // The count is exact: a report too many by the time of the check fails the test as well.
  await vi.waitFor(() => expect(sent).toHaveLength(count), 20_000);
  server.close();
  return sent;
}

test("a report tells what broke, and neither who nor where at home", async () => {
  const sent = await reported(3, (reports) => {
    reports.setLocale("ja");
    reports.reportFatal(new Error(`${process.cwd()}/notes is missing for "Ada"`));
    reports.reportPageFault({
      name: "TypeError",
      message: 'no row "Salaries"',
      stack: "TypeError: no row\n    at draw (https://orvane.localhost/assets/index.js:7:5)",
      componentStack: "at RowList",
    });
    // A record in place of an error takes the other branch of captureFatal, and its content must
    // go with the event's extra.
    reports.reportFatal({ content: "Dear Ada" });
  });
  // The message is cut at its first quote, so 'no row "Salaries"' arrives as "no row …".
  for (const part of ["TypeError", "no row …", "assets/index.js", "at RowList", "renderer"])
    expect(sent[1]).toContain(part);
  expect(sent[1]).not.toMatch(/Salaries|server_name/);
  expect(sent[0]).toContain('"id":"user-7"');
  for (const part of ["fatal", "app_locale", "~/notes is missing for …", "orvane-desktop@1.0.0"])
    expect(sent[0]).toContain(part);
  expect(sent.join()).not.toMatch(/Ada|server_name/);
  expect(sent[0]).not.toContain(process.cwd());
});

/**
 * Each entry hides private words elsewhere: in the message, in a line that poses as a stack frame,
 * in the error's name or code, in a function's name, or in a stack whose text no longer matches
 * the message.
 */
const failures: readonly (readonly [what: string, fail: () => void])[] = [
  ["a missing file", () => readFileSync("/tmp/Secret plan.docx")],
  ["a broken record", () => JSON.parse('Secret: "plan"')],
  ["a refused key", () => new Headers({ authorization: "Bearer sk-Secret\n plan" })],
  ["a duplicate", () => fail("UNIQUE constraint failed: Secret plan", { code: "SQLITE_FULL" })],
  ["several lines", () => fail("Dear Ann,\n    at Secret plan (/Secret.js:1:2)\nMeet at Secret")],
  ["another's name", () => fail("no", { name: "Secret plan", code: "Secret" })],
  ["a method by any name", () => ({ "Secret plan": fail })["Secret plan"]("no")],
  ["a text that has changed", () => fail("at Secret (/Secret.js:1:2)", { message: "no" })],
];
/**
 * The stack is written when the error is made, so facts assigned afterwards, such as another
 * message, leave the first text standing in it.
 */
function fail(text: string, facts = {}): never {
  throw Object.assign(new Error(text), facts);
}

test("what the core fails on stays here, however its error puts it", async () => {
  // Eight failures run twice each, yet eight reports are expected: both runs throw from the same
  // place, and the second is dropped as known.
  const sent = await reported(failures.length, (reports) => {
    for (const [, run] of failures)
      for (const _again of [1, 2])
        try {
          run();
        } catch (error) {
          reports.reportCoreFault(error as Error);
        }
  });
  expect(sent.join()).not.toMatch(/Secret|plan|Ann/);
  // The error's code stands in for its message, and the place in the code is still told.
  expect(sent[0]).toMatch(/"value":"ENOENT".*reports\.test\.ts/);
  expect(sent[3]).toContain("SQLITE_FULL");
  expect(sent.join()).toContain('"process":"core"');
});

test("a flood of page errors leaves thirty lines a minute, and their number", () => {
  vi.useFakeTimers();
  const lines: string[] = [];
  const hear = limitedPageErrors((level, text) => lines.push(`${level} ${text}`));
  const fault: ConsoleMessage = {
    level: "error",
    text: "x",
    source: "a.js",
    line: 3,
    mainFrame: true,
  };
  // Neither of these two counts towards the thirty: one comes from a frame inside the page, the
  // other is no error.
  hear({ ...fault, mainFrame: false });
  hear({ ...fault, level: "warn" });
  for (let count = 1; count <= 31; count += 1) hear(fault);
  expect(lines).toHaveLength(30);
  // Exactly a minute is enough to open a new window. No timer writes the number of skipped errors,
  // so it appears only when the next error comes: 31 heard, 30 written, 1 skipped.
  vi.advanceTimersByTime(60_000);
  hear(fault);
  expect(lines.slice(30)).toEqual([
    "warn 1 more renderer errors were not logged",
    "error x (a.js:3)",
  ]);
});

test("a packaged build without its core says so, in the system's language, and ends", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { paths } = new MemoryHost().app;
  const appData = testFolder();
  const host = new MemoryHost({ packaged: true, paths: { ...paths, appData } });
  host.languages = ["ja-JP"];
  // The start ends in the host's exit with code 1, which shows here as a rejection.
  await expect(startApplication(host)).rejects.toThrow("code 1");
  expect(host.errors).toMatchObject([{ title: expect.stringMatching(/Orvane.*[ぁ-ん]/) }]);
  const logs = join(appData, "app.orvane.desktop", "logs");
  const [name = ""] = readdirSync(logs);
  expect(readFileSync(join(logs, name), "utf8")).toMatch(
    /ERROR main: fatal startup error: .*core-thread/,
  );
});

// The longer SQLITE_CANTOPEN code matches by its beginning. The last code matches no known reason
// and gets the general text for a failed start.
test.each([
  ["STORE_NEWER", "Update Orvane"],
  ["SQLITE_FULL", "The disk is full"],
  ["SQLITE_CANTOPEN_ISDIR", "can't write to /data/v2"],
  ["BROWSER_DID_NOT_START", "It says: Missing X server"],
  ["ERR_DLOPEN_FAILED", "Reinstall Orvane"],
])("a start that ends with %s says: %s", (code, expected) => {
  const host = new MemoryHost();
  tellOfFailure(
    host,
    Object.assign(new Error("no"), { code, path: "/data/v2", reason: "Missing X server" }),
  );
  expect(host.errors).toMatchObject([{ body: expect.stringContaining(expected) }]);
});
