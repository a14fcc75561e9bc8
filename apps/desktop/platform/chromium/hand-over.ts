// Another start of the browser with the same profile hands its arguments to the one that runs,
// and ends. That costs the start of a whole browser, so the arguments are handed over here, in
// the way in which such a start does it.

import { realpathSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/**
 * Settles once the browser has taken them, and rejects when nobody is there to do so. A browser that
 * is busy takes them later: whoever asked it again would get two windows.
 */
export function handOver(
  profileDir: string,
  args: readonly string[],
  /** With this, Wayland lets a window have the focus that the person's click was for. */
  token = process.env.XDG_ACTIVATION_TOKEN,
): Promise<void> {
  return new Promise((resolve, reject) => {
    // The link's own path may be longer than the address of a socket can be.
    const socket = connect(realpathSync(join(profileDir, "SingletonSocket")), () =>
      socket.off("error", reject).on("error", () => undefined),
    );
    socket.on("error", reject);
    socket.on("close", () => resolve());
    // One that hangs holds up nobody's end.
    socket.unref();
    socket.resume();
    const activation = token ? [`--xdg-activation-token=${token}`] : [];
    socket.end(["START", process.cwd(), ...args, ...activation].join("\0"));
  });
}
