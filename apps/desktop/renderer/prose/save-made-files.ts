// The markdown renderer offers code as files that it makes in the page: it
// clicks a link to one and forgets it at once. Nothing may be downloaded here, so such
// a click saves the file the way all others are saved.

import { useEffect } from "react";
import { useCoreCommand } from "../data/hooks.ts";

/** Once in a page, for all that is drawn in it. */
export function useSavingMadeFiles(): void {
  const { execute: save } = useCoreCommand("system.saveText");
  useEffect(() => {
    const saveClicked = (event: MouseEvent) => {
      const link = event.target;
      if (!(link instanceof HTMLAnchorElement) || !link.download) return;
      if (!link.href.startsWith("blob:")) return;
      event.preventDefault();
      // The address is looked up before the renderer takes it back.
      const made = fetch(link.href);
      const suggestedName = link.download;
      void made.then(textOf).then((text) => save({ suggestedName, text }));
    };
    addEventListener("click", saveClicked, true);
    return () => removeEventListener("click", saveClicked, true);
  }, [save]);
}

/** The last line of a file has an end, too. */
async function textOf(response: Response): Promise<string> {
  return (await response.text()).replace(/\n?$/, "\n");
}
