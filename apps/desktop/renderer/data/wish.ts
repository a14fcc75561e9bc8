import { useState } from "react";

/** News of what was saved come within this time, unless somebody else undid it first. */
const NEWS_MS = 5000;

/**
 * What somebody chooses shows at once, until it holds or was refused. From there on it shows
 * what holds, whoever changes that.
 */
export function useWish<T extends string | boolean>(
  held: T,
  save: (value: T) => Promise<boolean>,
): readonly [shown: T, choose: (value: T) => Promise<boolean>] {
  const [wish, setWish] = useState<{ readonly value: T }>();
  if (wish?.value === held) setWish(undefined);
  const shown = wish?.value ?? held;
  const choose = async (value: T) => {
    if (value === shown) return true;
    const own = { value };
    setWish(own);
    const isSaved = await save(value);
    // Another choice may have followed it.
    const end = () => setWish((latest) => (latest === own ? undefined : latest));
    if (isSaved) setTimeout(end, NEWS_MS);
    else end();
    return isSaved;
  };
  return [shown, choose];
}
