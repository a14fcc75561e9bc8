// What the application costs while nobody touches it. People leave it open for weeks, on batteries:
// what counts there is how often it wakes the processor. On a busy machine both numbers only shrink.

import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { findChromium } from "../../../scripts/chromium.mjs";
import { startBrowser } from "../platform/chromium/browser-process.ts";
import type { Application } from "./application.ts";
import { say } from "./person.ts";
import { startSignedIn } from "./sign-in.ts";

/** In each second, by all processes of a program together. */
export interface Unrest {
  /** How often a thread that had rested went on. */
  readonly wakeUps: number;
  /**
   * Processor time in milliseconds: 1000 is one core kept busy throughout, and several cores can
   * come to more.
   */
  readonly workMs: number;
}

/**
 * Counts since the thread began, so they mean something only as the difference between two
 * readings.
 */
interface Thread {
  readonly rests: number;
  readonly workedNs: number;
}

const read = (path: string) => {
  try {
    return readFileSync(path, "utf8");
  } catch {
    // It has ended meanwhile.
    return "";
  }
};

/** The process and all that it started, as Linux knows them. */
function processesOf(root: number): number[] {
  // Maps each process of the machine to its parent. The pattern is greedy up to the last
  // parenthesis, so "12 (a) b) S 7" gives 7 though the name holds one itself.
  const parents = new Map<number, number>();
  for (const name of readdirSync("/proc")) {
    // The program's name comes before, in parentheses that it may hold itself.
    const [, parent] =
      /.*\) \S (\d+)/s.exec(/^\d+$/.test(name) ? read(`/proc/${name}/stat`) : "") ?? [];
    // Entries of /proc that aren't processes, such as meminfo, and processes that ended meanwhile
    // give no parent and are left out.
    if (parent) parents.set(Number(name), Number(parent));
  }
  // The list grows while it is walked, and for...of goes on to what was added. So children of
  // children are found too: with 5 started by 3 and 3 by the root, 3 is added first and then
  // brings in 5.
  const found = [root];
  for (const id of found)
    for (const [child, parent] of parents) if (parent === id) found.push(child);
  return found;
}

/**
 * Thread ids are unique across the processes that Linux shows here, so one map can hold the
 * threads of them all.
 */
function threadsOf(root: number): Map<string, Thread> {
  const threads = new Map<string, Thread>();
  for (const id of processesOf(root)) {
    const folder = `/proc/${id}/task`;
    for (const thread of names(folder)) {
      // A voluntary switch is a thread giving up the processor to wait for something. Each such
      // rest stands for one wake-up.
      const [, rests] =
        /^voluntary_ctxt_switches:\s+(\d+)/m.exec(read(`${folder}/${thread}/status`)) ?? [];
      // The first number in schedstat is the time spent on the processor, in nanoseconds.
      const [workedNs] = read(`${folder}/${thread}/schedstat`).split(" ");
      threads.set(thread, { rests: Number(rests), workedNs: Number(workedNs) });
    }
  }
  return threads;
}

/**
 * A process may end between being listed and being looked at; it then has no threads to count.
 */
function names(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/**
 * Reads the counters twice and gives the growth for each second. With 80 more rests after 2
 * seconds, wakeUps is 40.
 */
export async function watchIdle(root: number, seconds: number): Promise<Unrest> {
  const before = threadsOf(root);
  const since = performance.now();
  await pause(seconds * 1000);
  const after = threadsOf(root);
  // Divides by the time that really passed, since a busy machine may end the pause late.
  const passed = (performance.now() - since) / 1000;
  // Goes by the threads there at the end. One that began meanwhile counts from zero, and one that
  // has ended drops out with what it did.
  const sum = (fact: keyof Thread) =>
    [...after].reduce((all, [id, thread]) => all + thread[fact] - (before.get(id)?.[fact] ?? 0), 0);
  return { wakeUps: sum("rests") / passed, workMs: sum("workedNs") / 1e6 / passed };
}

const fixture = (path: string) =>
  readFileSync(new URL(`../../../packages/parsers/src/${path}`, import.meta.url), "base64");

/**
 * A single page of 300 by 400 points with nothing drawn on it.
 */
const page = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]>>endobj
trailer<</Root 1 0 R>>`;

/** Records a second of grey, in the page. */
const film = `new Promise(async (resolve) => {
  const canvas = Object.assign(document.createElement("canvas"), { width: 64, height: 48 });
  const brush = canvas.getContext("2d");
  const stream = canvas.captureStream();
  const recorder = new MediaRecorder(stream, { mimeType: "video/webm" });
  recorder.ondataavailable = async ({ data }) => resolve((await data.bytes()).toBase64());
  recorder.start();
  for (let shade = 0; shade < 250; shade += 10) {
    brush.fillStyle = "rgb(" + shade + " 0 0)";
    brush.fillRect(0, 0, 64, 48);
    await new Promise((next) => setTimeout(next, 40));
  }
  recorder.stop();
  for (const track of stream.getTracks()) track.stop();
})`;

/** Files by what they are called in the message that brings them. */
export async function sendFiles(
  app: Application,
  files: Readonly<Record<string, string>>,
): Promise<void> {
  // Uploads the files one by one, then names them in a single message as Markdown links. A file
  // stored under /f/1 becomes [plan.doc](/f/1?name=plan.doc). The host given to URL merely lets a
  // relative address be parsed; the path is what is kept.
  const links: string[] = [];
  for (const [name, data] of Object.entries(files)) {
    const file = JSON.stringify({ name, mimeType: "", data });
    const url = await app.evaluate<string>(
      `orvane.command("transfer.upload", ${file}).then(({ data }) => data.file_url)`,
    );
    links.push(`[${name}](${new URL(url, "https://x").pathname}?name=${name})`);
  }
  await say(app, links.join(" "));
  // The links come in one message, so the last of them stands for the rest.
  await app.until(linkTo(Object.keys(files).at(-1) ?? ""));
}

/**
 * Takes the last link with exactly this text, and yields undefined while there is none.
 */
const linkTo = (name: string) =>
  `[...document.querySelectorAll("a")].findLast(({ textContent }) => textContent === "${name}")`;

export async function openFile(app: Application, name: string): Promise<void> {
  // Looks and clicks in one expression. While the link is missing it yields undefined and until
  // asks again; once it is clicked, the element counts as true and the asking ends.
  await app.until(`(() => { const link = ${linkTo(name)}; link?.click(); return link; })()`);
}

/** By then, all that is made ready for the next file is there, and the caret has come to rest. */
const SETTLING_MS = 12_000;

/** Goes to each place where people leave it. */
export async function* compareIdle(seconds: number): AsyncGenerator<readonly [string, Unrest]> {
  // The measure to compare with: what the browser costs by itself, without the application.
  yield ["Chromium with an empty page", await watchBare(seconds)];
  const app = await startSignedIn();
  // Waits until no teammate is at work, then for things to settle, and measures after that.
  // Otherwise the tail of the last action would count as unrest.
  const watch = async (place: string) => {
    await app.until("!document.querySelector(\"[aria-label$='is working']\")");
    await pause(SETTLING_MS);
    return [place, await watchIdle(app.child.pid ?? 0, seconds)] as const;
  };
  // The places build on each other, so their order matters. Whoever reads the generator may also
  // stop early: leaving a for await loop runs the finally block, which ends the application.
  try {
    await sendFiles(app, {
      "plan.doc": fixture("doc/fixtures/plan.doc"),
      "sales.xls": fixture("xls/fixtures/sales.xls"),
      "plans.ppt": fixture("ppt/fixtures/plans.ppt"),
      "page.pdf": btoa(page),
      "film.webm": await app.evaluate<string>(film),
    });
    yield await watch("a conversation");
    for (const name of ["plan.doc", "sales.xls", "plans.ppt", "page.pdf"]) {
      await openFile(app, name);
      yield await watch(name);
    }
    // Closes the panel, to see whether anything of the four files goes on working after they are
    // gone from sight.
    await app.evaluate(
      `document.querySelector("[data-artifact-panel] [aria-label=Close]").click()`,
    );
    yield await watch("all files closed");
    await openFile(app, "film.webm");
    // Above 2 the video has data beyond its current picture. It is paused only then, so that a
    // loaded film is measured and not one still loading.
    await app.until("document.querySelector('video').readyState > 2");
    await app.evaluate("document.querySelector('video').pause()");
    yield await watch("film.webm, paused");
    await app.press("Escape");
    await say(app, "How did launch week go?");
    await app.until("document.body.innerText.includes('Sign-ups a day')");
    yield await watch("a chart in an answer");
  } finally {
    await app.discard();
  }
}

/**
 * Starts Chromium with a profile of its own and measures it after the same settling time as the
 * application, so that the two can be compared.
 */
async function watchBare(seconds: number): Promise<Unrest> {
  const profileDir = mkdtempSync(join(tmpdir(), "orvane-bare-"));
  const { connection, ended, processId } = await startBrowser({
    executable: findChromium() ?? "chromium",
    profileDir,
    headless: true,
    language: undefined,
    downloads: profileDir,
    bodyOrigins: "http://*.body.localhost:9",
    pageServer: undefined,
  });
  await connection.browser.call("Target.createTarget", { url: "data:text/html,x" });
  await pause(SETTLING_MS);
  const unrest = await watchIdle(processId, seconds);
  connection.browser.tell("Browser.close");
  // The profile can't go before the browser has ended. The retries cover files that its processes
  // still hold or write for a moment.
  await ended;
  rmSync(profileDir, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  return unrest;
}
