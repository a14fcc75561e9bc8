// Asks a source which faces it has of a family, or of one that may stand in for it.

import { asError } from "../../errors/coded-errors.ts";
import { getOrMake } from "../../get-or-make.ts";
import { fontDeadlineMs } from "../face-registry.ts";
import { fontFamilyKey } from "../family-key.ts";
import {
  checkDeclarationCount,
  checkFontFaceDeclaration,
  type FontFaceDeclaration,
  type FontSourceDescriptor,
} from "./font-sources.ts";
import { fetchFontStylesheet } from "./font-stylesheet.ts";
import { expandFontUrlTemplate } from "./font-urls.ts";

export interface AskedFamily {
  readonly family: string;
  /** No text names it, but some has characters that few fonts have. */
  readonly isFallback?: boolean;
}

/** Fetched once for all documents; one that is late for this document serves the next. */
const stylesheets = new Map<string, Promise<readonly FontFaceDeclaration[]>>();

async function readStylesheet(
  url: string,
  { credentials = "same-origin" }: { readonly credentials?: "omit" | "same-origin" },
): Promise<readonly FontFaceDeclaration[]> {
  const key = `${credentials} ${url}`;
  try {
    return await getOrMake(stylesheets, key, () =>
      fetchFontStylesheet(url, credentials, AbortSignal.timeout(fontDeadlineMs)),
    );
  } catch (error) {
    stylesheets.delete(key);
    throw error;
  }
}

/** The source may have the family itself, or others that do. `names` are those, the best first. */
export async function declarationsFor(
  source: FontSourceDescriptor,
  names: readonly string[],
  wanted: AskedFamily,
  signal: AbortSignal,
): Promise<readonly FontFaceDeclaration[]> {
  switch (source.kind) {
    case "font-files":
      return source.faces;
    case "font-css":
      return readStylesheet(source.url, source);
    case "font-css-api":
      return askService(source, names);
    case "font-resolver":
      return askResolver(source, wanted, signal);
  }
}

type ResolverSource = Extract<FontSourceDescriptor, { kind: "font-resolver" }>;

interface Question {
  readonly authoredFamilies: string[];
  readonly fallbackFamilies: string[];
  readonly answer: Promise<readonly FontFaceDeclaration[]>;
}

/** Families that are asked for in one go share a call. */
const questions = new WeakMap<AbortSignal, Map<ResolverSource, Question>>();

function askResolver(
  source: ResolverSource,
  { family, isFallback = false }: AskedFamily,
  signal: AbortSignal,
): Promise<readonly FontFaceDeclaration[]> {
  const open = getOrMake(questions, signal, () => new Map());
  const known = open.get(source);
  if (known) {
    (isFallback ? known.fallbackFamilies : known.authoredFamilies).push(family);
    return known.answer;
  }
  const demand = {
    authoredFamilies: isFallback ? [] : [family],
    fallbackFamilies: isFallback ? [family] : [],
  };
  const answer = Promise.resolve().then(async () => {
    open.delete(source);
    const faces: unknown = await source.resolver(Object.freeze(demand), { signal });
    if (!Array.isArray(faces)) throw new Error("resolver did not return an array");
    checkDeclarationCount(faces.length);
    return faces.map((face, index) =>
      checkFontFaceDeclaration(face, `font resolver declaration ${index}`, undefined, true),
    );
  });
  open.set(source, { ...demand, answer });
  return answer;
}

/**
 * The first family that the service has; its failures count only when it has none. Some answer with
 * another family in place of one that they lack.
 */
async function askService(
  source: Extract<FontSourceDescriptor, { kind: "font-css-api" }>,
  names: readonly string[],
): Promise<readonly FontFaceDeclaration[]> {
  const offered = Object.entries(source.families ?? {});
  const failures: string[] = [];
  for (const name of names) {
    const entry = offered.find(([family]) => fontFamilyKey(family) === fontFamilyKey(name));
    if (source.families && !entry) continue;
    const [family, own] = entry ?? [name, true];
    const query = own === true ? source.query : own;
    try {
      const url = expandFontUrlTemplate(source.urlTemplate, family, query);
      const faces = await readStylesheet(url, source);
      const asked = faces.filter((face) => fontFamilyKey(face.family) === fontFamilyKey(family));
      if (asked.length > 0) return asked;
      failures.push(`no @font-face rule for ${family}`);
    } catch (error) {
      failures.push(asError(error).message);
    }
  }
  if (failures.length > 0) throw new Error(failures.join("; "));
  return [];
}
