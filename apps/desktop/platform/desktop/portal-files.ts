// The desktop's own dialog for a place to save a file in.

import { basename, dirname, isAbsolute } from "node:path";
import { fileURLToPath } from "node:url";
import type { SaveOptions } from "../host.ts";
import type { Portal } from "./portal.ts";

/** Files are picked by a pattern for their name, and not by their kind. */
const GLOB = 0;

/** Null when the person cancels. */
export async function choosePlace(
  portal: Portal,
  { title, defaultPath, filters = [] }: Omit<SaveOptions, "content"> & { readonly title: string },
): Promise<string | null> {
  const kinds = filters.map(({ name, extensions }) => [
    name,
    extensions.map((extension) => [GLOB, `*.${extension}`]),
  ]);
  const folder = Buffer.from(`${dirname(defaultPath)}\0`);
  const chosen = await portal.ask({
    service: "FileChooser",
    member: "SaveFile",
    signature: "ssa{sv}",
    body: (options) => [
      "",
      title,
      [
        ...options,
        ["current_name", ["s", basename(defaultPath)]],
        ...(isAbsolute(defaultPath) ? [["current_folder", ["ay", folder]]] : []),
        ...(kinds.length > 0 ? [["filters", ["a(sa(us))", kinds]]] : []),
      ],
    ],
  });
  const uris = chosen?.get("uris");
  return Array.isArray(uris) && typeof uris[0] === "string" ? fileURLToPath(uris[0]) : null;
}
