/*
 * Checks how the highlighter copes with a worker that gives up or gets stuck. A stubbed Worker
 * stands in for the real one, so each test decides which answers come and when. The first test
 * sees that lines without colours are filled in plain. The second lets one job run out of patience
 * and follows the other to the next worker.
 */
import { expect, test, vi } from "vitest";
import type { ColourAnswer, ColourRequest } from "./colour-requests.ts";
import { codeHighlighter } from "./highlighter.ts";

test("code whose colours end in the middle is shown to its end", async () => {
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (answer: { readonly data: ColourAnswer }) => void;
      postMessage({ id }: ColourRequest) {
        // Both answers come while postMessage still runs, one coloured line and then the end. The
        // two lines left over must come from the plain text.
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

test("code that no worker comes to an end with costs only itself its colours", async () => {
  // The module keeps its worker, jobs and ids outside its functions, so a fresh copy is loaded to
  // begin without those of the test before.
  vi.resetModules();
  const { colourCode } = await import("./highlighter.ts");
  vi.useFakeTimers();
  const workers: { asked: unknown[]; isEnded: boolean; say: (answer: ColourAnswer) => void }[] = [];
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (answer: { readonly data: ColourAnswer }) => void;
      readonly known = {
        asked: [] as unknown[],
        isEnded: false,
        say: (data: ColourAnswer) => this.onmessage?.({ data }),
      };
      constructor() {
        workers.push(this.known);
      }
      postMessage = ({ id }: ColourRequest) => this.known.asked.push(id);
      terminate = () => (this.known.isEnded = true);
    },
  );
  try {
    const taken: Record<string, unknown[]> = { good: [], trap: [] };
    const colour = (name: string) =>
      colourCode(name, "js", (lines) => taken[name]?.push(lines?.flat().map((one) => one.content)));
    colour("good");
    colour("trap");
    // The last two requests are the two jobs, in the order they were asked for.
    const [good = 0, trap = 0] = workers.at(-1)!.asked.slice(-2) as number[];
    workers.at(-1)!.say({ id: good, lines: [[{ content: "1" }]] });
    // An empty answer tells that work on this job begins, which makes it the one held to be stuck
    // when time runs out.
    workers.at(-1)!.say({ id: trap, lines: [] });
    // Fires the alarm: the old worker is ended, and only the good job is asked for again.
    vi.runOnlyPendingTimers();
    expect(workers.at(-2)?.isEnded).toBe(true);
    expect(workers.at(-1)?.asked).toEqual([good]);
    // The new worker begins anew and sends "1" again. One line is already known, so only "2" is
    // handed on.
    workers.at(-1)!.say({ id: good, lines: [[{ content: "1" }], [{ content: "2" }]] });
    workers.at(-1)!.say({ id: good, lines: null });
    expect(taken).toEqual({ good: [["1"], ["2"], undefined], trap: [undefined] });
    // With no job left, the last answer must clear the alarm and set no other.
    expect(vi.getTimerCount()).toBe(0);
  } finally {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  }
});
