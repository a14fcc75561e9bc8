// Opens addresses, files and folders with the programs of this machine, as a double
// click does. Those programs outlive us, and write nothing into our log.

import { spawn } from "node:child_process";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { findChromium } from "./chromium.mjs";

/** A program that ends with an error later than this was closed by the person. */
const REFUSAL_MS = 2000;

/** Rejects when no program takes it. @param {string} target An address or a path. */
export async function openOutside(target) {
  for (const opener of openersFor(target)) if (await start(opener)) return;
  // Addresses can hold secrets, and errors are logged.
  throw new Error("No program of this system opens it");
}

/** Shows a file in its folder. @param {string} path */
export async function revealOutside(path) {
  if (process.platform === "darwin") await start(["open", "-R", "--", path]);
  // The file manager reports success as a failure.
  else if (process.platform === "win32") await start(["explorer", `/select,${path}`]);
  else if (!(await start(chooseInFolder(path)))) await openOutside(dirname(path));
}

/** Small desktops have no file manager that answers. @param {string} path */
function chooseInFolder(path) {
  const name = "org.freedesktop.FileManager1";
  const manager = ["--session", "--print-reply", `--dest=${name}`, "/org/freedesktop/FileManager1"];
  // A comma would begin the next file.
  const file = pathToFileURL(path).href.replaceAll(",", "%2C");
  return ["dbus-send", ...manager, `${name}.ShowItems`, `array:string:${file}`, "string:"];
}

/** @param {string} target @returns {string[][]} The best first. */
function openersFor(target) {
  /** @type {Record<string, string[]>} */
  const systems = {
    darwin: ["open", "--", target],
    win32: ["rundll32", "url.dll,FileProtocolHandler", target],
  };
  const system = systems[process.platform] ?? ["xdg-open", target];
  if (!/^https?:/i.test(target)) return [system];
  const { BROWSER } = process.env;
  // Where the system has no browser that opens, the one that shows our windows serves.
  const own = findChromium();
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  return [
    ...(BROWSER ? [[BROWSER, target]] : []),
    system,
    ...(own ? [[own, ...asRoot, "--no-first-run", target]] : []),
  ];
}

/** @param {string[]} words @returns {Promise<boolean>} Whether the program does its work. */
function start([command = "", ...args]) {
  return new Promise((resolve) => {
    const program = spawn(command, args, { stdio: "ignore", detached: true });
    const atWork = setTimeout(() => resolve(true), REFUSAL_MS);
    /** @param {boolean} isDone */
    const settle = (isDone) => {
      clearTimeout(atWork);
      resolve(isDone);
    };
    program.once("error", () => settle(false));
    program.once("exit", (code) => settle(code === 0));
    program.unref();
  });
}
