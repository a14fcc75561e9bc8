import { expect, test, vi } from "vitest";
import type { ColourAnswer, ColourRequest } from "./colour-requests.ts";
import { codeHighlighter } from "./highlighter.ts";

test("code whose colours end in the middle is shown to its end", async () => {
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (answer: { readonly data: ColourAnswer }) => void;
      postMessage({ id }: ColourRequest) {
        this.onmessage?.({ data: { id, lines: [[{ content: "one" }]] } });
        this.onmessage?.({ data: { id, lines: null } });
      }
    },
  );
  const deliver = vi.fn();
  const themes = codeHighlighter.getThemes();
  codeHighlighter.highlight({ code: "one\ntwo\nthree", language: "js", themes }, deliver);
  await vi.waitFor(() => expect(deliver).toHaveBeenCalled());
  const { tokens } = deliver.mock.calls[0]?.[0] ?? {};
  expect(tokens.flat().map(({ content }: { content: string }) => content)).toEqual([
    "one",
    "two",
    "three",
  ]);
  vi.unstubAllGlobals();
});
