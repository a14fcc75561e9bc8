// A display of a test's own, with a person at its keyboard.

import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { vi } from "vitest";
import x11, { type XClient } from "x11";

export const hasDisplayServer = spawnSync("Xvfb", ["-help"]).error === undefined;

const CONTROL = 37;
const SHIFT = 50;
const SPACE = 65;
const repeats = ["-ardelay", "40", "-arinterval", "20"];

export async function startTestDisplay() {
  const server = spawn("Xvfb", ["-displayfd", "3", "-nolisten", "tcp", ...repeats], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once(server.stdio[3] ?? server, "data");
  vi.stubEnv("DISPLAY", `:${String(number).trim()}`);
  const person = await new Promise<XClient>((resolve, reject) =>
    x11.createClient((error, { client }) => (error ? reject(error) : resolve(client))),
  );
  return {
    /** Ctrl+Shift+Space, or another key, until the server has repeated the last one. */
    holdChord: (key = SPACE) => hold(person, CONTROL, SHIFT, key),
    /** The key types these, without Shift and with it. */
    layOut: (key: number, symbols: readonly [number, number]) =>
      person.ChangeKeyboardMapping(key, symbols.length, symbols),
    end() {
      vi.unstubAllEnvs();
      person.terminate();
      server.kill();
    },
  };
}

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
