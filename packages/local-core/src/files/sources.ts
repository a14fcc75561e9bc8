import { fail } from "../failure.ts";
import { type Arguments, optionalText } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { FileStore, NewFile } from "./file-store.ts";

/** A file by the path that the shell put in place of its handle, or by its bytes. */
export async function keepSource(
  files: FileStore,
  file: NewFile,
  source: Arguments,
): Promise<FileRow> {
  const path = optionalText(source, "localPath");
  if (path !== null) return files.keepCopy(file, path);
  const data = optionalText(source, "data");
  if (data === null)
    return fail("validation", "file_unreadable", "The file has neither a path nor bytes");
  return files.keepBytes(file, Buffer.from(data, "base64"));
}
