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
  vi.unstubAllEnvs();
  for (const made of folders.splice(0)) rmSync(made, { recursive: true, force: true });
});

test("a later start hands over its arguments and gets no lock", async () => {
  const dir = folder();
  const received = new Promise((resolve) => void takeInstanceLock(dir, [], resolve));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(await takeInstanceLock(dir, ["orvane-desktop://x"], () => undefined)).toBe(false);
  expect(await received).toEqual(["orvane-desktop://x"]);
});

test.runIf(process.platform === "linux")(
  "where the path is long, what others made in the shared folder keeps nobody from starting",
  async () => {
    vi.stubEnv("TMPDIR", folder());
    const shared = join(tmpdir(), `orvane-${process.getuid?.()}`);
    mkdirSync(shared);
    chmodSync(shared, 0o777);
    const dir = join(folder(), "long".repeat(30));
    mkdirSync(dir);
    expect(await takeInstanceLock(dir, [], () => undefined)).toBe(true);
    expect(await takeInstanceLock(dir, [], () => undefined)).toBe(false);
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
  const starts = Array.from({ length: 4 }, () => takeInstanceLock(dir, [], () => undefined));
  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
});

test.skipIf(process.platform === "win32")(
  "an application that hangs holds up no later start",
  async () => {
    const dir = folder();
    const script = `require("net").createServer().listen("${join(dir, "instance.sock")}", () => {
      require("fs").writeFileSync("${join(dir, "instance.pid")}", String(process.pid));
      console.log("up");
      for (;;);
    })`;
    const owner = spawn(process.execPath, ["-e", script]);
    await once(owner.stdout, "data");
    expect(await takeInstanceLock(dir, [], () => undefined)).toBe(true);
    expect(owner.signalCode ?? (await once(owner, "exit"))[1]).toBe("SIGKILL");
  },
);
