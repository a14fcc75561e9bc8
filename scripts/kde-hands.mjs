// Presses keys and the mouse on a KDE desktop under Wayland, as docs/desktops.md tells. It
// reads lines such as "keys 29 37" (Ctrl+K, by the numbers of linux/input-event-codes.h) and
// "click 700 400". The desktop takes them over a protocol of its own.

import { connect } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";

const PROTOCOL = "org_kde_kwin_fake_input";
const { XDG_RUNTIME_DIR = "", WAYLAND_DISPLAY = "wayland-0" } = process.env;
const desktop = connect(join(XDG_RUNTIME_DIR, WAYLAND_DISPLAY));

/** The numbers that this client gives to the objects it talks with; the first is the protocol's. */
const [DISPLAY, REGISTRY, HANDS] = [1, 2, 3];
const LEFT_BUTTON = 272;

/** @param {number} value */
const word = (value) => Buffer.from(new Int32Array([value]).buffer);

/** @param {string} value Ends with a zero, and takes whole words. */
function text(value) {
  const letters = Buffer.from(`${value}\0`);
  return Buffer.concat([word(letters.length), letters, Buffer.alloc(-letters.length & 3)]);
}

/** @param {number} object @param {number} request @param {...(number | Buffer)} given */
function ask(object, request, ...given) {
  const body = Buffer.concat(
    given.map((value) => (typeof value === "number" ? word(value) : value)),
  );
  desktop.write(Buffer.concat([word(object), word(((body.length + 8) << 16) | request), body]));
}

ask(DISPLAY, 1, REGISTRY);
let heard = Buffer.alloc(0);
desktop.on("data", (chunk) => {
  heard = Buffer.concat([heard, chunk]);
  // The registry names all that the desktop offers, each with a number.
  while (heard.length >= 8 && heard.length >= heard.readUInt16LE(6)) {
    const message = heard.subarray(0, heard.readUInt16LE(6));
    heard = heard.subarray(message.length);
    if (message.readUInt32LE(0) !== REGISTRY || !message.includes(`${PROTOCOL}\0`)) continue;
    ask(REGISTRY, 0, message.readUInt32LE(8), text(PROTOCOL), 4, HANDS);
    ask(HANDS, 0, text("Orvane"), text("tests"));
    createInterface({ input: process.stdin })
      .on("line", act)
      .on("close", () => desktop.end());
  }
});

/** @param {string} line */
function act(line) {
  const [what, ...rest] = line.trim().split(/\s+/);
  const numbers = rest.map(Number);
  if (what === "keys") {
    for (const key of numbers) ask(HANDS, 10, key, 1);
    for (const key of numbers.toReversed()) ask(HANDS, 10, key, 0);
  } else if (what === "click") {
    // Places are counted in parts of a pixel.
    ask(HANDS, 9, ...numbers.map((at) => at * 256));
    for (const isDown of [1, 0]) ask(HANDS, 2, LEFT_BUTTON, isDown);
  }
}
