// The folder in which an agent works on this computer: what people attached lies in it, and
// what comes into it while the agent works belongs to its answer.

import { lstatSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import {
  deedOf,
  isInside,
  ProgramTrouble,
  type PromptPart,
  type Step,
  truePath,
  wholePath,
} from "@orvane/agent-host";
import { safeFileName } from "../files/names.ts";
import { filesIn, type NewFiles, newFiles, stateOf } from "../teammates/minds/new-files.ts";
import type { ComputerWish } from "../teammates/wish.ts";
import { changeOf, type FileNow, lookAt, type TrueChange } from "./file-wish.ts";
import { wishOf } from "./program-wish.ts";

export interface Attachment {
  readonly key: string;
  readonly name: string;
  readonly mimeType: string;
}

const ATTACHMENTS = "Attachments";

/** What was attached for any agent: each works for several conversations in one folder. */
const attached = new Set<string>();

export class AgentFolder {
  readonly #before: Map<string, number>;

  readonly path: string;

  constructor(path: string) {
    this.path = path;
    this.#before = filesIn(path);
  }

  /** A copy of its own, which it needs no yes to read. Whoever saves it follows no link. */
  async attach(
    { key, name, mimeType }: Attachment,
    save: (path: string) => Promise<void>,
  ): Promise<PromptPart> {
    const fileName = safeFileName(name);
    const attachments = await this.#ownFolder(ATTACHMENTS);
    // Another one of this name may have been worked on since.
    const isTaken = infoOf(join(attachments, fileName)) !== undefined;
    const folder = isTaken
      ? await this.#ownFolder(join(ATTACHMENTS, key.slice(0, 8)))
      : attachments;
    const path = join(folder, fileName);
    attached.add(path);
    await save(path);
    this.#before.set(path, stateOf(path));
    return { kind: "file", path, name, mimeType };
  }

  /** How much people have attached here by now. */
  attachedBytes(): number {
    const sizeOf = (path: string): number => {
      const info = infoOf(path);
      if (!info?.isDirectory()) return info?.size ?? 0;
      return readdirSync(path).reduce((sum, name) => sum + sizeOf(join(path, name)), 0);
    };
    return sizeOf(join(this.path, ATTACHMENTS));
  }

  /** What was fetched into the agent's folder may have put links there, to anywhere. */
  async #ownFolder(name: string): Promise<string> {
    const folder = join(this.path, name);
    if (infoOf(folder)?.isSymbolicLink()) rmSync(folder);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (!(await isInside(this.path, folder)))
      throw new ProgramTrouble("folder", `${name} leads out of the agent's folder`);
    return folder;
  }

  /** A link in the folder may lead anywhere: what counts is the file that it leads to. */
  async wishOf(step: Step): Promise<ComputerWish> {
    const placeOf = async (path: string) => {
      const whole = wholePath(this.path, path);
      return (await isInside(this.path, whole)) ? path : truePath(whole);
    };
    const deed = deedOf(step);
    const paths = await Promise.all(deed.paths.map(placeOf));
    if (deed.kind === "command") {
      const cwd = await truePath(wholePath(this.path, deed.cwd ?? ""));
      return wishOf({ ...deed, paths, cwd }, this.path);
    }
    if (deed.kind !== "change") return wishOf({ ...deed, paths }, this.path);
    const changes: TrueChange[] = [];
    // One step may change a large file in many places.
    const known = new Map<string, FileNow | undefined>();
    for (const change of deed.changes) {
      const place = wholePath(this.path, change.path);
      if (!known.has(place)) known.set(place, await lookAt(place));
      changes.push(changeOf({ ...change, path: await placeOf(change.path) }, known.get(place)));
    }
    return wishOf({ ...deed, paths, changes }, this.path);
  }

  /** `told`: all that the answer said and did. What it didn't name may be somebody else's. */
  made(inGroup?: boolean, told?: string): NewFiles {
    // What came for another conversation is none of this one's.
    const here = join(this.path, ATTACHMENTS);
    for (const path of attached)
      if (path.startsWith(here) && !this.#before.has(path)) this.#before.set(path, stateOf(path));
    // Whoever makes a file names it, be it in a command.
    const isOurs = (name: string) => told?.includes(name) !== false;
    return newFiles(this.path, this.#before, inGroup, isOurs);
  }
}

/** This looks at a link itself, also at one that leads nowhere. */
const infoOf = (path: string) => lstatSync(path, { throwIfNoEntry: false });
