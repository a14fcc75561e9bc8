// Which files a program may reach while it answers one question: those of its folder, and what the
// person has said yes to. Places count by where they truly lie.

import { readdir } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { deedOf } from "./deed.ts";
import { isInside, readPlainFile, readText, truePath, wholePath } from "./folder.ts";
import { programSettings, projectGuides } from "./known-programs.ts";
import type { FileChange, Step } from "./talk.ts";

interface ShownChange extends FileChange {
  /** What the whole file held when the person was asked; null where there was none. */
  readonly whole: string | null;
}

interface ShownFiles {
  readonly changes: readonly ShownChange[];
  readonly paths: readonly string[];
}

export class AllowedFiles {
  readonly #folder: string;
  /** Outside the folder. */
  readonly #readable = new Set<string>();
  /** Only exactly these. */
  readonly #changes: ShownChange[] = [];

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** What a step is about. The places of a command are not among them. */
  async filesIn(step: Step): Promise<ShownFiles> {
    const deed = deedOf(step);
    const placeOf = (path: string) => truePath(wholePath(this.#folder, path));
    const shown: ShownChange[] = [];
    // One step may change a large file in many places.
    const texts = new Map<string, string | null>();
    for (const change of deed.kind === "change" ? deed.changes : []) {
      const path = await placeOf(change.path);
      const whole = texts.get(path) ?? (await fileText(path));
      texts.set(path, whole);
      shown.push({ ...change, path, whole });
    }
    const read = deed.kind === "read" ? await Promise.all(deed.paths.map(placeOf)) : [];
    return { changes: shown, paths: [...read, ...shown.map(({ path }) => path)] };
  }

  /** `shown`: the files of the step when the person was asked. */
  async add(step: Step, shown: ShownFiles): Promise<void> {
    // Where a link has another target by now, the yes was for neither.
    const now = await this.filesIn(step);
    for (const path of shown.paths) if (now.paths.includes(path)) this.#readable.add(path);
    this.#changes.push(...shown.changes.filter(({ path }) => now.paths.includes(path)));
  }

  /**
   * With a file, a program reads the guides that lie around it. One that is a link to elsewhere is
   * as much a part of the step as the file.
   */
  async withGuides(step: Step): Promise<Step> {
    const deed = deedOf(step);
    if (deed.kind !== "read") return step;
    const guides = new Set<string>();
    for (const path of deed.paths) {
      let place = dirname(wholePath(this.#folder, path));
      for (; place.startsWith(this.#folder + sep); place = dirname(place))
        for (const name of await readdir(place).catch(() => []))
          if (projectGuides.has(name.toLowerCase())) guides.add(join(place, name));
    }
    const elsewhere: string[] = [];
    for (const guide of guides) if (!(await isInside(this.#folder, guide))) elsewhere.push(guide);
    return elsewhere.length > 0 ? { ...step, paths: [...step.paths, ...elsewhere] } : step;
  }

  /** Whether it reads nothing but what truly lies in the folder. */
  async isOwnReading(step: Step): Promise<boolean> {
    const deed = deedOf(step);
    // A search that names no place is one in the folder.
    if (deed.kind !== "search" && (deed.kind !== "read" || deed.paths.length === 0)) return false;
    const areInside = deed.paths.map((path) =>
      isInside(this.#folder, wholePath(this.#folder, path)),
    );
    return (await Promise.all(areInside)).every(Boolean);
  }

  /** `after` is what the file shall hold; undefined to read it. */
  async has(place: string, after: string | undefined): Promise<boolean> {
    const isChange = after !== undefined;
    if (!(isChange && isSetting(place)) && (await isInside(this.#folder, place))) return true;
    if (!isChange) return this.#readable.has(place);
    const now = await fileText(place);
    return this.#changes.some((one) => one.path === place && leadsTo(one, now, after));
  }
}

/** Whatever a file holds, somebody may change it while the person is asked. */
export const fileText = (path: string) =>
  readText(path)
    .catch(async () => (await readPlainFile(path)).toString("latin1"))
    .catch(() => null);

/** Whoever writes these decides what the program asks about. */
const isSetting = (place: string) =>
  place.split(sep).some((name) => programSettings.has(name.toLowerCase()));

/** Some changes name the whole text, others the part that is replaced: the person saw which. */
function leadsTo(change: ShownChange, before: string | null, after: string): boolean {
  const [old, now, part, wanted, whole] = [
    ...[change.before, before, change.after, after, change.whole],
  ].map((text) => text?.replaceAll("\r\n", "\n"));
  if (!old || !now?.includes(old)) return part === wanted && (now === whole || now === wanted);
  const [first = "", ...others] = now.split(old);
  return (
    wanted === `${first}${part}${others.join(old)}` || wanted === [first, ...others].join(part)
  );
}
