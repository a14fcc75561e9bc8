// The tables of well-known faces, for text that is laid out before, or without,
// the faces that a document names. A family that is missing here is measured
// instead, so a missing row costs time and never a wrong line.

import { getOrMake } from "../get-or-make.ts";
import type { FontMetricProfile } from "./font-metric-profile.ts";
import { metricProfileTable } from "./metric-profile-table.ts";

export interface FontMetricQuery {
  readonly source?: string | undefined;
  readonly weight?: number | undefined;
  readonly style?: string | undefined;
  readonly format?: string | undefined;
}

type Profiles = readonly FontMetricProfile[];

const none: Profiles = Object.freeze([]);

let byAlias: Map<string, FontMetricProfile[]> | undefined;
const byVariant = new Map<string, Map<string, Profiles>>();
const byFormat = new Map<string, Profiles>();

/** The family's records in table order. Exact matches only; callers relax the query. */
export function findFontMetricProfiles(family: string, query: FontMetricQuery = {}): Profiles {
  const alias = aliasKey(family);
  if (alias === "") return none;
  const variants = variantsOf(alias);
  if (!variants) return none;
  const variant = variantKey(query.source, query.weight, query.style);
  const profiles = variants.get(variant) ?? none;
  if (!profiles.some(({ evidencedFormats }) => evidencedFormats)) return profiles;

  const key = `${alias}|${variant}|${query.format ?? "*"}`;
  return getOrMake(byFormat, key, () => {
    const matching = profiles.filter(
      ({ evidencedFormats }) =>
        !evidencedFormats || (query.format && evidencedFormats.includes(query.format)),
    );
    return matching.length > 0 ? Object.freeze(matching) : none;
  });
}

/** Full-width and ordinary letters of a name compare equal. */
function aliasKey(name: string): string {
  if (/^[\0-\x7f]*$/.test(name)) return name.trim().replace(/\s+/g, " ").toLowerCase();
  return name.normalize("NFKC").trim().replace(/\s+/g, " ").toLocaleLowerCase("en-US");
}

function variantKey(source?: string, weight?: number, style?: string): string {
  return `${source ?? "*"}|${weight ?? "*"}|${style ?? "*"}`;
}

function variantsOf(alias: string): Map<string, Profiles> | undefined {
  const known = byVariant.get(alias);
  if (known) return known;
  byAlias ??= indexAliases();
  const profiles = byAlias.get(alias);
  if (!profiles) return undefined;

  const lists = new Map<string, FontMetricProfile[]>();
  for (const profile of profiles) {
    for (const source of [profile.source, undefined]) {
      for (const weight of [profile.weight, undefined]) {
        for (const style of [profile.style, undefined]) {
          getOrMake(lists, variantKey(source, weight, style), () => []).push(profile);
        }
      }
    }
  }
  const variants = new Map<string, Profiles>();
  for (const [key, list] of lists) variants.set(key, Object.freeze(list));
  byVariant.set(alias, variants);
  return variants;
}

function indexAliases(): Map<string, FontMetricProfile[]> {
  const index = new Map<string, FontMetricProfile[]>();
  for (const profile of metricProfileTable) {
    for (const alias of new Set(profile.aliases.map(aliasKey)))
      getOrMake(index, alias, () => []).push(profile);
  }
  return index;
}
