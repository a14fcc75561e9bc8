// Files that came into an agent's folder while it worked, whichever way they were made, and those
// that it changed so that only another look shows how.

import { type Dirent, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { plainly } from "../answers/reminder.ts";
import type { MadeFile } from "../answers/reply.ts";
import { say } from "../spoken/spoken.ts";

/** Enough for what people ask for; a project that was fetched is none of it. */
const ATTACHED = 10;
/** A chart for each month, or the pages of a document. */
export const MOST_MADE = 30;
export const MOST_MADE_BYTES = 32 * 1024 * 1024;
const LOOKED_AT = 5000;
const DEPTH = 4;
const leftOut = /^(?:\..*|node_modules|__pycache__|target|dist|build)$/;

/** Each with what tells its state from a later one. */
export function filesIn(folder: string): Map<string, number> {
  const found = new Map<string, number>();
  const look = (place: string, depth: number) => {
    let entries: Dirent[] = [];
    try {
      entries = readdirSync(place, { withFileTypes: true });
    } catch {
      // It may be gone by now.
    }
    for (const entry of entries) {
      if (found.size >= LOOKED_AT) return;
      if (leftOut.test(entry.name)) continue;
      const path = join(place, entry.name);
      if (entry.isFile()) found.set(path, stateOf(path));
      else if (entry.isDirectory() && depth < DEPTH) look(path, depth + 1);
    }
  };
  look(folder, 0);
  return found;
}

/** Of notes and code, a difference tells more than the whole file. */
const toldAsText = /^(?:text\/(?:plain|markdown)|application\/(?:json|octet-stream))$/;

const changedAt = (path: string) => statSync(path, { throwIfNoEntry: false })?.mtimeMs;

export const stateOf = (path: string): number =>
  toldAsText.test(mimeTypeOf(path)) ? 0 : (changedAt(path) ?? 0);

/**
 * An agent may work for several conversations, and what it made for one is nothing for a group.
 * A person gets it twice rather than not at all: whose it is, nobody can tell for sure.
 */
const handed = new Map<string, number | undefined>();

export interface NewFiles {
  readonly files: readonly MadeFile[];
  /** The names of those that no message takes. */
  readonly tooLarge: readonly string[];
  /** There are more, which the answer didn't name. */
  readonly isSomeLeft: boolean;
}

export function newFiles(
  folder: string,
  before: ReadonlyMap<string, number>,
  inGroup = false,
  isOurs: (name: string) => boolean = () => true,
): NewFiles {
  if (before.size >= LOOKED_AT) return { files: [], tooLarge: [], isSomeLeft: false };
  const fresh = [...filesIn(folder)].flatMap(([path, state]) =>
    before.get(path) === state || (inGroup && handed.get(path) === changedAt(path)) ? [] : [path],
  );
  const paths = inGroup ? fresh.filter((path) => isOurs(basename(path))) : fresh;
  const pieces = paths.filter((path) => !toldAsText.test(mimeTypeOf(path)));
  const arePieces = pieces.length > paths.length / 2 && pieces.length <= MOST_MADE;
  const handedOver = paths.length <= ATTACHED ? paths : arePieces ? pieces : [];
  const inOrder = handedOver.sort((one, other) =>
    one.localeCompare(other, "en", { numeric: true }),
  );
  const files: MadeFile[] = [];
  const tooLarge: string[] = [];
  for (const path of inOrder) {
    handed.set(path, changedAt(path));
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
    const name = basename(path);
    if (size > MOST_MADE_BYTES) tooLarge.push(name);
    else if (size > 0) files.push({ name, mimeType: mimeTypeOf(path), bytes: readFileSync(path) });
  }
  return { files, tooLarge, isSomeLeft: paths.length < fresh.length };
}

/** People look for what they were promised. */
export const tooLargeText = (locale: string, names: readonly string[]): string =>
  names.length === 0 ? "" : say(locale, "made.too_large", { names: names.map(plainly).join(", ") });

/** Whose these are, nobody knows: not even their names are told. */
export const leftText = (locale: string, { isSomeLeft }: NewFiles): string =>
  isSomeLeft ? say(locale, "made.left", {}) : "";

const mimeTypes: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  webp: "image/webp",
  svg: "image/svg+xml",
  pdf: "application/pdf",
  html: "text/html",
  md: "text/markdown",
  csv: "text/csv",
  txt: "text/plain",
  json: "application/json",
  mp3: "audio/mpeg",
  wav: "audio/wav",
  mp4: "video/mp4",
  webm: "video/webm",
  mov: "video/quicktime",
  zip: "application/zip",
  gz: "application/gzip",
  epub: "application/epub+zip",
  odt: "application/vnd.oasis.opendocument.text",
  ods: "application/vnd.oasis.opendocument.spreadsheet",
  glb: "model/gltf-binary",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
};

export const mimeTypeOf = (path: string) =>
  mimeTypes[/\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? ""] ?? "application/octet-stream";
