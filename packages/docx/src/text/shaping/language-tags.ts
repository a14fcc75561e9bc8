// Language tags of documents, in the one form in which they are compared and handed
// to the canvas: lower case, canonical by BCP 47.

const LONGEST_TAG = 64;
const TAGS_KEPT = 256;
const normalized = new Map<string, string | undefined>();

/** Undefined for tags that name no language. */
export function normalizeLanguageTag(tag: string | null | undefined): string | undefined {
  if (!tag || tag.length > LONGEST_TAG) return undefined;
  if (normalized.has(tag)) return normalized.get(tag);
  if (normalized.size >= TAGS_KEPT) normalized.clear();
  const answer = canonicalTag(tag.toLowerCase());
  normalized.set(tag, answer);
  return answer;
}

function canonicalTag(tag: string): string | undefined {
  if (tag === "x-none" || tag === "inherit") return undefined;
  // Tags for private use are valid, but the platform refuses those without a language.
  if (/^x(?:-[a-z0-9]{1,8})+$/.test(tag)) return tag;
  try {
    return Intl.getCanonicalLocales(tag)[0]?.toLowerCase();
  } catch {
    return undefined;
  }
}
