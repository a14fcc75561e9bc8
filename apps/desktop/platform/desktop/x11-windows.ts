// What the browser can't say about its windows, told to the window manager for it.

import type { XClient } from "x11";
import type { WindowOptions } from "../host.ts";
import { connectDisplay, rootOf } from "./x11-display.ts";

type Look = Pick<WindowOptions, "frame" | "alwaysOnTop" | "skipTaskbar">;

const ANY_TYPE = 0;
const WINDOW_MANAGER = 0x180000;
const ADD = 1;
const WAIT_MS = 1000;

export function hasSpecialLook({ frame, alwaysOnTop, skipTaskbar }: Look): boolean {
  return frame === false || alwaysOnTop === true || skipTaskbar === true;
}

/** Finds the window by its title, which must be like no other's at this moment. */
export async function dressWindow(title: string, look: Look): Promise<void> {
  const client = await connectDisplay();
  try {
    const window = await findWindow(client, title);
    if (window === undefined) return;
    if (look.frame === false) {
      const hints = await atom(client, "_MOTIF_WM_HINTS");
      // Only the second field counts, and it says: no decorations.
      client.ChangeProperty(0, window, hints, hints, 32, [2, 0, 0, 0, 0]);
    }
    const states = [
      look.alwaysOnTop && "_NET_WM_STATE_ABOVE",
      look.skipTaskbar && "_NET_WM_STATE_SKIP_TASKBAR",
      look.skipTaskbar && "_NET_WM_STATE_SKIP_PAGER",
    ].filter((state) => typeof state === "string");
    for (const state of states) {
      client.SendEvent(rootOf(client), 0, WINDOW_MANAGER, {
        name: "ClientMessage",
        wid: window,
        format: 32,
        message_type: await atom(client, "_NET_WM_STATE"),
        data: [ADD, await atom(client, state), 0, 1, 0],
      });
    }
    // The answer to one more question says that all before it has arrived.
    await atom(client, "_NET_WM_STATE");
  } finally {
    client.terminate();
  }
}

async function findWindow(client: XClient, title: string): Promise<number | undefined> {
  const list = await atom(client, "_NET_CLIENT_LIST");
  const name = await atom(client, "_NET_WM_NAME");
  const end = Date.now() + WAIT_MS;
  while (Date.now() < end) {
    const windows = await property(client, rootOf(client), list);
    for (let at = 0; at < windows.length; at += 4) {
      const window = windows.readUInt32LE(at);
      if ((await property(client, window, name)).toString("utf8").includes(title)) return window;
    }
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return undefined;
}

function atom(client: XClient, name: string): Promise<number> {
  return new Promise((resolve, reject) =>
    client.InternAtom(false, name, (error, value) => (error ? reject(error) : resolve(value))),
  );
}

/** Empty when the window is gone or has no such property. */
function property(client: XClient, window: number, name: number): Promise<Buffer> {
  return new Promise((resolve) =>
    client.GetProperty(0, window, name, ANY_TYPE, 0, 4096, (error, found) =>
      resolve(error ? Buffer.alloc(0) : found.data),
    ),
  );
}
