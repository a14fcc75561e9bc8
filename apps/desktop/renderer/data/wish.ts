import { useState } from "react";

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
    if (!isSaved) setWish((latest) => (latest === own ? undefined : latest));
    return isSaved;
  };
  return [shown, choose];
}
