import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { expect, test, vi } from "vitest";
import x11, { type XClient } from "x11";
import { X11Keys } from "./x11-keys.ts";

const hasServer = spawnSync("Xvfb", ["-help"]).error === undefined;
const CONTROL = 37;
const SHIFT = 50;
const SPACE = 65;
const repeats = ["-ardelay", "40", "-arinterval", "20"];

/** Holds these keys of the server's own keyboard until it has repeated the last one. */
async function hold(client: XClient, ...keys: readonly number[]): Promise<void> {
  const keyboard = await new Promise<{
    FakeInput(type: number, key: number, time: number, window: number, x: number, y: number): void;
  }>((resolve, reject) =>
    client.require("xtest", (error, found) => (error ? reject(error) : resolve(found))),
  );
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  for (const key of keys) keyboard.FakeInput(2, key, 0, 0, 0, 0);
  await pause(150);
  for (const key of [...keys].reverse()) keyboard.FakeInput(3, key, 0, 0, 0, 0);
  // Nobody presses a key again in the same moment.
  await pause(10);
}

test.runIf(hasServer)("a chord works until it is given back, and is one program's", async () => {
  const server = spawn("Xvfb", ["-displayfd", "3", "-nolisten", "tcp", ...repeats], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once(server.stdio[3] ?? server, "data");
  vi.stubEnv("DISPLAY", `:${String(number).trim()}`);
  const person = await new Promise<XClient>((resolve, reject) =>
    x11.createClient((error, { client }) => (error ? reject(error) : resolve(client))),
  );
  const ours = new X11Keys();
  const others = new X11Keys();
  const chord = "CommandOrControl+Shift+Space";
  const pressed = vi.fn();
  expect(await ours.register(chord, pressed)).toBe(true);
  expect(await others.register(chord, () => undefined)).toBe(false);
  expect(await others.register("CommandOrControl+Shift+9", () => undefined)).toBe(true);
  for (const count of [1, 2]) {
    await hold(person, CONTROL, SHIFT, SPACE);
    await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(count));
  }
  ours.unregister(chord);
  await vi.waitFor(async () => expect(await others.register(chord, () => undefined)).toBe(true));
  vi.unstubAllEnvs();
  person.terminate();
  server.kill();
});
