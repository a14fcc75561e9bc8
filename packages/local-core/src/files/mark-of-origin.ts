import { execFile } from "node:child_process";
import { writeFile } from "node:fs/promises";
import { promisify } from "node:util";

/**
 * Tells the system that others sent this file, so that it warns before anything in it
 * runs. Linux knows no such mark.
 */
export async function markOrigin(path: string): Promise<void> {
  try {
    if (process.platform === "win32")
      await writeFile(`${path}:Zone.Identifier`, "[ZoneTransfer]\r\nZoneId=3\r\n");
    if (process.platform !== "darwin") return;
    const now = Math.floor(Date.now() / 1000).toString(16);
    const mark = ["-w", "com.apple.quarantine", `0081;${now};Orvane;`, path];
    await promisify(execFile)("xattr", mark);
  } catch (error) {
    // Some drives hold no marks.
    console.warn("[Core] a file bears no mark of its origin:", error);
  }
}
