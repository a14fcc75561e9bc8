/*
 * Acts out the first start on a Mac that still has older copies of the application. `startOnMac`
 * builds the places in a temporary folder, with real files but a pretended Trash, process list and
 * command runner, and lets `replaceOldInstallations` work on them. It hands back what was moved,
 * what failed and which commands and signals were sent, with the folder's own path cut out.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import { testFolder } from "../test-folder.ts";
import { type OldInstallParts, replaceOldInstallations } from "./old-installations.ts";

interface Mac {
  /** Version by place. */
  readonly installed: Readonly<Record<string, string>>;
  readonly bundleId?: string;
  /**
   * Null writes no marker at all; left out, it is one that says the data isn't brought over yet.
   */
  readonly marker?: string | null;
  /**
   * The place whose move to the Trash fails.
   */
  readonly unmovable?: string;
}

async function startOnMac({ installed, bundleId = "app.orvane.desktop", ...mac }: Mac) {
  const { marker = '{"completed":false}' } = mac;
  const root = testFolder();
  const at = (place: string) => join(root, place);
  const running = at("Current/Orvane.app");
  for (const folder of [running, at("v2"), at("home"), ...Object.keys(installed).map(at)])
    mkdirSync(folder, { recursive: true });
  mkdirSync(at("Applications"), { recursive: true });
  // A link to the running application itself lies among the others, and the tests expect it never
  // to be moved.
  symlinkSync(running, at("Applications/Orvane Desktop.app"));
  if (marker) writeFileSync(at("v2/migration_v2.json"), marker);

  // Made just to borrow the default paths, two of which are then replaced.
  const { paths } = new MemoryHost().app;
  const executable = join(running, "Contents", "MacOS", "Orvane");
  const host = new MemoryHost({
    os: "macos",
    packaged: true,
    paths: { ...paths, home: at("home"), executable },
  });
  const tools: string[] = [];
  const signals: string[] = [];
  const parts: OldInstallParts = {
    app: host.app,
    system: {
      async moveToTrash(path) {
        if (path === at(mac.unmovable ?? "")) throw new Error("busy");
      },
    },
    businessDataDir: at("v2"),
    deepLinkScheme: "orvane-desktop",
    applicationsDir: at("Applications"),
    // Signal 0 asks whether a process is there. Throwing means it has ended, so the wait after
    // SIGTERM is over at the first question.
    kill: (id, signal) => {
      signals.push(`${signal} ${id}`);
      if (signal === 0) throw new Error("gone");
    },
    run: async (command, args) => {
      tools.push([command.split("/").at(-1), ...args].join(" ").replaceAll(root, ""));
      // The version depends on which installed place the last argument lies in. Elsewhere it is
      // undefined, and JSON leaves the field out.
      const place = Object.keys(installed).find((name) => args.at(-1)?.startsWith(at(name)));
      // Process 8 runs from `Orvane.app2`, whose path merely begins like the old one's. It must
      // get no signal.
      if (command === "ps")
        return ` 7 ${at("Applications/Orvane.app")}/Contents/MacOS/x\n 8 ${at("Applications/Orvane.app2")}/x\n`;
      return JSON.stringify({
        CFBundleIdentifier: bundleId,
        CFBundleShortVersionString: place && installed[place],
      });
    },
  };
  const { trashed, failures } = await replaceOldInstallations(parts);
  const relative = (texts: readonly string[]) => texts.map((text) => text.replaceAll(root, ""));
  return { trashed: relative(trashed), failures: relative(failures), tools, signals, host };
}

const both = { "Applications/Orvane.app": "0.9.3", "home/Applications/Orvane.app": "0.4.1" };

test("old releases go to the Trash with their processes, and links come to us again", async () => {
  const { trashed, failures, tools, signals, host } = await startOnMac({
    installed: both,
    unmovable: "Applications/Orvane.app",
  });
  // One copy that can't be moved is reported and doesn't keep the other from going.
  expect(trashed).toEqual(["/home/Applications/Orvane.app"]);
  expect(failures).toEqual(["/Applications/Orvane.app: Error: busy"]);
  expect(signals).toEqual(["SIGTERM 7", "0 7"]);
  expect(tools.slice(-3)).toEqual([
    "lsregister -u /Applications/Orvane.app",
    "lsregister -u /home/Applications/Orvane.app",
    "lsregister -f /Current/Orvane.app",
  ]);
  expect(host.linkSchemes).toEqual(["orvane-desktop"]);
});

// The number is how many copies go to the Trash. In the last case "true" is a string and not a
// boolean, so the data doesn't count as brought over and both go.
test.each<[string, Mac, number]>([
  ["another maker's application", { installed: both, bundleId: "com.example" }, 0],
  ["a release from 1.0 on", { installed: { "Applications/Orvane.app": "1.2.0" } }, 0],
  ["everything that no core brings over", { installed: both, marker: null }, 0],
  [
    "everything once the data is brought over",
    { installed: both, marker: '{"completed":true}' },
    0,
  ],
  ["nothing while the marker is unclear", { installed: both, marker: '{"completed":"true"}' }, 2],
])("%s stays", async (_name, mac, moved) => {
  expect((await startOnMac(mac)).trashed).toHaveLength(moved);
});
