// The files of this tree that somebody wrote, by their paths from its root.

import { readdirSync } from "node:fs";
import { join, sep } from "node:path";
import { root } from "./packages.mjs";

/** @param {readonly string[]} folders @param {RegExp} ending */
export function sourceFiles(folders, ending) {
  return folders.flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: "utf8" })
      .map((path) => `${folder}/${path.replaceAll(sep, "/")}`)
      .filter((path) => ending.test(path) && !/\/(?:node_modules|dist)\//.test(path)),
  );
}
