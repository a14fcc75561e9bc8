// `npm run package`: a folder that runs on any machine of this kind with Chromium. Newer
// versions come to lie in it beside the first. ORVANE_RELEASE_FEED names the https address at which it will
// look for newer releases, and ORVANE_RELEASE_KEY the file with the makers' private
// Ed25519 key; then the archive and its signed feed are written too. Crashes are
// reported to ORVANE_CRASH_ENDPOINT, if there is one. ORVANE_SERVICE_ORIGIN names the
// address of another service than the makers' own. Maps below messages need a key of the map
// service's, VITE_MAPS_EMBED_KEY; links to places in China need VITE_CHINA_MAP_HOST.

import { execFileSync } from "node:child_process";
import { createHash, createPrivateKey, createPublicKey, sign } from "node:crypto";
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { bundleAll } from "./build.mjs";
import { ensurePackages, root } from "./packages.mjs";

const system = `${process.platform}-${process.arch}`;
/** What the core requires at run time, compiled for this machine. */
const runtimePackages = {
  "better-sqlite3": ["package.json", "LICENSE", "lib", "build/Release/better_sqlite3.node"],
  bindings: ["."],
  "file-uri-to-path": ["."],
};

/**
 * @typedef {object} PackageOptions
 * @property {string} folder
 * @property {string} [version]
 * @property {{ url: string, publicKey: string } | null} [releaseFeed]
 * @property {string | null} [crashEndpoint]
 */

/** @param {PackageOptions} options */
export async function packageApplication({ folder, version = ownVersion(), ...settings }) {
  rmSync(folder, { recursive: true, force: true });
  const home = join(folder, "versions", version);
  const app = join(home, "app");
  await bundleAll({ dist: app, packaged: true, version, ...settings });
  for (const [name, files] of Object.entries(runtimePackages)) {
    const from = realpathSync(join(root, "node_modules", name));
    for (const file of files) {
      const to = join(app, "node_modules", name, file);
      cpSync(join(from, file), to, { recursive: true });
    }
  }
  for (const name of ["tray", "dictionaries"]) {
    const from = join(root, "apps", "desktop", "resources", name);
    cpSync(from, join(home, "resources", name), { recursive: true });
  }
  const icon = join(root, "apps", "desktop", "renderer", "design", "app-icon.svg");
  cpSync(icon, join(home, "resources", "app-icon.svg"));
  if (process.platform === "darwin") makeUpdateOverlay(join(home, "Helpers"));
  writeFileSync(join(app, "package.json"), JSON.stringify({ type: "module" }));
  // What was compiled for one generation of Node runs under no other.
  const node = process.platform === "win32" ? "node.exe" : "node";
  const program = realpathSync(process.execPath);
  cpSync(program, join(home, node));
  const license = nodeLicenses(program).find((file) => existsSync(file));
  if (license) cpSync(license, join(home, "LICENSE.node"));
  else
    console.warn("Node's license was not found. Put it beside the folder before you hand it on.");
  // Whoever runs this version holds a lock on it.
  writeFileSync(join(home, "in-use"), "");
  writeFileSync(join(folder, "current"), `${version}\n`);
  writeStarter(folder);
}

/**
 * The licenses lie beside the program on Windows, above it in Node's archives, and
 * elsewhere where Debian keeps them.
 */
const nodeLicenses = (/** @type {string} */ program) => [
  join(dirname(program), "LICENSE"),
  join(dirname(program), "..", "LICENSE"),
  "/usr/share/doc/nodejs/LICENSE",
  "/usr/share/doc/nodejs/copyright",
];

/** Updates never touch it, so it has to do for all versions to come. @param {string} folder */
function writeStarter(folder) {
  if (process.platform === "win32") {
    const home = "%~dp0versions\\%version%";
    const lines = [
      "@setlocal",
      '@set /p version=<"%~dp0current"',
      `@"${home}\\node.exe" "${home}\\app\\shell\\start.js" %*`,
    ];
    writeFileSync(join(folder, "orvane.cmd"), `${lines.join("\r\n")}\r\n`);
    return;
  }
  const starter = join(folder, "orvane");
  writeFileSync(
    starter,
    `#!/bin/sh
here=$(CDPATH= cd -- "$(dirname -- "$0")" && pwd -P)
read -r version <"$here/current"
home=$here/versions/$version
exec "$home/node" "$home/app/shell/start.js" "$@"
`,
  );
  chmodSync(starter, 0o755);
}

/**
 * The program that tells of an update while it is installed, by a Mac's own tools.
 * @param {string} folder
 */
function makeUpdateOverlay(folder) {
  const script = join(root, "apps", "desktop", "resources", "updater", "overlay.js");
  const program = join(folder, "Orvane Updater.app");
  const contents = join(program, "Contents");
  mkdirSync(folder, { recursive: true });
  execFileSync("osacompile", ["-l", "JavaScript", "-o", program, script]);
  renameSync(join(contents, "MacOS", "applet"), join(contents, "MacOS", "Orvane Updater"));
  const plist = join(contents, "Info.plist");
  execFileSync("plutil", ["-replace", "CFBundleExecutable", "-string", "Orvane Updater", plist]);
}

/** A new feed has to stand on the server by then, be it for the same version. */
const FEED_DAYS = 90;

/**
 * The archive of a packaged folder, and the feed that offers it.
 * @param {string} folder
 * @param {{ version: string, notes: import("@orvane/protocol/records/updates").ReleaseNotes, privateKey: string }} release
 */
export function writeRelease(folder, { version, notes, privateKey }) {
  const archive = `${folder}.tar.gz`;
  execFileSync("tar", ["-czf", archive, "-C", dirname(folder), basename(folder)]);
  const sha256 = createHash("sha256").update(readFileSync(archive)).digest("hex");
  const described = { url: basename(archive), size: statSync(archive).size, sha256 };
  const expires = new Date(Date.now() + FEED_DAYS * 24 * 60 * 60_000).toISOString();
  const signed = JSON.stringify({ version, notes, expires, archives: { [system]: described } });
  const signature = sign(null, Buffer.from(signed), privateKey).toString("base64");
  const feed = join(dirname(folder), "release.json");
  writeFileSync(feed, JSON.stringify({ release: signed, signature }));
  return { archive, feed };
}

/** @returns {string} */
function ownVersion() {
  return JSON.parse(readFileSync(join(root, "apps", "desktop", "package.json"), "utf8")).version;
}

/** What people read of a version before they take it. @param {string} version */
export async function notesOf(version) {
  const { runnerImport } = await import("vite");
  const file = join(root, "apps", "desktop", "renderer", "app", "settings", "changelog.ts");
  /** @type {{ module: typeof import("../apps/desktop/renderer/app/settings/changelog.ts") }} */
  const { module } = await runnerImport(file, { configFile: false, logLevel: "warn" });
  const entry = module.changelog.find((one) => one.version === version);
  if (!entry) throw new Error(`Say in ${file} what ${version} brings: people read it there`);
  return entry.notes;
}

async function main() {
  ensurePackages();
  const version = ownVersion();
  const notes = await notesOf(version);
  const { ORVANE_RELEASE_FEED: url, ORVANE_RELEASE_KEY: keyFile } = process.env;
  const privateKey = keyFile && readFileSync(keyFile, "utf8");
  const publicKey =
    privateKey &&
    createPublicKey(createPrivateKey(privateKey)).export({ type: "spki", format: "pem" });
  const packages = join(root, "dist", "packages");
  mkdirSync(packages, { recursive: true });
  const folder = join(packages, `orvane-${version}-${system}`);
  const releaseFeed = url && publicKey ? { url, publicKey: String(publicKey) } : null;
  const crashEndpoint = process.env.ORVANE_CRASH_ENDPOINT || null;
  await packageApplication({ folder, releaseFeed, crashEndpoint });
  console.log(`The application is in ${folder}.`);
  // Debian's own Node is one small program and many libraries, which stay behind.
  if (Reflect.get(process.config.variables, "node_shared"))
    console.warn(
      "It runs only where Debian's nodejs of this version is installed. For a folder that runs anywhere, package it with a Node from nodejs.org.",
    );
  if (privateKey && releaseFeed) {
    const { archive, feed } = writeRelease(folder, { version, notes, privateKey });
    console.log(`Put ${archive} beside ${feed} on the feed's server.`);
    console.log(
      `People hear that their updates are held back unless a new feed comes within ${FEED_DAYS} days.`,
    );
  }
}

if (process.argv[1] === join(root, "scripts", "package.mjs")) await main();
