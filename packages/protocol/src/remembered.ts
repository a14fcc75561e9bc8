/** The same texts are shown again and again, and reading one takes a while. */
export function remembered<Given extends readonly string[], Result>(
  read: (...given: Given) => Result,
  most: number,
): (...given: Given) => Result {
  const known = new Map<string, Result>();
  return (...given) => {
    const key = given.join("\n");
    if (known.has(key)) return known.get(key) as Result;
    const result = read(...given);
    if (known.size >= most) known.clear();
    known.set(key, result);
    return result;
  };
}

/** What is made of a record is made once, and kept for as long as the record. */
export function oncePer<Key extends object, Value>(make: (key: Key) => Value): (key: Key) => Value {
  const made = new WeakMap<Key, Value>();
  return (key) => {
    const known = made.get(key) ?? make(key);
    made.set(key, known);
    return known;
  };
}
