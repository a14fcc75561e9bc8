// Pictures as models see them: as they are, or in a smaller copy.

import { canBeSeen, type Picture } from "@orvane/model-servers";
import type { CoreBase } from "../../core-base.ts";
import { shrinkPicture } from "../../office/office-work.ts";
import type { FileRow } from "../../store/rows.ts";

/** Larger ones would take too long to make smaller. */
const MOST_BYTES = 60 * 1024 * 1024;
const MOST_KEPT = 8;

/** A question may be asked again with fewer words, and a picture be looked at again. */
const latest = new Map<string, Promise<Picture | undefined>>();

/** Undefined for what is no picture, or none that can be read. */
export function seenPicture(core: CoreBase, file: FileRow): Promise<Picture | undefined> {
  const { key, mime_type: mimeType, size } = file;
  if (canBeSeen(mimeType, size))
    return Promise.resolve({ mimeType, bytes: core.files.bytesOf(file) });
  if (!/^image\/(?:png|jpeg|gif|bmp|x-ms-bmp|tiff)$/.test(mimeType) || size > MOST_BYTES)
    return Promise.resolve(undefined);
  const smaller =
    latest.get(key) ??
    shrinkPicture([file.account_id, file.conversation_id], async () =>
      core.files.bytesOf(file),
    ).then((bytes) => bytes && { mimeType: "image/jpeg", bytes });
  latest.delete(key);
  latest.set(key, smaller);
  const [oldest] = latest.keys();
  if (latest.size > MOST_KEPT && oldest !== undefined) latest.delete(oldest);
  return smaller;
}
