// Settings that lie where an agent's program works, or in a folder above. It obeys them as soon as
// it starts, and they may name commands. An archive or a project can bring them along under a yes to something
// harmless, so a person sees them before the first start with them, and after every change.

import { createHash } from "node:crypto";
import {
  accessSync,
  constants,
  existsSync,
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  type Stats,
  statSync,
} from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join, relative } from "node:path";
import { ProgramTrouble, programSettings, projectGuides } from "@orvane/agent-host";
import type { CoreBase } from "../core-base.ts";
import type { Approval } from "../teammates/approval.ts";
import type { ComputerWish } from "../teammates/wish.ts";

// Programs install packages beside their settings: some 4000 files of 60 MB.
const MOST_ENTRIES = 20_000;
const MOST_BYTES = 192 * 1024 * 1024;
/** All texts on the card have so many characters together. */
const MOST_SHOWN = 200_000;
const MOST_NAMED = 100;
/** Reading so many files takes a while, and others ask the core meanwhile. */
const MOST_MS_AT_ONCE = 10;

interface FolderSettings {
  readonly wish: ComputerWish;
  readonly print: string;
  /** What is too much to read, or can't be read, may change unseen: no yes is kept. */
  readonly isWhole: boolean;
}

export type AskForSettings = (wish: ComputerWish) => Promise<Approval>;

/** Comes back once the program may start. */
export async function agreeToSettings(
  core: CoreBase,
  folder: string,
  ask: AskForSettings,
): Promise<void> {
  let agreed: string | undefined;
  // They may have changed while the person read them.
  for (;;) {
    const settings = await newSettings(core, folder);
    if (!settings || settings.print === agreed) return;
    const approval = await ask(settings.wish);
    if (!approval.isAllowed)
      throw new ProgramTrouble("settings", "The settings in its folder were not allowed");
    agreed = settings.print;
    if (settings.isWhole) core.setState(keyOf(folder), agreed);
    approval.end("done");
  }
}

/** Undefined where there are none, and where a person has agreed to just these. */
export async function newSettings(
  core: CoreBase,
  folder: string,
): Promise<FolderSettings | undefined> {
  let settings: FolderSettings | undefined;
  try {
    settings = await settingsIn(folder);
  } catch (error) {
    throw new ProgramTrouble("folder", (error as Error).message);
  }
  const isKnown = settings?.isWhole && core.state(keyOf(folder)) === settings.print;
  return isKnown ? undefined : settings;
}

const keyOf = (folder: string) => `agreed_settings:${folder}`;

async function settingsIn(folder: string): Promise<FolderSettings | undefined> {
  const tops = [
    ...namesIn(folder).filter((name) => isObeyed(folder, name)),
    ...settingsAbove(folder),
  ];
  const prints: (readonly [string, string])[] = [];
  const shown: (readonly [string, string])[] = [];
  const unseen: string[] = [];
  let [bytes, characters, isWhole] = [0, 0, true];
  // What lies deep, as packages do, comes last: the settings themselves are shown first.
  const entries = [...tops];
  const followed = new Set<string>();
  let startMs = performance.now();
  for (const name of entries) {
    if (performance.now() - startMs > MOST_MS_AT_ONCE) {
      await new Promise(setImmediate);
      startMs = performance.now();
    }
    const path = join(folder, name);
    const isLink = lstatSync(path).isSymbolicLink();
    const label = isLink ? `${name} → ${readlinkSync(path)}` : name;
    const about = readableAt(path);
    const end = isLink && about?.isDirectory() ? realpathSync(path) : undefined;
    if (isLink || !about) prints.push([label, end ?? ""]);
    // Links may lead in a circle. What was met among packages isn't on the card yet.
    const met = end && `${isPackaged(name)} ${end}`;
    // What nobody can read yet is seen once they can.
    if (!about || (met && followed.has(met))) {
      unseen.push(label);
      continue;
    }
    if (met) {
      followed.add(met);
      unseen.push(label);
    }
    if (about.isDirectory()) {
      const inner = namesIn(path);
      const room = MOST_ENTRIES - entries.length;
      entries.push(...inner.slice(0, room).map((one) => `${name}/${one}`));
      if (inner.length <= room) continue;
    }
    bytes += about.size;
    // Some of the system's own files name no size, and have no end.
    const isEndless = isLink && about.size === 0;
    if (!about.isFile() || isEndless || bytes > MOST_BYTES) {
      isWhole = false;
      prints.push([name, ""]);
      unseen.push(label);
      continue;
    }
    const content = about.size === 0 ? Buffer.alloc(0) : readFileSync(path);
    const obeyed = /\.jsonc?$/.test(name) ? withoutSchema(content) : content;
    // Programs write the list for Git by themselves, and none obeys it.
    if (basename(name) !== ".gitignore")
      prints.push([name, createHash("sha256").update(obeyed).digest("hex")]);
    // A character takes three bytes at most.
    const mayFit = !isPackaged(name) && content.length <= 3 * (MOST_SHOWN - characters);
    const text = mayFit && !content.includes(0) ? content.toString() : "";
    const isShown = text !== "" && characters + text.length <= MOST_SHOWN;
    if (isShown) {
      characters += text.length;
      shown.push([label, text]);
    } else unseen.push(`${label} (${content.length} B)`);
  }
  if (prints.length === 0) return undefined;
  return {
    wish: wishFor(folder, tops, shown, unseen),
    print: createHash("sha256").update(JSON.stringify(prints)).digest("hex"),
    isWhole,
  };
}

/** What lies in a person's home itself is their own. */
function settingsAbove(folder: string, way = "../"): readonly string[] {
  const above = dirname(folder);
  if (above === folder || above === homedir()) return [];
  const names = namesAbove(above).filter((name) => isObeyed(above, name));
  return [...names.map((name) => way + name), ...settingsAbove(above, `../${way}`)];
}

/** Some folders can't be listed, and what lies there can be opened all the same. */
function namesAbove(folder: string): readonly string[] {
  try {
    return namesIn(folder);
  } catch {
    return [...programSettings].filter((name) => existsSync(join(folder, name)));
  }
}

function isObeyed(folder: string, name: string): boolean {
  if (programSettings.has(name.toLowerCase())) return true;
  const path = join(folder, name);
  if (!projectGuides.has(name.toLowerCase()) || !existsSync(path)) return false;
  return relative(realpathSync(folder), realpathSync(path)).startsWith("..");
}

/** The card shows texts whole, and names what it doesn't show. */
function wishFor(
  folder: string,
  tops: readonly string[],
  shown: readonly (readonly [name: string, text: string])[],
  unseen: readonly string[],
): ComputerWish {
  const named = unseen.filter((name) => !isPackaged(name));
  const left = named.length - MOST_NAMED;
  const notShown = [
    ...named.slice(0, MOST_NAMED),
    ...(left > 0 ? [`… +${left}`] : []),
    ...(unseen.length > named.length ? [`node_modules/* (${unseen.length - named.length})`] : []),
  ];
  const input = {
    folder,
    path: tops.join("\n"),
    ...(notShown.length > 0 && { not_shown: notShown }),
    more: Object.fromEntries([
      ...shown.filter(([name]) => !isLock(name)),
      ...shown.filter(([name]) => isLock(name)),
    ]),
  };
  return { kind: "computer", tool: "settings", summary: "", input };
}

/**
 * Thousands of files that a program installs would bury its settings on the card. It takes no
 * settings from there; deeper, as among its commands, it may.
 */
const isPackaged = (name: string) => /^(?:\.\.\/)*[^/]+\/node_modules\//.test(name);

/** Long lists of packages, which stand below what a person wrote. */
const isLock = (name: string) => /\/(?:package-lock\.json|bun\.lock)$/.test(name);

/** Programs add this line by themselves. It says how to check the file, and does nothing. */
const withoutSchema = (content: Buffer) => {
  const line = /^\s*\{\s*(?:"\$schema"\s*:\s*"[^"\\]*"\s*,\s*)?/;
  return Buffer.from(content.toString("latin1").replace(line, "{"), "latin1");
};

function readableAt(path: string): Stats | undefined {
  try {
    accessSync(path, constants.R_OK);
    return statSync(path);
  } catch {
    return undefined;
  }
}

/** An agent's folder is made when its program first starts. */
const namesIn = (folder: string): readonly string[] =>
  existsSync(folder) ? readdirSync(folder).sort() : [];
