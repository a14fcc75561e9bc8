// Files that came into an agent's folder while it worked, whichever way they were made.

import { type Dirent, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { MadeFile } from "../answers/reply.ts";

/** Enough for what people ask for; a project that was fetched is none of it. */
const ATTACHED = 10;
const ATTACHED_BYTES = 32 * 1024 * 1024;
const LOOKED_AT = 5000;
const DEPTH = 4;
const leftOut = /^(?:\..*|node_modules|__pycache__|target|dist|build|Attachments)$/;

export function filesIn(folder: string): ReadonlySet<string> {
  const found = new Set<string>();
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
      if (entry.isFile()) found.add(path);
      else if (entry.isDirectory() && depth < DEPTH) look(path, depth + 1);
    }
  };
  look(folder, 0);
  return found;
}

export function newFiles(folder: string, before: ReadonlySet<string>): MadeFile[] {
  const paths = [...filesIn(folder)].filter((path) => !before.has(path));
  if (before.size >= LOOKED_AT || paths.length > ATTACHED) return [];
  return paths.flatMap((path) => {
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
    if (size === 0 || size > ATTACHED_BYTES) return [];
    return [{ name: basename(path), mimeType: mimeTypeOf(path), bytes: readFileSync(path) }];
  });
}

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
  mp4: "video/mp4",
  glb: "model/gltf-binary",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
};

const mimeTypeOf = (path: string) =>
  mimeTypes[/\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? ""] ?? "application/octet-stream";
