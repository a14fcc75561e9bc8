/*
 * Runs the save path of ChromiumDialogs on real temporary folders, with stubs for the window and
 * for both dialogs that can name a place. Each test seeds a folder with an older file and new
 * content, saves, and then reads the folder back. What counts is which name the file ends up
 * under, what the folder shows while content is awaited, and which folder the next dialog starts
 * in.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { deferred } from "@orvane/local-core/deferred";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SaveOptions } from "../host.ts";
import { ChromiumDialogs } from "./dialogs.ts";
import type { SaveDialog } from "./save-dialog.ts";
import type { ChromiumWindow } from "./window.ts";

type ChoosePlace = (options: SaveOptions) => Promise<string | null>;

/** A person who chooses `place` in the browser's dialog, where the desktop doesn't ask them. */
function dialogsWith(place: () => string, choosePlace: ChoosePlace | undefined, folder: string) {
  const browsers = { choosePlace: async () => place() } as unknown as SaveDialog;
  // Saving only needs some window to exist, since without one it gives null before anybody is
  // asked.
  const window = {} as ChromiumWindow;
  return new ChromiumDialogs(() => window, browsers, false, "", choosePlace, folder);
}

function folderWith(name: string): string {
  const folder = mkdtempSync(join(tmpdir(), "orvane-dialogs-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, name), "older");
  writeFileSync(join(folder, "content"), "new");
  return folder;
}

// In the last case the desktop's dialog throws, so the browser's stub names Plan.txt without
// counting as asked. The name is taken, and the file lands beside it as "Plan (1).txt".
test.each<[string, ChoosePlace | undefined, string]>([
  ["replaces a file after the desktop's dialog has asked", async () => "Plan.txt", "Plan.txt"],
  ["replaces a file after the browser's dialog has asked", undefined, "Plan.txt"],
  [
    "takes the next free name where nobody was asked",
    async () => {
      throw new Error("no portal");
    },
    "Plan (1).txt",
  ],
])("a download %s", async (_name, choosePlace, expected) => {
  const folder = folderWith("Plan.txt");
  const inFolder =
    choosePlace &&
    (async (options: SaveOptions) => {
      const name = await choosePlace(options);
      return name && join(folder, name);
    });
  const dialogs = dialogsWith(() => join(folder, "Plan.txt"), inFolder, folder);
  const options = { defaultPath: "Plan.txt", content: join(folder, "content") };
  const saved = await dialogs.save(null, options);
  expect(basename(saved ?? "")).toBe(expected);
  expect(readFileSync(saved ?? "", "utf8")).toBe("new");
  if (expected !== "Plan.txt") expect(readFileSync(join(folder, "Plan.txt"), "utf8")).toBe("older");
});

// In the first case film.zip.part is taken, so the placeholder gets the next number. In the
// second, 251 + 4 characters fill the usual limit of 255, ".part" no longer fits, and a random
// name stands in.
test.each([
  ["film.zip", "film.zip (1).part"],
  [`${"x".repeat(251)}.zip`, expect.stringMatching(/^[\da-f-]{36}\.part$/)],
])("a folder shows that a file is coming, and holds no half of one", async (name, shown) => {
  const folder = folderWith(name);
  writeFileSync(join(folder, "film.zip.part"), "somebody else's");
  const before = readdirSync(folder);
  const dialogs = dialogsWith(() => join(folder, name), undefined, folder);
  // The failing round comes first, because both rounds expect the older file to be still there
  // while they wait.
  for (const path of [join(folder, "never came"), join(folder, "content")]) {
    const content = deferred<string>();
    const saved = dialogs.save(null, { defaultPath: name, content: content.promise });
    await vi.waitFor(() => expect(readdirSync(folder)).toContainEqual(shown));
    expect(readFileSync(join(folder, name), "utf8")).toBe("older");
    // Others may write in this folder, too.
    const [coming = ""] = readdirSync(folder).filter((one) => !before.includes(one));
    rmSync(join(folder, coming));
    // The placeholder becomes a link to another's file. Saving must remove the link before it
    // copies, or that file could be overwritten through it.
    symlinkSync(join(folder, "film.zip.part"), join(folder, coming));
    content.resolve(path);
    await saved.catch((error) => expect(error.message).toContain("never came"));
    expect(readdirSync(folder)).toEqual(before);
  }
  expect(readFileSync(join(folder, name), "utf8")).toBe("new");
  expect(readFileSync(join(folder, "film.zip.part"), "utf8")).toBe("somebody else's");
});

test("the next dialog opens where a file was saved, and not where that failed", async () => {
  const folder = folderWith("Plan.txt");
  const other = join(folder, "other");
  mkdirSync(other);
  const opened: string[] = [];
  // One place that works, one in a folder that doesn't exist, and one cancelled dialog. The folder
  // is remembered only after the file is in place, so the third dialog opens in "other" again.
  const places = [join(other, "a.txt"), join(folder, "none", "b.txt"), null];
  const choosePlace = async ({ defaultPath }: SaveOptions) => {
    opened.push(dirname(defaultPath));
    return places.shift() ?? null;
  };
  const dialogs = dialogsWith(() => "", choosePlace, folder);
  const options = { defaultPath: "Plan.txt", content: join(folder, "content") };
  await dialogs.save(null, options);
  await expect(dialogs.save(null, options)).rejects.toThrow("ENOENT");
  await dialogs.save(null, options);
  expect(opened).toEqual([folder, other, other]);
});
