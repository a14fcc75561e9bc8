// The address of a link, of which older slides store up to three texts.

export interface StoredLink {
  readonly name: string | undefined;
  readonly target: string | undefined;
  /** Within the target, or within the deck itself. */
  readonly place: string | undefined;
}

/** Some programs store only the name under which a link is shown, as somebody typed it. */
export function linkAddress(stored: StoredLink): string | undefined {
  const name = stored.name?.trim();
  const target = stored.target?.trim();
  const place = stored.place?.trim();
  if (target) return place ? `${target}#${place}` : target;
  if (place) return place;
  if (/^www\./i.test(name ?? "")) return `http://${name}`;
  return /^[^\s:/@]+@[^\s:/@]+$/.test(name ?? "") ? `mailto:${name}` : name;
}
