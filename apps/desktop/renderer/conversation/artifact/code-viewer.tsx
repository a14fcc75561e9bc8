// Code with numbered lines. The browser leaves out the stretches that aren't in view,
// so that a long log opens as quickly as a short one.

import { memo, useEffect, useMemo, useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { type CodeLine, highlightInSteps } from "../../prose/highlighter.ts";

const MOST_COLOURED = 180_000;
const STRETCH = 100;
const LINE_PX = 20;

type Line = string | CodeLine;

interface CodeViewerProps {
  readonly code: string;
  readonly language?: string;
  readonly wrapLines?: boolean;
  readonly className?: string;
}

export function CodeViewer({
  code,
  language = "text",
  wrapLines = false,
  className,
}: CodeViewerProps) {
  const text = useMemo(() => code.replaceAll("\r\n", "\n").replace(/\n$/, ""), [code]);
  const coloured = useHighlight(text, language);
  const plain = useMemo(() => inStretches(text.split("\n")), [text]);
  return (
    <div
      className={mergeClassNames(
        "select-text py-3 font-mono text-[13px] leading-5",
        wrapLines
          ? "whitespace-pre-wrap [overflow-wrap:anywhere]"
          : "w-max min-w-full whitespace-pre",
        className,
      )}
    >
      {plain.map((lines, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is its place
        <Stretch key={index} start={index * STRETCH} lines={coloured[index] ?? lines} />
      ))}
    </div>
  );
}

function inStretches(lines: readonly string[]): readonly (readonly string[])[] {
  return Array.from({ length: Math.ceil(lines.length / STRETCH) }, (_, index) =>
    lines.slice(index * STRETCH, (index + 1) * STRETCH),
  );
}

interface StretchProps {
  readonly start: number;
  readonly lines: readonly Line[];
}

const Stretch = memo(function Stretch({ start, lines }: StretchProps) {
  return (
    <div
      style={{
        counterReset: `line ${start}`,
        containIntrinsicBlockSize: `auto ${lines.length * LINE_PX}px`,
      }}
      className="[content-visibility:auto] *:relative *:min-h-5 *:pr-5 *:pl-16 *:[counter-increment:line] *:before:absolute *:before:left-0 *:before:w-12 *:before:text-right *:before:text-faint-foreground *:before:content-[counter(line)_/_'']"
    >
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
        <div key={index}>{typeof line === "string" ? line : line.map(drawToken)}</div>
      ))}
    </div>
  );
});

function drawToken({ content, htmlStyle }: CodeLine[number], at: number) {
  return (
    <span key={at} style={htmlStyle} className="dark:text-(--shiki-dark)!">
      {content}
    </span>
  );
}

interface Coloured {
  readonly code: string;
  readonly language: string;
  readonly stretches: readonly (readonly CodeLine[])[];
}

const none: Coloured["stretches"] = [];

/** The stretches of this very text that have their colours already. */
function useHighlight(code: string, language: string): Coloured["stretches"] {
  const [result, setResult] = useState<Coloured>();
  useEffect(() => {
    if (code === "" || language === "text" || code.length > MOST_COLOURED) return undefined;
    let current = true;
    const colour = async () => {
      let stretches = none;
      for await (const lines of highlightInSteps(code, language, STRETCH)) {
        if (!current) return;
        stretches = [...stretches, lines];
        setResult({ code, language, stretches });
      }
    };
    colour().catch((error: unknown) => console.warn("[Files] code stays plain:", error));
    return () => {
      current = false;
    };
  }, [code, language]);
  return result?.code === code && result.language === language ? result.stretches : none;
}
