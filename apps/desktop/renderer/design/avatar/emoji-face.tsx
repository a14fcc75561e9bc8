import { useEffect, useState } from "react";

/** The emoji whose fonts have come, or never will. */
const ready = new Set<string>();

/** A machine with emoji of its own needs none of those brought along. */
async function loadFontsOf(emoji: string): Promise<void> {
  const load = (family: string) => document.fonts.load(`1em "${family}"`, emoji);
  await load("Coloured Emoji")
    .catch(() => load("Brought Emoji"))
    .catch(() => undefined);
  ready.add(emoji);
}

interface EmojiFaceProps {
  readonly emoji: string;
  readonly size: number;
}

/** Until its font is there, an emoji would be drawn as an empty box. */
export function EmojiFace({ emoji, size }: EmojiFaceProps) {
  const [, setCount] = useState(0);
  const isReady = ready.has(emoji);
  useEffect(() => {
    if (!isReady) void loadFontsOf(emoji).then(() => setCount((count) => count + 1));
  }, [emoji, isReady]);
  return (
    <span style={{ fontSize: size, lineHeight: 1, visibility: isReady ? undefined : "hidden" }}>
      {emoji}
    </span>
  );
}
