// Which office format a file is in, older ones counted as their newer twins. What it holds
// tells: its name may say another.

import type { DocumentFormat } from "@orvane/core/errors/resource-limit-record";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { CompoundFile } from "../compound/compound-file.ts";
import { olderFormatOf } from "../compound/older-format.ts";
import { OfficePackage } from "../package/office-package.ts";

/**
 * Everything else in a file belongs to one part, whose type tells the format. Files with
 * macros have types of their own.
 */
const mainTypes: readonly (readonly [type: RegExp, format: DocumentFormat])[] = [
  [/word/, "docx"],
  [/presentation/, "pptx"],
  [/spreadsheet|excel/, "xlsx"],
];

/** Undefined for whatever no viewer could read. */
export function formatOfFile(bytes: Uint8Array): DocumentFormat | undefined {
  const older = olderFormatOf(CompoundFile.open(bytes));
  if (older) return `${older}x`;
  try {
    const file = new OfficePackage(bytes, defaultResourcePolicy);
    const main = file.relationshipsOf("").firstPart("officeDocument") ?? "";
    const mainType = file.contentTypeOf(main) ?? "";
    return mainTypes.find(([type]) => type.test(mainType))?.[1];
  } catch {
    return undefined;
  }
}
