// The packaged application as its users have it: a folder that starts by itself, takes
// a newer release from a feed on this machine, and starts again as that.

import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { once } from "node:events";
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { findChromium } from "../../../scripts/chromium.mjs";
import { notesOf, packageApplication, writeRelease } from "../../../scripts/package.mjs";

// The whole application is bundled on the way.
vi.setConfig({ testTimeout: 240_000 });
const folder = mkdtempSync(join(tmpdir(), "orvane-package-"));
/**
 * This copy is the one that runs and gets updated. The other is what the feed serves.
 */
const installed = join(folder, "installed", "orvane");
const offered = join(folder, "offered", "orvane");
const started: ChildProcess[] = [];
afterAll(async () => {
  for (const child of started) {
    // A process that has ended sends no second "exit", so waiting for one would never finish. One
    // ended by a signal has no exit code, hence both checks.
    if (child.exitCode !== null || child.signalCode !== null) continue;
    child.kill();
    await once(child, "exit");
  }
  // Removal is tried again for a while, as a folder in which something is still being written
  // can't be removed at once.
  rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/**
 * spawnSync doesn't throw for a program that isn't there but reports it in error.
 */
const hasTools = ["openssl", "tar"].every((tool) => !spawnSync(tool, ["--version"]).error);

test.runIf(hasTools)("a signed newer release takes the place of the old one", async () => {
  const [key, cert] = [join(folder, "key"), join(folder, "cert")];
  // Clients compare the host with subjectAltName, so localhost has to stand there too.
  const subject = ["-subj", "/CN=localhost", "-addext", "subjectAltName=DNS:localhost"];
  const files = ["-keyout", key, "-out", cert];
  spawnSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...files, ...subject]);
  const asked: string[] = [];
  const server = createServer(
    { key: readFileSync(key), cert: readFileSync(cert) },
    (request, response) => {
      asked.push(request.url ?? "");
      // Only the last part of the path counts, so "/release.json" is read from the offered folder.
      response.end(readFileSync(join(folder, "offered", basename(request.url ?? ""))));
    },
  );
  // Port 0 lets the system choose a free one, which is known only once the server listens. The
  // feed's address below needs it.
  await once(server.listen(0), "listening");
  const { port } = server.address() as AddressInfo;

  // The public half is packaged with the application and the private half goes to writeRelease, so
  // the two must come from one pair.
  const { publicKey, privateKey } = generateKeyPairSync("ed25519", {
    publicKeyEncoding: { type: "spki", format: "pem" },
    privateKeyEncoding: { type: "pkcs8", format: "pem" },
  });
  const releaseFeed = { url: `https://localhost:${port}/release.json`, publicKey };
  await packageApplication({ folder: installed, version: "1.0.0", releaseFeed });
  const scripts = join(installed, "versions", "1.0.0", "app", "renderer", "assets");
  // The name searched for belongs to React's development build. latin1 turns any bytes into text,
  // so no file fails to be read.
  const isForDevelopment = (name: string) =>
    readFileSync(join(scripts, name), "latin1").includes("react_stack_bottom_frame");
  expect(readdirSync(scripts).filter(isForDevelopment)).toEqual([]);
  // The copy is made before the first start, so the newer release is the same build with another
  // version.
  cpSync(installed, offered, { recursive: true });
  const home = join(offered, "versions", "1.1.0");
  renameSync(join(offered, "versions", "1.0.0"), home);
  const newer = join(home, "app", "shell", "main.js");
  writeFileSync(newer, readFileSync(newer, "utf8").replaceAll('"1.0.0"', '"1.1.0"'));
  // This comes after the change to main.js, so that the release is written from the files as they
  // will be served.
  writeRelease(offered, { version: "1.1.0", notes: await notesOf("1.1.0"), privateKey });

  // The environment holds nothing but what is named here. Settings and data go to the test's
  // folder, and Node accepts the certificate made above.
  const start = () => {
    const child = spawn(join(installed, "orvane"), {
      env: {
        PATH: process.env.PATH,
        HOME: folder,
        XDG_CONFIG_HOME: folder,
        ORVANE_CHROMIUM: findChromium(),
        NODE_EXTRA_CA_CERTS: cert,
      },
      stdio: "inherit",
    });
    started.push(child);
    return child;
  };
  // Asks every 50 ms. The error shows the source text of the condition, so it should be readable
  // by itself.
  const until = async (holds: () => boolean) => {
    const end = Date.now() + 100_000;
    while (!holds()) {
      if (Date.now() > end) throw new Error(`Never came true: ${holds}`);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  };

  const first = start();
  await until(() => existsSync(join(installed, "versions", "1.1.0")));
  // Whoever runs the old version keeps all its files.
  expect(readdirSync(scripts)).not.toEqual([]);
  // What was fetched is cleared away at the end of the update, so the kill doesn't come in the
  // middle of it.
  await until(() => !existsSync(join(folder, "app.orvane.desktop", "releases")));
  first.kill();
  await once(first, "exit");
  expect(readFileSync(join(installed, "next"), "utf8")).toContain("1.1.0");

  // The server goes on pushing to this same array, so it is emptied in place. From here on it
  // holds only what is asked after the first run.
  asked.length = 0;
  start();
  const current = () => readFileSync(join(installed, "current"), "utf8");
  await until(() => current() === "1.1.0\n");
  await until(() => asked.includes("/release.json"));
  // close takes no new connections but leaves those kept alive, which the next call ends.
  server.close();
  server.closeAllConnections();
  // However often it has asked by then, it fetched nothing again.
  expect(new Set(asked)).toEqual(new Set(["/release.json"]));
});
