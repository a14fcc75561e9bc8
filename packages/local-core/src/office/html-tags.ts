// Tags of HTML among words.

const tag = /^<(\/?)([a-z][a-z\d-]*)/i;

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
