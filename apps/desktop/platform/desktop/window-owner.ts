// KDE's panel first asks which program connected to the desktop. Where that is "chromium", it takes
// our windows for those of the person's own browser: so we connect, and the browser takes over.

import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { resolve } from "node:path";

/** A connection to the desktop for the browser to speak over. Absent where nobody asks whose it is. */
export async function connectWindows(): Promise<Socket | undefined> {
  const { WAYLAND_DISPLAY, XDG_RUNTIME_DIR = "", XDG_CURRENT_DESKTOP = "" } = process.env;
  if (!WAYLAND_DISPLAY || !XDG_CURRENT_DESKTOP.split(":").includes("KDE")) return undefined;
  const connection = connect(resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY));
  try {
    await once(connection, "connect");
    return connection;
  } catch {
    // The browser looks for the desktop by itself, and says what is wrong.
    return undefined;
  }
}
