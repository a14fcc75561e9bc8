import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import { testFolder } from "../test-folder.ts";
import { locateUpdateOverlay, updateOverlayArguments } from "./update-overlay.ts";

test("the overlay hears what it replaces, in the person's language", () => {
  const args = updateOverlayArguments({
    bundleId: "app.orvane.desktop",
    oldPid: 12,
    appPath: "/Applications/Orvane.app",
    version: "2.0.0",
  });
  // Only the first eight entries are compared; the labels and body texts after them are left open.
  expect(args.slice(0, 8)).toEqual([
    ...["--bundle-id", "app.orvane.desktop", "--old-pid", "12"],
    ...["--app-path", "/Applications/Orvane.app", "--title", "Updating to Orvane 2.0.0"],
  ]);
  const { paths } = new MemoryHost().app;
  const app = {
    packaged: true,
    arch: "arm64",
    paths: { ...paths, resources: "/O.app/Contents/Resources" },
  };
  // `Helpers` lies beside `Resources`, so the last folder of the resources path is swapped, not
  // extended.
  expect(locateUpdateOverlay(app, () => true)).toBe("/O.app/Contents/Helpers/Orvane Updater.app");
  expect(locateUpdateOverlay(app, () => false)).toBeUndefined();
});

test.skipIf(process.platform === "win32")(
  "the overlay goes when the application is back, and else leads back to it",
  () => {
    const home = testFolder();
    const data = join(home, "Library", "Application Support", "app.test");
    mkdirSync(data, { recursive: true });
    const source = readFileSync(
      join(import.meta.dirname, "..", "..", "resources", "updater", "overlay.js"),
      "utf8",
    );
    const args = updateOverlayArguments({
      bundleId: "app.test",
      oldPid: 12,
      appPath: home,
      version: "2.0.0",
    });
    const commands: string[] = [];
    const asked: string[][] = [];
    const doShellScript = (command: string) => {
      // Recorded before it runs, so `open` shows up in the list although it is never carried out.
      commands.push(command);
      if (!command.startsWith("open "))
        execFileSync("sh", ["-c", command], { env: { HOME: home } });
    };
    const displayDialog = (_text: string, { buttons }: { buttons: string[] }) => {
      asked.push(buttons);
      // Answers with the last button, here "Open Orvane", which has to lead to the one `open`
      // command expected below.
      return { buttonReturned: buttons.at(-1) };
    };
    let now = 0;
    const mac = {
      ObjC: { import: () => undefined, deepUnwrap: (value: unknown) => value },
      $: { NSProcessInfo: { processInfo: { arguments: ["program", ...args] } } },
      Application: { currentApplication: () => ({ doShellScript, displayDialog }) },
      Progress: {},
      Date: { now: () => now },
      delay: () => {
        now += 60_000;
      },
    };
    // Each run gets a fresh outer object, so globals that the script sets don't reach the next
    // run. `Progress` is shared, which lets the test read it afterwards.
    const show = () => runInNewContext(`${source}\nrun();`, { ...mac });
    // First the file still names the old process, 12, so the application isn't back and the dialog
    // comes. Then it names this test's own process, which is alive and new, and no second dialog
    // may follow.
    for (const id of ["12", String(process.pid)]) {
      writeFileSync(join(data, "instance.pid"), id);
      show();
    }
    expect(asked).toEqual([["Hide", "Open Orvane"]]);
    expect(commands.filter((command) => command.startsWith("open "))).toEqual([`open '${home}'`]);
    expect(mac.Progress).toMatchObject({ description: "Updating to Orvane 2.0.0" });
  },
);
