// Two keys under which font families are compared. Documents quote names in CSS
// fashion, so `fontFamilyKey` looks through one pair of quotes; routes and
// resolvers hold plain names, for which `normalizeFamilyKey` is enough.

export function fontFamilyKey(family: string): string {
  return unquoteFamily(family).toLocaleLowerCase("en-US");
}

export function normalizeFamilyKey(family: string): string {
  return family.trim().toLowerCase();
}

/** The trimmed name without one pair of matching quotes around it. */
export function unquoteFamily(family: string): string {
  const name = family.trim();
  const quote = name[0];
  const isQuoted = name.length > 1 && (quote === '"' || quote === "'") && name.endsWith(quote);
  return isQuoted ? name.slice(1, -1).trim() : name;
}
