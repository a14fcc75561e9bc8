import { readdirSync } from "node:fs";

const MOST_NAMES = 40;

/** What a person sees of a folder: no hidden names, and not thousands of them. */
export function folderList(path: string): string {
  const names = readdirSync(path, { withFileTypes: true })
    .filter(({ name }) => !name.startsWith("."))
    .map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name))
    .sort((left, right) => left.localeCompare(right));
  const more = names.length - MOST_NAMES;
  return [
    ...names.slice(0, MOST_NAMES),
    ...(more > 0 ? [`… and ${more} more`] : []),
    ...(names.length === 0 ? ["(nothing but hidden files)"] : []),
  ].join("\n");
}
