import type { Call } from "../call.ts";
import { fail } from "../failure.ts";
import { type Arguments, optionalText } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { NewFile } from "./file-store.ts";

/** Where the file lies on this computer; what others name as a path is none of theirs. */
export function pathOf({ caller }: Pick<Call, "caller">, source: Arguments): string | null {
  return caller.isHere ? optionalText(source, "localPath") : null;
}

/** A file by the path that the shell put in place of its handle, or by its bytes. */
export async function keepSource(call: Call, file: NewFile, source: Arguments): Promise<FileRow> {
  const { core, caller, account } = call;
  const path = pathOf(call, source);
  if (path !== null) return core.files.keepCopy(file, path);
  const handle = caller.isHere ? null : optionalText(source, "fileHandle");
  if (handle !== null)
    return core.arrivals.take(account.id, handle, (arrived) =>
      core.files.keepArrived(file, arrived),
    );
  const data = optionalText(source, "data");
  if (data === null)
    return fail("validation", "file_unreadable", "The file has neither a path nor bytes");
  return core.files.keepBytes(file, Buffer.from(data, "base64"));
}
