// The folder in which an agent works on this computer: what people attached lies in it, and
// what comes into it while the agent works belongs to its answer.

import { existsSync, lstatSync, mkdirSync, rmSync } from "node:fs";
import { dirname, isAbsolute, join } from "node:path";
import { isInside, type PromptPart, type Step, truePath } from "@orvane/agent-host";
import { safeFileName } from "../files/names.ts";
import type { MadeFile } from "../teammates/answers/reply.ts";
import type { ComputerWish } from "../teammates/minds/mind.ts";
import { filesIn, newFiles } from "../teammates/minds/new-files.ts";
import { wishOf } from "../teammates/minds/program-wish.ts";

export interface Attachment {
  readonly key: string;
  readonly name: string;
  readonly mimeType: string;
}

export class AgentFolder {
  readonly #before: ReadonlySet<string>;

  readonly path: string;

  constructor(path: string) {
    this.path = path;
    this.#before = filesIn(path);
  }

  /** A copy of its own, which it needs no yes to read. */
  async attach(
    { key, name, mimeType }: Attachment,
    save: (path: string) => Promise<void>,
  ): Promise<PromptPart> {
    const folder = join(this.path, "Attachments");
    const fileName = safeFileName(name);
    // What was fetched into the agent's folder may have put a link there, to anywhere.
    if (lstatSync(folder, { throwIfNoEntry: false })?.isSymbolicLink()) rmSync(folder);
    // Another one of this name may have been worked on since.
    const path = existsSync(join(folder, fileName))
      ? join(folder, key.slice(0, 8), fileName)
      : join(folder, fileName);
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    await save(path);
    return { kind: "file", path, name, mimeType };
  }

  /** A link in the folder may lead anywhere: what counts is the file that it leads to. */
  async wishOf(step: Step): Promise<ComputerWish> {
    const placeOf = async (path: string) => {
      const whole = isAbsolute(path) ? path : join(this.path, path);
      return (await isInside(this.path, whole)) ? path : truePath(whole);
    };
    const paths = await Promise.all(step.paths.map(placeOf));
    const changes = await Promise.all(
      step.changes.map(async (change) => ({ ...change, path: await placeOf(change.path) })),
    );
    return wishOf({ ...step, paths, changes }, this.path);
  }

  made(): MadeFile[] {
    return newFiles(this.path, this.#before);
  }
}
