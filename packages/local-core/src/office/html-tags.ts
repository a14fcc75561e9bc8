// Which tags of a text are HTML. All others are words: people write "<name>" where a name
// belongs, "List<String>", and "a<b and c>d".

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
