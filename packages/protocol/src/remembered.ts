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
