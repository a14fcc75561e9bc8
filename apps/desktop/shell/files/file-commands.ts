// Pages' commands that touch the person's files: uploads go to the core by path, or by their
// bytes where the page made them, and what was sent to people is saved, shown, opened or sent on.

import { lstat, writeFile } from "node:fs/promises";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import type { WindowHost } from "../../platform/host.ts";
import type { HostFile } from "../../platform/host-file.ts";
import type { CoreHost } from "../core/core-host.ts";
import type { PageCommand, PageCommands, PageRequest } from "../page-command.ts";
import { isDocumentPath } from "./document-path.ts";
import { type ChosenPictures, isOutside, pictureBytes } from "./outside-files.ts";
import { saveFile } from "./save-file.ts";
import type { UploadFileRegistry } from "./upload-files.ts";

export interface FileCommandParts {
  readonly core: Pick<CoreHost, "command" | "receiveFile">;
  readonly host: Pick<WindowHost, "dialogs" | "system">;
  readonly uploadFiles: UploadFileRegistry;
  readonly chosenPictures: ChosenPictures;
  /**
   * Numbers the answers that are made here. What the core answers is passed on with whatever it
   * carries.
   */
  readonly nextRev: () => number;
}

/**
 * One answer for two cases: a path that leads to no regular file, and a picture of the web whose
 * bytes can't be gathered.
 */
const unreadable = coreFailure("validation", "file_unreadable", "not a regular file");
const noPicture = coreFailure("not_found", "not_found", "no picture came from there");

export function fileCommands(parts: FileCommandParts) {
  const { core, uploadFiles, chosenPictures, nextRev } = parts;
  const { dialogs, system } = parts.host;

  const upload =
    (name: string): PageCommand =>
    async ({ page, params, newContext }) => {
      // Handles are looked up under the id of the asking page, so one that another window
      // registered resolves to nothing. The result carries the parameters for the core, the paths
      // behind handles, and the files that exist only as bytes.
      const upload = uploadFiles.resolve(page.id, name, params);
      if (!upload) {
        return coreFailure(
          "permission",
          "FILE_NOT_REGISTERED",
          "this file was not picked, dropped or pasted in this window",
        );
      }
      // All paths are looked at before the core hears of the upload. One bad path among several
      // refuses the whole call, so nothing is staged by halves.
      for (const path of upload.paths) if (!(await isRegularFile(path))) return unreadable;
      const result = await core.command(newContext(), name, upload.params);
      // Bytes follow only once the core has accepted the upload, and the page has its answer
      // without waiting for them.
      if (result.ok) void bringMade(upload.made);
      return result;
    };

  /** Their bytes come beside all other calls, which they would hold up. */
  const bringMade = async (files: ReadonlyMap<string, HostFile>): Promise<void> => {
    // The name is the page's `localId`, by which the core can match the bytes to the entry it got
    // without a path. Files are read one after another, not all at once.
    for (const [name, file] of files) core.receiveFile(name, await file.read());
  };

  // Asks the core for a file on this computer and gives back both its answer and the path in it.
  // Callers need both: without a path they return the core's own answer. A caller that makes a
  // second call passes its context, so that both share one trace.
  const localCopy = async (
    { params, newContext }: PageRequest,
    context = newContext(),
    more: object = {},
  ) => {
    const { url, name } = params;
    const wanted = { url, name, ...more };
    const result = await core.command(context, "system.quickLookAttachment", wanted);
    return { result, path: pathIn(result) };
  };

  /** True when the file was handed to the application for its kind. */
  const openOrReveal = async (path: string, shownName: unknown): Promise<boolean> => {
    // The path and the name that the person saw must both be those of a document. A file `x.sh`
    // shown as `x.txt` is only revealed in its folder, and so is `x.txt` shown as `run.command`.
    if (!isDocumentPath(path) || !isDocumentPath(String(shownName))) {
      system.revealPath(path);
      return true;
    }
    try {
      await system.openPath(path);
      return true;
    } catch (error) {
      console.warn("[Main] the system opens no such file:", error);
      system.revealPath(path);
      return false;
    }
  };

  return {
    "conv.stageAttachment": upload("conv.stageAttachment"),
    "transfer.upload": upload("transfer.upload"),

    "system.showPicture"({ params: { url } }) {
      // Choosing only notes the address under a new one. Nothing is fetched until that new address
      // is asked for.
      if (!isOutside(url)) return coreFailure("validation", "invalid_url", "no picture of the web");
      return { ok: true, rev: nextRev(), data: { address: chosenPictures.choose(url) } };
    },

    async "system.downloadAttachment"({ window, params, newContext }) {
      const { url, suggestedName } = params;
      // `destPath` lies in a temporary folder of `saveFile`, not where the person wants the file.
      // A failure returned from here makes `saveFile` give up, and the chosen place stays as it
      // was.
      return saveFile(dialogs, window, suggestedName, async (destPath) => {
        // `destPath` stands after the spread, so a page that sends one of its own can't choose
        // where the core writes.
        if (!isOutside(url))
          return core.command(newContext(), "system.downloadAttachment", { ...params, destPath });
        const picture = await chosenPictures.fetchPicture(url);
        if (!picture) return noPicture;
        await writeFile(destPath, picture.body);
        return { ok: true, rev: nextRev(), data: {} };
      });
    },

    async "system.saveText"({ window, params }) {
      return saveFile(dialogs, window, params.suggestedName, async (path) => {
        await writeFile(path, String(params.text));
        return { ok: true, rev: nextRev(), data: {} };
      });
    },

    // No system of ours lends us its quick preview: the file's own application shows it.
    async "system.quickLookAttachment"(request) {
      const { result, path } = await localCopy(request);
      // A request without a window still has the copy made, but nothing opens. The page gets the
      // core's answer either way.
      if (path !== undefined && request.window) await openOrReveal(path, request.params.name);
      return result;
    },

    async "system.offerAttachment"(request) {
      const { url, isAhead } = request.params;
      const drag = { toDrag: true, isAhead };
      // The context is passed only because the drag options come after it. They reach the core
      // beside `url` and `name`.
      const { result, path } = await localCopy(request, request.newContext(), drag);
      if (path === undefined) return result;
      // The file is offered under the address by which the page knows it, and the answer waits for
      // that. A page told earlier could start a drag with nothing to give.
      await request.page.offerFile(String(url), path);
      return { ok: true, rev: nextRev(), data: {} };
    },

    async "system.openAttachmentExternal"(request) {
      const { url } = request.params;
      if (isOutside(url)) {
        await system.openExternal(url.replace(/^http:/i, "https:"));
        return { ok: true, rev: nextRev(), data: { opened: true } };
      }
      const { result, path } = await localCopy(request);
      if (path === undefined) return result;
      const opened = await openOrReveal(path, request.params.name);
      return { ok: true, rev: nextRev(), data: { opened } };
    },

    async "conv.forwardAttachment"(request) {
      // Made once and used for both the copy and the staging, so that the two can be followed as
      // one action.
      const context = request.newContext();
      const { workspaceId, convStreamId, url, name, mimeType } = request.params;
      const stage = (file: object) => {
        // `file` is spread last, so a picture's own content type replaces what the page claimed:
        // `image/gif` gives way to `image/png`. A local file brings no type, and an empty one
        // becomes the general binary type.
        const files = [{ name, mimeType: mimeType || "application/octet-stream", ...file }];
        const params = { workspaceId, convStreamId, files };
        return core.command(context, "conv.stageAttachment", params);
      };
      if (isOutside(url)) {
        const picture = await chosenPictures.fetchPicture(url);
        if (!picture) return noPicture;
        const bytes = await pictureBytes(picture).catch(() => undefined);
        if (!bytes) return unreadable;
        return stage({ mimeType: picture.contentType, data: bytes.toString("base64") });
      }
      const { result, path } = await localCopy(request, context);
      if (path === undefined) return result;
      // The copy passes the same test as an upload before its path is staged.
      return (await isRegularFile(path)) ? stage({ localPath: path }) : unreadable;
    },
  } satisfies PageCommands;
}

/**
 * Undefined stands for a failure and also for a success whose data has no text as `path`. Callers
 * return the core's answer in both cases.
 */
function pathIn(result: CoreResult): string | undefined {
  if (!result.ok) return undefined;
  const { path } = result.data as { readonly path?: unknown };
  return typeof path === "string" ? path : undefined;
}

/** A link to a file is none: it could lead anywhere by now. */
async function isRegularFile(path: string): Promise<boolean> {
  // `lstat` looks at the link itself, where `stat` would follow it. Folders and paths that can't
  // be read count as no regular file too.
  return lstat(path).then(
    (found) => found.isFile(),
    () => false,
  );
}
