declare module "world-atlas/countries-50m.json" {
  const atlas: import("topojson-specification").Topology<{
    countries: import("topojson-specification").GeometryCollection<{ name: string }>;
  }>;
  export default atlas;
}

declare module "us-atlas/states-albers-10m.json" {
  const atlas: import("topojson-specification").Topology<{
    states: import("topojson-specification").GeometryCollection<{ name: string }>;
  }>;
  export default atlas;
}

declare module "i18n-iso-countries/codes.json" {
  const codes: readonly (readonly [alpha2: string, alpha3: string, numeric: string, iso: string])[];
  export default codes;
}

declare module "i18n-iso-countries/langs/en.json" {
  const language: { readonly countries: Readonly<Record<string, string | readonly string[]>> };
  export default language;
}
