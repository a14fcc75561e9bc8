// Another start of the browser with the same profile hands its arguments to the one that runs,
// and ends. That costs the start of a whole browser, so the arguments are handed over here, in
// the way in which such a start does it.

import { realpathSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/** A browser that is busy answers later; one that hangs never does. */
const ANSWER_MS = 5000;

/** Rejects when nobody takes them. */
export function handOver(profileDir: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    // The link's own path may be longer than the address of a socket can be.
    const socket = connect(realpathSync(join(profileDir, "SingletonSocket")));
    let answer = "";
    socket.setTimeout(ANSWER_MS, () => socket.destroy());
    socket.on("data", (text) => {
      answer += text;
    });
    socket.on("error", reject);
    socket.on("close", () => {
      if (answer === "ACK") resolve();
      else reject(new Error(`The browser answered ${JSON.stringify(answer)}`));
    });
    socket.end(["START", process.cwd(), ...args, ...activation()].join("\0"));
  });
}

/** With this, Wayland lets the new window have the focus that the person's click was for. */
function activation(): readonly string[] {
  const { XDG_ACTIVATION_TOKEN: token } = process.env;
  return token ? [`--xdg-activation-token=${token}`] : [];
}
