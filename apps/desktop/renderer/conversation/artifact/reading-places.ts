// Where people were in the files that they have read since the window opened, by what shows each
// of them. The latest come last.

const MOST_KEPT = 300;

const places = new Map<string, unknown>();

export function keptPlace<Place>(key: string): Place | undefined {
  return places.get(key) as Place | undefined;
}

export function keepPlace(key: string, place: unknown): void {
  places.delete(key);
  places.set(key, place);
  const [oldest] = places.keys();
  if (places.size > MOST_KEPT && oldest !== undefined) places.delete(oldest);
}
