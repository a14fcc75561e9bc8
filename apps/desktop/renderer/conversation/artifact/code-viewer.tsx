// Code with numbered lines. The browser leaves out the stretches that aren't in view,
// so that a long log opens as quickly as a short one.

import { memo, startTransition, useEffect, useMemo, useState } from "react";
import type { HighlightOptions, HighlightResult } from "streamdown";
import { mergeClassNames } from "../../design/class-names.ts";
import { codeHighlighter } from "../prose/highlighter.ts";

const MOST_COLOURED = 180_000;
const STRETCH = 100;
const LINE_PX = 20;

type Line = string | HighlightResult["tokens"][number];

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
  const stretches = useMemo(() => {
    const lines: readonly Line[] = coloured ?? text.split("\n");
    return Array.from({ length: Math.ceil(lines.length / STRETCH) }, (_, index) =>
      lines.slice(index * STRETCH, (index + 1) * STRETCH),
    );
  }, [text, coloured]);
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
      {stretches.map((lines, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is its place
        <Stretch key={index} start={index * STRETCH} lines={lines} />
      ))}
    </div>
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

function drawToken({ content, htmlStyle }: HighlightResult["tokens"][number][number], at: number) {
  return (
    <span key={at} style={htmlStyle} className="dark:text-(--shiki-dark)!">
      {content}
    </span>
  );
}

/** The coloured lines, once there are any for this very text. */
function useHighlight(code: string, language: string): HighlightResult["tokens"] | undefined {
  const [result, setResult] = useState<{
    readonly code: string;
    readonly language: string;
    readonly tokens: HighlightResult["tokens"];
  }>();
  useEffect(() => {
    if (code === "" || language === "text" || code.length > MOST_COLOURED) return undefined;
    let current = true;
    const deliver = ({ tokens }: HighlightResult) => {
      if (current) startTransition(() => setResult({ code, language, tokens }));
    };
    const request = { code, language, themes: codeHighlighter.getThemes() } as HighlightOptions;
    const ready = codeHighlighter.highlight(request, deliver);
    if (ready) deliver(ready);
    return () => {
      current = false;
    };
  }, [code, language]);
  return result?.code === code && result.language === language ? result.tokens : undefined;
}
