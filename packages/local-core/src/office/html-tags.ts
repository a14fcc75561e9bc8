// Which tags of a text are HTML. All others are words: people write "<name>" where a name
// belongs, "List<String>", and "a<b and c>d".

import type { Nodes, Root } from "mdast";

const names: ReadonlySet<string> = new Set(
  (
    "a abbr address article aside b bdi bdo big blockquote body br button caption center cite code " +
    "col colgroup data dd del details dfn dialog div dl dt em embed fieldset figcaption figure font " +
    "footer form h1 h2 h3 h4 h5 h6 head header hr html i iframe img input ins kbd label legend li " +
    "link main map mark menu meta nav object ol optgroup option output p picture pre progress q rp " +
    "rt ruby s samp script search section select small source span strike strong style sub summary " +
    "sup svg table tbody td template textarea tfoot th thead time title tr track tt u ul var video wbr"
  ).split(" "),
);
const withoutEnd = /^(?:br|col|embed|hr|img|input|link|meta|source|track|wbr)$/;

const tag = /^<(\/?)([a-z][a-z\d-]*)/i;

/** Remarks and the like have no name, and nobody sees them. */
export function isHtml(written: string): boolean {
  const [, , name] = tag.exec(written) ?? [];
  return name === undefined || names.has(name.toLowerCase());
}

/** The tags of a block of HTML that are none become words. */
export const withWordsForTags = (html: string): string =>
  html.replace(/<\/?[a-z][^<>]*>/gi, (found) =>
    isHtml(found) ? found : `&lt;${found.slice(1, -1)}&gt;`,
  );

/** Blocks of HTML stand elsewhere. */
const holdsWords: ReadonlySet<string> = new Set([
  "paragraph",
  "heading",
  "tableCell",
  "strong",
  "emphasis",
  "delete",
  "link",
  "linkReference",
]);

/** Within a paragraph, a tag needs its end, or its beginning. */
export function writeOutOtherTags(tree: Root): void {
  const parents: Nodes[] = [tree];
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    if (!("children" in parent)) continue;
    const children = parent.children as Nodes[];
    const paired = holdsWords.has(parent.type) ? pairedTags(children) : undefined;
    for (const [at, child] of children.entries()) {
      if (child.type === "html" && paired && !paired.has(at))
        children[at] = { ...child, type: "text" };
      else parents.push(child);
    }
  }
}

/** The places of tags that are closed, of those that need no end, and of remarks. */
function pairedTags(children: readonly Nodes[]): ReadonlySet<number> {
  const paired = new Set<number>();
  const open = new Map<string, number[]>();
  for (const [at, child] of children.entries()) {
    if (child.type !== "html" || !isHtml(child.value)) continue;
    const [, slash, written = ""] = tag.exec(child.value) ?? [];
    const name = written.toLowerCase();
    if (name === "" || withoutEnd.test(name)) paired.add(at);
    else if (slash) {
      const start = open.get(name)?.pop();
      if (start !== undefined) paired.add(start).add(at);
    } else {
      const starts = open.get(name);
      if (starts) starts.push(at);
      else open.set(name, [at]);
    }
  }
  return paired;
}

/** Tags stand beside the words that they are about, and change their look until they end. */
export function lookInside<Look extends object>(
  looks: Readonly<Record<string, Look>>,
  written: string,
  current: Look,
  outside: Look,
): Look {
  const [, slash, name = ""] = tag.exec(written) ?? [];
  const change = Object.hasOwn(looks, name.toLowerCase()) && looks[name.toLowerCase()];
  if (!change) return current;
  return slash ? outside : { ...current, ...change };
}
