// The language in which numbers, dates and charts of a document are written: the
// viewer's option, else what the reader's environment prefers.

/** The tag of a language as its users write it; nothing for what is none. */
export function canonicalTag(value: unknown): string | undefined {
  if (typeof value !== "string" || value === "") return undefined;
  try {
    return Intl.getCanonicalLocales(value)[0];
  } catch {
    return undefined;
  }
}

/**
 * Office files may add how letters are sorted, as in "es-ES_tradnl". The platform takes such a
 * tag for none.
 */
export function withoutSorting(tag: string | undefined): string | undefined {
  return tag?.replace(/^([a-z]{2,3}(?:-[a-z]{2,8})+)_\w+$/i, "$1");
}

/** A page or a worker has these. Elsewhere there may be none. */
interface Surroundings {
  readonly navigator: { readonly languages?: readonly string[]; readonly language?: string };
}

export function resolveRegionalFormat(value?: string): string {
  if (value !== undefined && value !== "auto") {
    const tag = canonicalTag(value);
    if (tag) return tag;
    throw new TypeError('regionalFormat must be "auto" or a BCP 47 language tag');
  }
  const { languages = [], language } = (globalThis as Partial<Surroundings>).navigator ?? {};
  for (const preferred of [...languages, language]) {
    const tag = canonicalTag(preferred);
    if (tag) return tag;
  }
  return new Intl.DateTimeFormat().resolvedOptions().locale;
}
