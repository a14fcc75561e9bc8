/*
 * Runs the instance lock on real sockets in fresh temporary folders. This process plays the
 * starts; where an owner has to be closing, killed, hung or without a display, a spawned Node
 * process speaks the owner's side of the exchange. Each spawned owner prints "up" once it listens,
 * and its test waits for that before the first start. An `undefined` from `takeInstanceLock` means
 * that a running owner took the arguments, a lock that this start now listens itself.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { takeInstanceLock } from "./instance-lock.ts";

const folders: string[] = [];
const folder = () => {
  const made = mkdtempSync(join(tmpdir(), "orvane-lock-"));
  folders.push(made);
  return made;
};
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  // `splice(0)` empties the shared list as it hands it over. `force` matters where one folder lies
  // inside another that has just been removed.
  for (const made of folders.splice(0)) rmSync(made, { recursive: true, force: true });
});

// The long link passes the 64 KiB at which the owner stops collecting. The cut JSON doesn't parse,
// so `onOther` still runs, with an empty list.
test.each([
  ["hands over its arguments", "orvane-desktop://x", ["orvane-desktop://x"]],
  ["hands over no link that is too long", `orvane-desktop://${"x".repeat(500_000)}`, []],
])("a later start %s, and gets no lock", async (_name, link, heard) => {
  const dir = folder();
  const received = new Promise((resolve) => void takeInstanceLock(dir, [], resolve));
  await new Promise((resolve) => setTimeout(resolve, 20));
  // Takes about 1.5 seconds: the owner calls `onOther` at once but holds back "taken" for
  // `QUIT_COMES_MS`.
  expect(await takeInstanceLock(dir, [link], () => undefined)).toBeUndefined();
  expect(await received).toEqual(heard);
});

test("a start while the application closes waits for its end, and keeps its link", async () => {
  const dir = folder();
  const script = `const { createServer } = require("net");
    createServer({ allowHalfOpen: true }, (socket) => socket.resume().on("end", () => socket.end("closing")))
      .listen(${JSON.stringify(join(dir, "instance.sock"))}, () => console.log("up"))`;
  const owner = spawn(process.execPath, ["-e", script]);
  await once(owner.stdout, "data");
  const start = takeInstanceLock(dir, ["orvane-desktop://x"], () => undefined);
  // 200 ms covers several looks 30 ms apart, and stays far below the 15 seconds after which a
  // closing owner is given up.
  const early = new Promise((resolve) => setTimeout(resolve, 200, "waits"));
  expect(await Promise.race([start, early])).toBe("waits");
  owner.kill("SIGKILL");
  const lock = await start;
  expect(lock).toBeDefined();
  // The next one hears the same from us.
  lock?.close();
  const next = takeInstanceLock(dir, [], () => undefined);
  expect(await Promise.race([next, new Promise((r) => setTimeout(r, 200, "waits"))])).toBe("waits");
  // `close()` only changes the answer to "closing"; the server goes on listening in this process.
  // Removing the socket file stands in for the end of the process.
  rmSync(join(dir, "instance.sock"));
  await next;
});

test("a start that an application takes just before it quits goes on by itself", async () => {
  const dir = folder();
  // The owner puts the socket among the held ones before it calls `onOther`, so closing inside the
  // callback answers "closing" and not "taken".
  const first = await takeInstanceLock(dir, [], () => first?.close());
  const next = takeInstanceLock(dir, ["orvane-desktop://x"], () => undefined);
  await new Promise((resolve) => setTimeout(resolve, 100));
  rmSync(join(dir, "instance.sock"));
  expect(await next).toBeDefined();
});

test.runIf(process.platform === "linux")(
  "where the path is long, what others made in the shared folder keeps nobody from starting",
  async () => {
    vi.stubEnv("TMPDIR", folder());
    const shared = join(tmpdir(), `orvane-${process.getuid?.()}`);
    mkdirSync(shared);
    chmodSync(shared, 0o777);
    // 120 characters exceed `ADDRESS_LIMIT`, so the address goes through `/proc/self/fd` and the
    // shared folder stays empty.
    const dir = join(folder(), "long".repeat(30));
    mkdirSync(dir);
    expect(await takeInstanceLock(dir, [], () => undefined)).toBeDefined();
    expect(await takeInstanceLock(dir, [], () => undefined)).toBeUndefined();
    expect(readdirSync(shared)).toEqual([]);
  },
);

test("a socket whose owner was killed is no lock, and one of several starts takes its place", async () => {
  const dir = folder();
  const owner = spawn(process.execPath, [
    "-e",
    `require("net").createServer().listen(${JSON.stringify(join(dir, "instance.sock"))}, () => console.log("up"))`,
  ]);
  await once(owner.stdout, "data");
  owner.kill("SIGKILL");
  await once(owner, "exit");
  // Losers find the winner's new socket and are told "taken". A start removes a socket file only
  // while its change time is the one seen before.
  const starts = Array.from({ length: 4 }, () => takeInstanceLock(dir, [], () => undefined));
  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
});

test.skipIf(process.platform === "win32")(
  "an application that hangs holds up no later start",
  async () => {
    const dir = folder();
    // The endless loop blocks the event loop: connections still open, but no answer comes. After
    // `ANSWER_MS` the start kills the process named in `instance.pid`.
    const script = `require("net").createServer().listen("${join(dir, "instance.sock")}", () => {
      require("fs").writeFileSync("${join(dir, "instance.pid")}", String(process.pid));
      console.log("up");
      for (;;);
    })`;
    const owner = spawn(process.execPath, ["-e", script]);
    await once(owner.stdout, "data");
    expect(await takeInstanceLock(dir, [], () => undefined)).toBeDefined();
    // An exit already seen fires no second event, so `signalCode` is asked first.
    expect(owner.signalCode ?? (await once(owner, "exit"))[1]).toBe("SIGKILL");
  },
);

test.skipIf(process.platform === "win32")(
  "an application without a display gives way to a start that has one, and to no other",
  async () => {
    const said = vi.spyOn(console, "log").mockReturnValue();
    const dir = folder();
    // The 50 ms before each answer let the SIGTERM, sent on connecting, change it to "closing"
    // first.
    const script = `const { createServer } = require("net");
      const { writeFileSync } = require("fs");
      let answer = "taken";
      process.on("SIGTERM", () => {
        answer = "closing";
        setTimeout(() => process.exit(), 200);
      });
      const server = createServer({ allowHalfOpen: true }, (socket) =>
        socket.resume().on("end", () => setTimeout(() => socket.end(answer), 50)));
      server.listen("${join(dir, "instance.sock")}", () => {
        writeFileSync("${join(dir, "instance.pid")}", String(process.pid));
        const self = { folder: "/first", hasDisplay: false, processId: process.pid };
        writeFileSync("${join(dir, "instance.json")}", JSON.stringify(self));
        console.log("up");
      })`;
    const unseen = spawn(process.execPath, ["-e", script]);
    await once(unseen.stdout, "data");
    const start = (hasDisplay: boolean) =>
      takeInstanceLock(dir, [], () => undefined, { folder: "/second", hasDisplay });
    expect(await start(false)).toBeUndefined();
    expect(said).toHaveBeenCalledWith(expect.stringContaining("running, from /first. Quit it"));
    expect(await start(true)).toBeDefined();
    // Exit code 0 shows that it quit through its own SIGTERM handler and wasn't killed.
    expect(unseen.exitCode ?? (await once(unseen, "exit"))[0]).toBe(0);
    // The one in its place has windows, and stays.
    expect(await start(true)).toBeUndefined();
    // Both starts come from "/second", so the message names no folder.
    expect(said).toHaveBeenLastCalledWith("Orvane is already running.");
  },
);
