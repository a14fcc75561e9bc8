// Finds what a wrong word may have been meant to be, in a thread of its own: reading a
// dictionary takes up to a second, and some words take as long.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { parentPort, workerData } from "node:worker_threads";
import { gunzipSync } from "node:zlib";
import { type Hunspell, loadModule } from "hunspell-asm";

export interface SpellingStart {
  /** Where the dictionaries lie. */
  readonly folder: string;
  readonly codes: readonly string[];
}

export interface SpellingAnswer {
  readonly id: number;
  /** Undefined when the word is right in one of the languages. */
  readonly corrections: readonly string[] | undefined;
}

async function openDictionaries({ folder, codes }: SpellingStart): Promise<readonly Hunspell[]> {
  const { create, mountBuffer } = await loadModule();
  const mount = (name: string) =>
    mountBuffer(gunzipSync(readFileSync(join(folder, `${name}.gz`))), name);
  return codes.map((code) => create(mount(`${code}.aff`), mount(`${code}.dic`)));
}

const opened = openDictionaries(workerData);

parentPort?.on("message", async ({ id, word }: { id: number; word: string }) => {
  const dictionaries = await opened;
  const isRight = dictionaries.some((dictionary) => dictionary.spell(word));
  const corrections = isRight
    ? undefined
    : [...new Set(dictionaries.flatMap((dictionary) => dictionary.suggest(word)))];
  parentPort?.postMessage({ id, corrections } satisfies SpellingAnswer);
});
