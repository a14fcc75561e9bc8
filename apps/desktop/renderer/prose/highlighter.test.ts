import type { HighlightOptions } from "streamdown";
import { expect, test } from "vitest";
import { codeHighlighter } from "./highlighter.ts";

const written = (language: string): HighlightOptions => ({
  code: "let a\nlet b",
  language: language as HighlightOptions["language"],
  themes: codeHighlighter.getThemes(),
});

test("code shows plain when its language is called like what every object has", async () => {
  // On a busy machine, the first line takes longer than a line may: it waits for its patterns.
  await new Promise((resolve) => codeHighlighter.highlight(written("js"), resolve));
  expect(codeHighlighter.highlight(written("js"))).toMatchObject({
    tokens: [
      [{ content: "let" }, {}],
      [{}, {}],
    ],
  });
  for (const language of ["constructor", "toString", "__proto__"]) {
    expect(codeHighlighter.highlight(written(language))?.tokens).toHaveLength(2);
  }
});
