// What a browser that couldn't start said last. It writes much that is no reason: that
// there is no system bus, what else it can't do then, and where in its code it was.

import type { Readable } from "node:stream";

/** Enough for a fault that is followed by its stack. */
const KEPT_LENGTH = 16_384;
const MOST_LINES = 2;
/** What can be done stands at the beginning; switches for developers follow. */
const MOST_LETTERS = 240;

/** Reads all that comes, so that the writer never waits, and keeps the end of it. */
export function lastWords(output: Readable): () => string {
  let text = "";
  output.setEncoding("utf8");
  output.on("data", (chunk: string) => {
    text = (text + chunk).slice(-KEPT_LENGTH);
  });
  return () => reasonIn(text);
}

export function reasonIn(text: string): string {
  const lines = text.split("\n").filter((line) => line.trim() && !NOISE.test(line));
  // Scripts that start it complain, too; only where it never came to run is that the reason.
  const logged = lines.filter((line) => LOGGED.test(line));
  const fatal = logged.filter((line) => LOGGED.exec(line)?.[1] === "FATAL");
  const reason = ([fatal, logged].find((some) => some.length > 0) ?? lines)
    .slice(-MOST_LINES)
    .map((line) => line.replace(LOGGED, "").replace(/\s+/g, " ").trim())
    .join("; ");
  return reason.length > MOST_LETTERS ? `${reason.slice(0, MOST_LETTERS)}…` : reason;
}

/** Process, thread, time, level and place in the code. */
const LOGGED = /^\[[\d:/.]+:([A-Z]+\d*):[^\]]*\] ?/;
const NOISE =
  /^\[[^\]]*(?:dbus\/|zygote_linux|aura\/env)|^\s*#\d+ 0x|^\s*\[end of stack trace\]|^Received signal|^ +r\w+: /;
