/*
 * Runs the real updater and a real installation in a test folder, against a feed and an archive
 * that a fake fetch serves from memory. Each case names only what differs from a good offer of
 * 1.10.0 to a running 1.9.0. From that, whatComesOf signs a feed, asks for updates, waits for the
 * outcome and ends the application as a normal quit would. A case is judged by the last event
 * heard and by the version the installation would start next, and no download may be left behind.
 */
import { execFileSync } from "node:child_process";
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../test-folder.ts";
import { Installation } from "./installation.ts";
import { compareVersions } from "./release-manifest.ts";
import { ReleaseUpdater } from "./release-updater.ts";

/**
 * The updater is given the public key of the first pair only, so a feed signed with the second has
 * to be turned down.
 */
const makers = generateKeyPairSync("ed25519");
const others = generateKeyPairSync("ed25519");

/** The folder of a version, with the least that counts as one. */
function installVersion(folder: string, version: string): string {
  const home = join(folder, "versions", version);
  mkdirSync(join(home, "app", "shell"), { recursive: true });
  writeFileSync(join(home, "app", "shell", "start.js"), "");
  return home;
}

/**
 * The archive is made once, by the system's tar, and holds 1.10.0 whatever a case's feed claims.
 * That is why the offer of 1.11.0 ends in an error.
 */
const packed = mkdtempSync(join(tmpdir(), "orvane-release-"));
installVersion(join(packed, "orvane"), "1.10.0");
const archive = execFileSync("tar", ["-cz", "-C", packed, "orvane"]);
rmSync(packed, { recursive: true });
const FEED = "https://releases.example/stable/release.json";

interface Offer {
  readonly version?: string;
  readonly expires?: string;
  readonly archive?: object;
  readonly sent?: Buffer;
  readonly signedBy?: typeof makers;
  readonly changed?: boolean;
  readonly askedTwice?: boolean;
  readonly askedLaterOffline?: boolean;
  /** It was tried, and showed no window. */
  readonly refused?: boolean;
  readonly isWanted?: boolean;
}

/**
 * The pause of 20 ms keeps a download unfinished long enough for a second check to arrive in the
 * middle of it.
 */
function inTwoParts(bytes: Uint8Array): ReadableStream {
  return new ReadableStream({
    async start(controller) {
      controller.enqueue(bytes.subarray(0, 3));
      await new Promise((resolve) => setTimeout(resolve, 20));
      controller.enqueue(bytes.subarray(3));
      controller.close();
    },
  });
}

async function whatComesOf({ version = "1.10.0", sent = archive, ...offer }: Offer) {
  // Size and hash describe the whole archive even when other bytes are sent, so a changed download
  // contradicts its feed.
  const sha256 = createHash("sha256").update(archive).digest("hex");
  // The relative url resolves against the feed's address, to the second key of the answers below.
  // The case's own fields come last and win.
  const described = { url: "orvane.tar.gz", size: archive.length, sha256, ...offer.archive };
  const { expires = "9999-01-01" } = offer;
  const archives = { "linux-x64": described };
  const release = JSON.stringify({ version, notes: null, expires, archives });
  const key = (offer.signedBy ?? makers).privateKey;
  const signature = sign(null, Buffer.from(release), key).toString("base64");
  // The text changes after signing: 1.10.0 becomes 1.11.0 under a signature that was made for the
  // old bytes.
  const feed = { release: offer.changed ? release.replace("1.10", "1.11") : release, signature };
  let isOnline = true;
  const answers: Readonly<Record<string, () => string | ReadableStream>> = {
    [FEED]: () => JSON.stringify(feed),
    "https://releases.example/stable/orvane.tar.gz": () => inTwoParts(sent),
  };
  const folder = testFolder();
  const installation = new Installation(installVersion(folder, "1.9.0"));
  // Marks the offered version as one that failed before. Only a check that a person wants makes
  // the installation forget this.
  if (offer.refused) installation.refuse({ version, tries: 1, firstTryAt: 0, lastTryAt: 0 });
  const updater = new ReleaseUpdater({
    feed: {
      url: FEED,
      publicKey: String(makers.publicKey.export({ type: "spki", format: "pem" })),
    },
    version: "1.9.0",
    system: "linux-x64",
    installation,
    downloadsDir: join(folder, "releases"),
    fetch: async (url) => {
      if (!isOnline) throw new Error("offline");
      return new Response(answers[String(url)]?.());
    },
    quit: () => undefined,
  });
  const heard: string[] = [];
  // Two checks in a row each end with an event of their own, so both are waited for.
  let open = offer.askedTwice ? 2 : 1;
  // The listener is in place before the first check, since notAvailable already fires while that
  // check is running.
  const settled = new Promise((resolve) =>
    updater.onEvent(({ kind }) => {
      if (kind !== "progress") heard.push(kind);
      if (/^(?:downloaded|error|notAvailable)$/.test(kind)) open -= 1;
      if (open === 0) resolve(undefined);
    }),
  );
  if (offer.askedTwice) await updater.check(false);
  // A bad feed rejects the check itself and fires no error event, so it is noted by hand. A
  // failing download comes later, as an event.
  await updater.check(offer.isWanted === true).then(
    () => settled,
    () => heard.push("error"),
  );
  // With a release ready, a failing check must resolve and tell of that release again. A rejection
  // here would fail the case.
  if (offer.askedLaterOffline) {
    isOnline = false;
    await updater.check(false);
  }
  // Only this step chooses the ready release, so without one the installation has no next version.
  updater.installOnQuit();
  const left = [...readdirSync(folder), ...readdirSync(join(folder, "versions"))];
  // The downloads folder has to be gone after failures too, and no entry may begin with a dot.
  expect(left.filter((name) => /^(?:releases|\.)/.test(name))).toEqual([]);
  return [heard.at(-1), installation.next?.version];
}

test.each<[string, Offer, string, string?]>([
  ["a newer release", {}, "downloaded", "1.10.0"],
  ["a newer release, asked for again on its way", { askedTwice: true }, "downloaded", "1.10.0"],
  ["a newer release, and no feed later", { askedLaterOffline: true }, "downloaded", "1.10.0"],
  ["a newer release that did not start", { refused: true }, "error"],
  ["the same, once more", { refused: true, isWanted: true }, "downloaded", "1.10.0"],
  ["an archive with another version in it", { version: "1.11.0" }, "error"],
  ["the version that runs", { version: "1.9.0" }, "notAvailable"],
  ["an older version, put back by the makers", { version: "1.8.3" }, "notAvailable"],
  ["the version that runs, long ago", { version: "1.9.0", expires: "2020-01-01" }, "error"],
  ["a newer version, long ago", { expires: "2020-01-01" }, "error"],
  ["somebody else's signature", { signedBy: others }, "error"],
  ["a text changed after it was signed", { changed: true }, "error"],
  ["a broken download", { sent: Buffer.from("the new relapse") }, "error"],
  ["a download cut short", { sent: archive.subarray(3) }, "error"],
  ["an endless download", { sent: Buffer.alloc(5000) }, "error"],
  ["a download without encryption", { archive: { url: "http://a.example/b" } }, "error"],
])("%s", async (_name, offer, outcome, next) => {
  expect(await whatComesOf(offer)).toEqual([outcome, next]);
});

test("versions compare by their numbers", () => {
  const sorted = ["1.10.0", "1.9.9", "2", "1.10"].sort(compareVersions);
  // As text, 1.10.0 would come before 1.9.9. The versions 1.10.0 and 1.10 are equal because
  // missing parts count as 0, and the stable sort keeps them in the order given.
  expect(sorted).toEqual(["1.9.9", "1.10.0", "1.10", "2"]);
});
