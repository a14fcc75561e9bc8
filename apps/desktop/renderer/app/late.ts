// What a window loads only after it has begun.

import { useEffect, useState } from "react";

/**
 * Makes a hook that gives a module once it is loaded, and nothing before. A lazy component would
 * come up to 300 ms later: React holds back what follows a fallback, so that nothing flashes.
 */
export function late<Module>(load: () => Promise<Module>): () => Module | undefined {
  let known: Module | undefined;
  return () => {
    const [loaded, setLoaded] = useState(known);
    useEffect(() => {
      const fail = (error: unknown) =>
        setLoaded(() => {
          throw error;
        });
      // Also where it is known by now: it may have come after this was drawn.
      load().then((module) => {
        known = module;
        setLoaded(module);
      }, fail);
    }, []);
    return loaded;
  };
}
