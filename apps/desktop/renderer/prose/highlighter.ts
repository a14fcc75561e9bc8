// Colours for code. They are found in a worker and come a little later than the text,
// which shows plain until then.

import { startTransition } from "react";
import type { CodeHighlighterPlugin } from "streamdown";
import type { CodeLine, ColourAnswer, ColourRequest } from "./colour-requests.ts";
import { keepCodeOrder } from "./turning-signs.ts";

type Take = (lines: ColourAnswer["lines"]) => void;

interface Job {
  readonly text: NonNullable<ColourRequest["text"]>;
  /** Undefined when nobody wants the colours any more. */
  take: Take | undefined;
  /** How many lines have come. */
  lines: number;
  /** So many come again, since another worker began anew. */
  known: number;
}

/** Some lines keep the patterns of a language busy for hours. */
const PATIENCE_MS = 20_000;

/** All that the worker has not ended yet. */
const jobs = new Map<number, Job>();
let worker: Worker | undefined;
/** What it said last that it works on. */
let current: number | undefined;
let alarm: ReturnType<typeof setTimeout> | undefined;
let lastId = 0;

function startWorker(): Worker {
  const started = new Worker(new URL("./highlighter.worker.ts", import.meta.url), {
    type: "module",
  });
  started.onmessage = ({ data: { id, lines } }: MessageEvent<ColourAnswer>) => {
    current = id;
    const job = jobs.get(id);
    if (!lines) jobs.delete(id);
    setAlarm();
    if (!job) return;
    const more = lines ? lines.slice(Math.max(0, job.known - job.lines)) : null;
    job.lines += lines?.length ?? 0;
    if (more?.length !== 0) job.take?.(more);
  };
  started.onerror = ({ message }) => console.warn("[Page] code stays plain:", message);
  return started;
}

function setAlarm(): void {
  clearTimeout(alarm);
  if (jobs.size > 0) alarm = setTimeout(replaceWorker, PATIENCE_MS);
}

/** What it is stuck in stays plain. All others get their colours from the next one. */
function replaceWorker(): void {
  worker?.terminate();
  worker = undefined;
  const stuck = current === undefined ? undefined : jobs.get(current);
  for (const [id, job] of [...jobs]) {
    if (job.take && stuck && job !== stuck) {
      Object.assign(job, { known: Math.max(job.known, job.lines), lines: 0 });
      ask(id, job.text);
    } else {
      jobs.delete(id);
      job.take?.(null);
    }
  }
  current = undefined;
}

function ask(id: number, text: ColourRequest["text"]): void {
  worker ??= startWorker();
  worker.postMessage({ id, text } satisfies ColourRequest);
  if (text) setAlarm();
}

/** Hands over lines as they come, until it is told to stop. */
export function colourCode(code: string, language: string, take: Take): () => void {
  lastId += 1;
  const id = lastId;
  const job: Job = { text: { code, language }, take, lines: 0, known: 0 };
  jobs.set(id, job);
  ask(id, job.text);
  return () => {
    job.take = undefined;
    if (jobs.has(id)) ask(id, null);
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
