import { stat } from "node:fs/promises";
import { ATTACHMENT_BYTES_LIMIT } from "@orvane/protocol/records/drafts";
import type { Call } from "../call.ts";
import { fail } from "../failure.ts";
import { type Arguments, optionalText } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { NewFile } from "./file-store.ts";

/** Where the file lies on this computer; what others name as a path is none of theirs. */
function pathOf({ caller }: Pick<Call, "caller">, source: Arguments): string | null {
  return caller.isHere ? optionalText(source, "localPath") : null;
}

/** Files from other computers come beside the call that names them, and never within. */
function requireArrival({ caller }: Pick<Call, "caller">, source: Arguments): void {
  if (!caller.isHere && optionalText(source, "fileHandle") === null)
    fail("validation", "file_unreadable", "The file has to be sent by itself");
}

/** A file by the path that the shell put in place of its handle, or by its bytes. */
export async function keepSource(
  call: Call,
  file: NewFile,
  source: Arguments,
  mostBytes = ATTACHMENT_BYTES_LIMIT,
): Promise<FileRow> {
  const { core, caller, account } = call;
  requireArrival(call, source);
  const path = pathOf(call, source);
  if (path !== null) return core.files.keepCopy(file, path);
  const handle = caller.isHere ? null : optionalText(source, "fileHandle");
  if (handle !== null)
    return core.arrivals.take(account.id, handle, async (arrived) => {
      if ((await stat(arrived)).size > mostBytes)
        fail("validation", "file_too_large", `It has at most ${mostBytes} bytes`);
      return core.files.keepArrived(file, arrived);
    });
  const data = optionalText(source, "data");
  if (data === null)
    return fail("validation", "file_unreadable", "The file has neither a path nor bytes");
  return core.files.keepBytes(file, Buffer.from(data, "base64"));
}
