import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../test-folder.ts";
import { compareVersions } from "./release-manifest.ts";
import { ReleaseUpdater } from "./release-updater.ts";

const makers = generateKeyPairSync("ed25519");
const others = generateKeyPairSync("ed25519");
const archive = Buffer.from("the new release");
const FEED = "https://releases.example/stable/release.json";

interface Offer {
  readonly version?: string;
  readonly expires?: string;
  readonly archive?: object;
  readonly sent?: Buffer;
  readonly signedBy?: typeof makers;
  readonly changed?: boolean;
  readonly askedTwice?: boolean;
}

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
  const sha256 = createHash("sha256").update(archive).digest("hex");
  const described = { url: "orvane.tar.gz", size: archive.length, sha256, ...offer.archive };
  const { expires = "9999-01-01" } = offer;
  const archives = { "linux-x64": described };
  const release = JSON.stringify({ version, notes: null, expires, archives });
  const key = (offer.signedBy ?? makers).privateKey;
  const signature = sign(null, Buffer.from(release), key).toString("base64");
  const feed = { release: offer.changed ? release.replace("1.10", "1.11") : release, signature };
  const answers: Readonly<Record<string, () => string | ReadableStream>> = {
    [FEED]: () => JSON.stringify(feed),
    "https://releases.example/stable/orvane.tar.gz": () => inTwoParts(sent),
  };
  const downloadsDir = join(testFolder(), "releases");
  const updater = new ReleaseUpdater({
    feed: {
      url: FEED,
      publicKey: String(makers.publicKey.export({ type: "spki", format: "pem" })),
    },
    version: "1.9.0",
    system: "linux-x64",
    applicationDir: "/nowhere",
    downloadsDir,
    installerPath: import.meta.filename,
    fetch: async (url) => new Response(answers[String(url)]?.()),
    quit: () => undefined,
  });
  const heard: string[] = [];
  let open = offer.askedTwice ? 2 : 1;
  const settled = new Promise((resolve) =>
    updater.onEvent(({ kind }) => {
      if (kind !== "progress") heard.push(kind);
      if (/^(?:downloaded|error|notAvailable)$/.test(kind)) open -= 1;
      if (open === 0) resolve(undefined);
    }),
  );
  if (offer.askedTwice) await updater.check();
  await updater.check().then(
    () => settled,
    () => heard.push("error"),
  );
  const kept = existsSync(downloadsDir) ? readdirSync(downloadsDir).length : 0;
  return [heard.at(-1), kept];
}

test.each<[string, Offer, string, number]>([
  ["a newer release, with its installer", {}, "downloaded", 2],
  ["a newer release, asked for again on its way", { askedTwice: true }, "downloaded", 2],
  ["the version that runs", { version: "1.9.0" }, "notAvailable", 0],
  ["an older version", { version: "1.8.3" }, "error", 0],
  ["the version that runs, long ago", { version: "1.9.0", expires: "2020-01-01" }, "error", 0],
  ["a newer version, long ago", { expires: "2020-01-01" }, "error", 0],
  ["somebody else's signature", { signedBy: others }, "error", 0],
  ["a text changed after it was signed", { changed: true }, "error", 0],
  ["a broken download", { sent: Buffer.from("the new relapse") }, "error", 0],
  ["a download cut short", { sent: archive.subarray(3) }, "error", 0],
  ["an endless download", { sent: Buffer.alloc(5000) }, "error", 0],
  ["a download without encryption", { archive: { url: "http://a.example/b" } }, "error", 0],
])("%s", async (_name, offer, outcome, kept) => {
  expect(await whatComesOf(offer)).toEqual([outcome, kept]);
});

test("versions compare by their numbers", () => {
  const sorted = ["1.10.0", "1.9.9", "2", "1.10"].sort(compareVersions);
  expect(sorted).toEqual(["1.9.9", "1.10.0", "1.10", "2"]);
});
