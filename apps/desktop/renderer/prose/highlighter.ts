// Colours for code. They are found in a worker and come a little later than the text,
// which shows plain until then.

import { startTransition } from "react";
import type { CodeHighlighterPlugin } from "streamdown";
import type { CodeLine, ColourAnswer, ColourRequest } from "./colour-requests.ts";
import { keepCodeOrder } from "./turning-signs.ts";

type Take = (lines: ColourAnswer["lines"]) => void;

const waiting = new Map<number, Take>();
let worker: Worker | undefined;
let lastId = 0;

function startWorker(): Worker {
  const started = new Worker(new URL("./highlighter.worker.ts", import.meta.url), {
    type: "module",
  });
  started.onmessage = ({ data: { id, lines } }: MessageEvent<ColourAnswer>) => {
    const take = waiting.get(id);
    if (!lines) waiting.delete(id);
    take?.(lines);
  };
  started.onerror = ({ message }) => console.warn("[Page] code stays plain:", message);
  return started;
}

/** Hands over lines as they come, until it is told to stop. */
export function colourCode(code: string, language: string, take: Take): () => void {
  worker ??= startWorker();
  lastId += 1;
  const id = lastId;
  waiting.set(id, take);
  const ask = (text: ColourRequest["text"]) =>
    worker?.postMessage({ id, text } satisfies ColourRequest);
  ask({ code, language });
  return () => {
    if (waiting.delete(id)) ask(null);
  };
}

interface Coloured {
  readonly language: string;
  readonly code: string;
  readonly lines: readonly CodeLine[];
}

/** The latest first; what is shown again has its colours at once. */
let known: readonly Coloured[] = [];
const MOST_KNOWN = 100;
const MOST_LETTERS = 200_000;

function remember(coloured: Coloured): void {
  const { language, code } = coloured;
  let room = MOST_LETTERS;
  known = [
    coloured,
    // Code that was being written is only a part by now.
    ...known.filter((other) => other.language !== language || !code.startsWith(other.code)),
  ].filter((one, at) => {
    room -= one.code.length;
    return at === 0 || (room >= 0 && at < MOST_KNOWN);
  });
}

const plain = (code: string): CodeLine[] =>
  keepCodeOrder(code.split("\n").map((content) => [{ content }]));

export const codeHighlighter: CodeHighlighterPlugin = {
  name: "shiki",
  type: "code-highlighter",
  getThemes: () => ["github-light", "github-dark"],
  getSupportedLanguages: () => [],
  supportsLanguage: () => true,
  highlight({ code, language }, deliver) {
    const start = known.find((one) => one.language === language && code.startsWith(one.code));
    if (start?.code === code) return { tokens: [...start.lines] };
    const lines: CodeLine[] = [];
    colourCode(code, language, (more) => {
      if (more) lines.push(...keepCodeOrder(more));
      else if (lines.length > 0) {
        // Where the colours failed, the rest stays plain.
        lines.push(...plain(code).slice(lines.length));
        remember({ language, code, lines });
        startTransition(() => deliver?.({ tokens: lines }));
      }
    });
    // If the code is still being written, only its end waits for colours.
    const lineStart = start ? start.code.lastIndexOf("\n") + 1 : 0;
    return { tokens: [...(start?.lines.slice(0, -1) ?? []), ...plain(code.slice(lineStart))] };
  },
};
