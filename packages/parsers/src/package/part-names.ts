// Parts go by their entry names in the package: no leading slash, "/" between the
// segments. Whatever could point out of the package has none.

/** Some programs write entries with backslashes, or from the root. */
export function partNameOfEntry(entry: string): string | undefined {
  const name = entry.replaceAll("\\", "/").replace(/^\/+/, "");
  return isInPackage(name) ? name : undefined;
}

function isInPackage(name: string): boolean {
  return name !== "" && !/^[a-z]:/i.test(name) && !name.split("/").includes("..");
}

/** The part that a relationship's target names, seen from the part that has the relationship. */
export function resolveTarget(source: string, target: string): string | undefined {
  const [path = ""] = target.split(/[?#]/, 1);
  const segments = path.startsWith("/") ? [] : source.split("/").slice(0, -1);
  for (const segment of path.split("/")) {
    if (segment === "" || segment === ".") continue;
    if (segment !== "..") segments.push(segment);
    else if (segments.pop() === undefined) return undefined;
  }
  const name = segments.join("/");
  return isInPackage(name) ? name : undefined;
}

export function relationshipsPartOf(part: string): string {
  const at = part.lastIndexOf("/") + 1;
  return `${part.slice(0, at)}_rels/${part.slice(at)}.rels`;
}

export function extensionOf(part: string): string {
  const name = part.slice(part.lastIndexOf("/") + 1);
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot + 1).toLowerCase();
}
