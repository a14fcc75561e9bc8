import { stat } from "node:fs/promises";
import type { Call } from "../call.ts";
import { fail } from "../failure.ts";
import { type Arguments, optionalText } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { NewFile } from "./file-store.ts";

/**
 * A file by the path that the shell put in place of its handle, or by its bytes. Those from other
 * computers come beside the call that names them, and what is named as a path there is none of ours.
 */
export async function keepSource(
  { core, caller, account }: Call,
  file: NewFile,
  source: Arguments,
  mostBytes: number,
): Promise<FileRow> {
  if (!caller.isHere) {
    const handle = optionalText(source, "fileHandle");
    if (handle === null)
      return fail("validation", "file_unreadable", "The file has to be sent by itself");
    return core.arrivals.take(account.id, handle, async (arrived) => {
      if ((await stat(arrived)).size > mostBytes)
        fail("validation", "file_too_large", `It has at most ${mostBytes} bytes`);
      return core.files.keepArrived(file, arrived);
    });
  }
  const path = optionalText(source, "localPath");
  if (path !== null) return core.files.keepCopy(file, path);
  const data = optionalText(source, "data");
  if (data === null)
    return fail("validation", "file_unreadable", "The file has neither a path nor bytes");
  return core.files.keepBytes(file, Buffer.from(data, "base64"));
}
