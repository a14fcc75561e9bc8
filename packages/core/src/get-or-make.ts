interface Kept<Key, Value> {
  readonly size?: number;
  get(key: Key): Value | undefined;
  set(key: Key, value: Value): unknown;
  clear?(): void;
}

/**
 * What a map has under a key. It is made for the first who asks. A map that has `most` entries
 * begins anew.
 */
export function getOrMake<Key, Value>(
  kept: Kept<Key, Value>,
  key: Key,
  make: () => NoInfer<Value>,
  most = Number.POSITIVE_INFINITY,
): Value {
  const known = kept.get(key);
  if (known !== undefined) return known;
  const made = make();
  if ((kept.size ?? 0) >= most) kept.clear?.();
  kept.set(key, made);
  return made;
}
