import { useEffect } from "react";

/** The system lists a conversation's own window by this name. */
export function useWindowTitle(name: string, standaloneWindow: boolean): void {
  useEffect(() => {
    if (!standaloneWindow || !name) return undefined;
    document.title = name;
    return () => {
      document.title = "Orvane";
    };
  }, [name, standaloneWindow]);
}
