// Settings that lie where an agent's program works. It obeys them as soon as it starts, and they
// may name commands. An archive or a project can bring them along under a yes to something
// harmless, so a person sees them before the first start with them, and after every change.

import { createHash } from "node:crypto";
import { existsSync, lstatSync, readdirSync, readFileSync, readlinkSync } from "node:fs";
import { join } from "node:path";
import { ProgramTrouble, programSettings } from "@orvane/agent-host";
import type { CoreBase } from "../core-base.ts";
import type { Approval } from "../teammates/approval.ts";
import type { ComputerWish } from "../teammates/minds/mind.ts";

const MOST_ENTRIES = 5000;
const MOST_BYTES = 32 * 1024 * 1024;
/** Of all texts on the card. */
const MOST_SHOWN = 200_000;
const MOST_NAMED = 100;

interface FolderSettings {
  readonly wish: ComputerWish;
  readonly print: string;
  /** Where a link leads, and what is too much to read, may change unseen: no yes is kept. */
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
    const settings = newSettings(core, folder);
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
export function newSettings(core: CoreBase, folder: string): FolderSettings | undefined {
  let settings: FolderSettings | undefined;
  try {
    settings = settingsIn(folder);
  } catch (error) {
    throw new ProgramTrouble("folder", (error as Error).message);
  }
  const isKnown = settings?.isWhole && core.state(keyOf(folder)) === settings.print;
  return isKnown ? undefined : settings;
}

const keyOf = (folder: string) => `agreed_settings:${folder}`;

function settingsIn(folder: string): FolderSettings | undefined {
  const tops = namesIn(folder).filter((name) => programSettings.has(name.toLowerCase()));
  const prints: (readonly [string, string])[] = [];
  const shown: (readonly [string, string])[] = [];
  const unseen: string[] = [];
  let [bytes, characters, isWhole] = [0, 0, true];
  // What lies deep, as packages do, comes last: the settings themselves are shown first.
  const entries = [...tops];
  for (const name of entries) {
    const path = join(folder, name);
    const about = lstatSync(path);
    if (about.isDirectory()) {
      const inner = namesIn(path);
      const room = MOST_ENTRIES - entries.length;
      entries.push(...inner.slice(0, room).map((one) => `${name}/${one}`));
      if (inner.length <= room) continue;
    }
    bytes += about.size;
    if (!about.isFile() || bytes > MOST_BYTES) {
      const target = about.isSymbolicLink() ? ` → ${readlinkSync(path)}` : "";
      isWhole = false;
      prints.push([name, target]);
      unseen.push(`${name}${target}`);
      continue;
    }
    const content = readFileSync(path);
    prints.push([name, createHash("sha256").update(content).digest("hex")]);
    const text = content.toString();
    const isShown = text !== "" && !text.includes("\0") && characters + text.length <= MOST_SHOWN;
    if (isShown) {
      characters += text.length;
      shown.push([name, text]);
    } else unseen.push(`${name} (${content.length} B)`);
  }
  if (prints.length === 0) return undefined;
  const left = unseen.length - MOST_NAMED;
  const notShown = [...unseen.slice(0, MOST_NAMED), ...(left > 0 ? [`… +${left}`] : [])];
  const input = {
    folder,
    path: tops.join("\n"),
    ...(notShown.length > 0 && { not_shown: notShown }),
    more: Object.fromEntries(shown),
  };
  return {
    wish: { kind: "computer", tool: "settings", summary: "", input },
    print: createHash("sha256").update(JSON.stringify(prints)).digest("hex"),
    isWhole,
  };
}

/** An agent's folder is made when its program first starts. */
const namesIn = (folder: string): readonly string[] =>
  existsSync(folder) ? readdirSync(folder).sort() : [];
