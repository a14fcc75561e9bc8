import type { XClient } from "x11";
import type { Rect } from "../host.ts";

const ANY_TYPE = 0;

export async function connectDisplay(): Promise<XClient> {
  const { default: x11 } = await import("x11");
  return new Promise((resolve, reject) => {
    x11.createClient((error, display) => {
      if (error) {
        reject(error);
        return;
      }
      display.client.on("error", (late: Error) => console.warn("[Desktop] X11:", late.message));
      resolve(display.client);
    });
  });
}

export function rootOf({ display }: XClient): number {
  return display.screen[0]?.root ?? 0;
}

/** The server's number for a name. */
export function atomOf(client: XClient, name: string): Promise<number> {
  return new Promise((resolve, reject) =>
    client.InternAtom(false, name, (error, value) => (error ? reject(error) : resolve(value))),
  );
}

/** Empty when the window is gone or has no such property. */
export function propertyOf(client: XClient, window: number, name: number): Promise<Buffer> {
  return new Promise((resolve) =>
    client.GetProperty(0, window, name, ANY_TYPE, 0, 4096, (error, found) =>
      resolve(error ? Buffer.alloc(0) : found.data),
    ),
  );
}

/** Where the window is that has the keys, whose ever it is; in pixels of the screen. */
export async function placeInUse(client: XClient): Promise<Rect | undefined> {
  const root = rootOf(client);
  const active = await propertyOf(client, root, await atomOf(client, "_NET_ACTIVE_WINDOW"));
  const window = active.length < 4 ? 0 : active.readUInt32LE(0);
  // An empty workspace has none.
  if (window === 0) return undefined;
  return new Promise((resolve) => {
    client.GetGeometry(window, (error, size) => {
      if (error) return resolve(undefined);
      const { width, height } = size;
      client.TranslateCoordinates(window, root, 0, 0, (failed, at) =>
        resolve(failed ? undefined : { x: at.destX, y: at.destY, width, height }),
      );
    });
  });
}

/** Whether a minimized window is out of sight. Tiling desktops know none, and leave it there. */
export async function minimizesWindows(): Promise<boolean> {
  const client = await connectDisplay();
  try {
    const [known, minimize] = await Promise.all(
      ["_NET_SUPPORTED", "_NET_WM_ACTION_MINIMIZE"].map((name) => atomOf(client, name)),
    );
    const data = await propertyOf(client, rootOf(client), known ?? 0);
    return new Uint32Array(new Uint8Array(data).buffer).includes(minimize ?? 0);
  } finally {
    client.terminate();
  }
}
