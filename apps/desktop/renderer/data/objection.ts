// To come to the front, a window may have to open anew, with its page loaded once more. A page that
// would lose something by it objects, as any page may before it is left: then the window stays.
// Whoever closes the window, or ends the application, isn't held up.

import { useEffect } from "react";

export function useObjection(wouldLose: boolean): void {
  useEffect(() => {
    if (!wouldLose) return undefined;
    const object = (event: BeforeUnloadEvent) => event.preventDefault();
    addEventListener("beforeunload", object);
    return () => removeEventListener("beforeunload", object);
  }, [wouldLose]);
}
