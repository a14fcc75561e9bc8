/*
 * Fetches the file behind a url and hands its text to the component as state, starting again from
 * loading whenever the url changes.
 */
import { useEffect, useState } from "react";

const MOST_BYTES = 2 * 1024 * 1024;

type TextPreview =
  | { readonly state: "loading" | "failed" | "too_large" }
  | { readonly state: "ready"; readonly text: string };

/** Reads a file as text, within limits that keep the window quick. */
export function useTextPreview(url: string): TextPreview {
  const [preview, setPreview] = useState<TextPreview>({ state: "loading" });
  useEffect(() => {
    const stop = new AbortController();
    setPreview({ state: "loading" });
    const read = async (): Promise<TextPreview> => {
      const response = await fetch(url, { signal: stop.signal });
      if (!response.ok) return { state: "failed" };
      const bytes = await response.arrayBuffer();
      // Exactly 2,097,152 bytes still pass; one more is too_large.
      if (bytes.byteLength > MOST_BYTES) return { state: "too_large" };
      return { state: "ready", text: new TextDecoder().decode(bytes) };
    };
    // A fetch that was aborted rejects and turns into failed, so the result is dropped once the
    // signal is aborted; otherwise an earlier url could overwrite the state of the next.
    read()
      .catch((): TextPreview => ({ state: "failed" }))
      .then((next) => !stop.signal.aborted && setPreview(next));
    return () => stop.abort();
  }, [url]);
  return preview;
}
