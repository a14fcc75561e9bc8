// The shapes behind the names of regions: the countries of the world, or the states of the
// USA where a chart names more of those. Names may be codes, or written in any of the
// languages below.

import type { Feature, Geometry } from "geojson";
import codes from "i18n-iso-countries/codes.json" with { type: "json" };
import english from "i18n-iso-countries/langs/en.json" with { type: "json" };
import { feature } from "topojson-client";
import usa from "us-atlas/states-albers-10m.json" with { type: "json" };
import world from "world-atlas/countries-50m.json" with { type: "json" };

export type RegionShape = Feature<Geometry, { readonly name: string }>;

export interface Atlas {
  readonly kind: "countries" | "states";
  readonly shapes: readonly RegionShape[];
  /** The place of each region's shape in `shapes`, by the key of its name. */
  readonly placeOf: ReadonlyMap<string, number>;
}

const languages = ["de", "fr", "es", "pt", "it", "nl", "pl", "ru", "uk", "tr", "sv", "cs"].concat([
  "ar",
  "hi",
  "id",
  "vi",
  "th",
  "ja",
  "ko",
  "zh-Hans",
  "zh-Hant",
]);

/** Each after its number among the states, as the census counts them. */
const postalCodes =
  "01AL02AK04AZ05AR06CA08CO09CT10DE11DC12FL13GA15HI16ID17IL18IN19IA20KS21KY22LA23ME24MD25MA26MI27MN28MS29MO30MT31NE32NV33NH34NJ35NM36NY37NC38ND39OH40OK41OR42PA44RI45SC46SD47TN48TX49UT50VT51VA53WA54WV55WI56WY";

export function regionKey(name: string): string {
  return name
    .normalize("NFKD")
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, "");
}

function nameShapes(
  kind: Atlas["kind"],
  shapes: readonly RegionShape[],
  otherNames: Iterable<readonly [id: string, names: readonly string[]]>,
): Atlas {
  const placeOf = new Map(shapes.map(({ properties }, at) => [regionKey(properties.name), at]));
  const byId = new Map(shapes.map(({ id }, at) => [String(id), at]));
  for (const [id, names] of otherNames) {
    const place = byId.get(id);
    if (place === undefined) continue;
    for (const name of names)
      if (!placeOf.has(regionKey(name))) placeOf.set(regionKey(name), place);
  }
  return { kind, shapes, placeOf };
}

function readCountries(): Atlas {
  const inLanguages = languages.map(
    (language) => new Intl.DisplayNames(language, { type: "region" }),
  );
  const names = codes.map(([alpha2, alpha3, numeric]) => {
    const known = [english.countries[alpha2] ?? []].flat();
    const written = inLanguages.map((language) => language.of(alpha2) ?? alpha2);
    return [numeric, [alpha2, alpha3, ...known, ...written]] as const;
  });
  return nameShapes("countries", feature(world, world.objects.countries).features, names);
}

function readStates(): Atlas {
  const names = Array.from(
    postalCodes.matchAll(/(\d\d)(..)/g),
    ([, id = "", code = ""]) => [id, [code]] as const,
  );
  return nameShapes("states", feature(usa, usa.objects.states).features, names);
}

let atlases: readonly Atlas[] | undefined;

/** The one that knows the most of the names; nothing when none of them is known. */
export function atlasFor(regions: readonly string[]): Atlas | undefined {
  atlases ??= [readCountries(), readStates()];
  const knownIn = ({ placeOf }: Atlas) => regions.filter((name) => placeOf.has(regionKey(name)));
  const [best] = atlases
    .map((atlas) => ({ atlas, count: knownIn(atlas).length }))
    .sort((one, other) => other.count - one.count);
  return best && best.count > 0 ? best.atlas : undefined;
}

/** Its largest piece, which is what people look for; islands far away would make maps small. */
export function mainlandOf(shape: RegionShape): RegionShape {
  const { geometry } = shape;
  if (geometry.type !== "MultiPolygon") return shape;
  const [largest] = geometry.coordinates
    .map((coordinates) => ({ coordinates, area: ringArea(coordinates[0] ?? []) }))
    .sort((one, other) => other.area - one.area);
  if (!largest) return shape;
  return { ...shape, geometry: { type: "Polygon", coordinates: largest.coordinates } };
}

function ringArea(ring: readonly (readonly number[])[]): number {
  let area = 0;
  for (const [index, [x = 0, y = 0]] of ring.entries()) {
    const [nextX = 0, nextY = 0] = ring[(index + 1) % ring.length] ?? [];
    area += x * nextY - nextX * y;
  }
  return Math.abs(area);
}
