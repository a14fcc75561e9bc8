import { isAbsolute, join } from "node:path";
import { readIfThere } from "./read-if-there.ts";

/** Linux names the folder in the person's language, and says where it is in its settings. */
export function downloadsFolder(home: string, settingsDir: string): string {
  const usual = join(home, "Downloads");
  if (process.platform !== "linux") return usual;
  const settings = readIfThere(join(settingsDir, "user-dirs.dirs")) ?? "";
  const [, written = ""] = /^\s*XDG_DOWNLOAD_DIR\s*=\s*"((?:\\.|[^"\\])*)"/m.exec(settings) ?? [];
  const folder = written.replace(/^\$HOME(?=\/|$)/, () => home).replace(/\\(.)/g, "$1");
  return isAbsolute(folder) ? folder : usual;
}
