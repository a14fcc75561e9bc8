// The files that people gave to a page by picking, dropping or pasting them. A page hands on
// the file itself, or a handle of it, and never a path: so it can't send what nobody gave it.

import { randomUUID } from "node:crypto";
import { putLast } from "@orvane/protocol/put-last";
import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";
import { HostFile } from "../../platform/host-file.ts";

const MAX_UPLOAD_HANDLES_PER_WINDOW = 500;

export interface ResolvedUpload {
  /** The parameters as the core takes them: with a path in place of each handle. */
  readonly params: RawRecord;
  readonly paths: readonly string[];
  /** Files that the page itself has made, by the names that it gave them. */
  readonly made: ReadonlyMap<string, HostFile>;
}

export class UploadFileRegistry {
  readonly #pathsByWindow = new Map<number, Map<string, string>>();

  register(pageId: number, path: string): string {
    const paths = this.#pathsByWindow.get(pageId) ?? new Map<string, string>();
    this.#pathsByWindow.set(pageId, paths);
    const handle = randomUUID();
    putLast(paths, handle, path, MAX_UPLOAD_HANDLES_PER_WINDOW);
    return handle;
  }

  forget(pageId: number): void {
    this.#pathsByWindow.delete(pageId);
  }

  clearAll(): void {
    this.#pathsByWindow.clear();
  }

  /** Undefined when the page names anything that it was not given. */
  resolve(pageId: number, command: string, params: RawRecord): ResolvedUpload | undefined {
    const paths: string[] = [];
    const made = new Map<string, HostFile>();
    const resolveSource = (source: unknown): RawRecord | undefined => {
      if (!isRecord(source) || namesPath(source)) return undefined;
      if ("data" in source) return source;
      const { fileHandle, file, ...rest } = source;
      if (file instanceof HostFile) {
        // The core looks at it as it copies it. Nobody waits for that.
        if (file.path !== "") return { ...rest, localPath: file.path };
        made.set(String(rest.localId), file);
        return rest;
      }
      const localPath = this.#pathsByWindow.get(pageId)?.get(String(fileHandle));
      if (localPath === undefined) return undefined;
      paths.push(localPath);
      return { ...rest, localPath };
    };

    if (command === "transfer.upload") {
      const resolved = "files" in params ? undefined : resolveSource(params);
      return resolved && { params: resolved, paths, made };
    }
    if (!Array.isArray(params.files) || namesPath(params)) return undefined;
    const files = params.files.map(resolveSource);
    return files.includes(undefined) ? undefined : { params: { ...params, files }, paths, made };
  }
}

function namesPath(record: RawRecord): boolean {
  return "localPath" in record || "local_path" in record;
}
