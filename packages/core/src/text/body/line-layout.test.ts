/*
 * Runs go through the whole line layout with a measure of ten units a character, so widths and
 * expected breaks can be worked out by counting. Most results are turned into short strings that
 * show tabs by their width and objects by their payload. The tab rules are also called directly.
 * The last test goes below the layout and compares the search for text of uneven growth with a
 * plain trial of every end.
 */
import { describe, expect, test } from "vitest";
import { type LineLayoutOptions, layoutTextLines, type TextBodyLine } from "./line-layout.ts";
import { NonMonotoneFitting } from "./non-monotone-fitting.ts";
import { cutIntoGroups, type TextBodyRun } from "./pieces.ts";
import { type MeasureOptions, PieceMeasure } from "./segment-measure.ts";
import { nextTextBodyTabStop, resolveTabAdvances } from "./tab-stops.ts";

type Run = TextBodyRun<string, string>;

/** Ten units a character, whatever its style. */
const measureText = (text: string) => Array.from(text).length * 10;
const text = (own: string, style = "plain"): Run => ({ type: "text", text: own, style });
const breakRun: Run = { type: "break" };

function layout(
  runs: readonly Run[],
  maxWidth: number,
  more: Partial<LineLayoutOptions<string>> = {},
) {
  return layoutTextLines<string, string>(runs, { maxWidth, measureText, ...more });
}

/**
 * The number in angle brackets is the advance the tab was given, so a wrong tab width fails the
 * comparison as much as a wrong break.
 */
function show(lines: readonly TextBodyLine<string, string>[]): string[] {
  return lines.map(({ segments }) =>
    segments
      .map((segment) => {
        if (segment.type === "text") return segment.text;
        return segment.type === "tab" ? `<${segment.width}>` : `[${segment.payload}]`;
      })
      .join(""),
  );
}

describe("hard breaks", () => {
  test("every line says how it ended, and an empty one where it came from", () => {
    expect(layout([], 100)).toEqual([{ segments: [], width: 0 }]);
    const feed = layout([text("a\nb\n")], 100);
    expect(feed.map(({ endsWithBreak, lineFeedRun }) => [endsWithBreak, lineFeedRun])).toEqual([
      [true, undefined],
      [true, undefined],
      [undefined, 0],
    ]);
    const broken = layout([text("a"), breakRun, text("b")], 100);
    expect(broken[0]).toMatchObject({ endsWithBreak: true, endBreakRun: 1 });
    // Only the line feed breaks; a carriage return leaves nothing, alone or before a line feed.
    expect(show(layout([text("a\r\nb\rc")], 100))).toEqual(["a", "bc"]);
  });

  test("a display object stands alone, with no empty line behind it", () => {
    const object: Run = { type: "object", style: "", width: 30, payload: "x", display: true };
    expect(show(layout([text("ab"), object, text("cd")], 1000))).toEqual(["ab", "[x]", "cd"]);
    expect(show(layout([object], 10))).toEqual(["[x]"]);
  });

  test("runs of which nothing is left are named where they would stand", () => {
    // The first space is dropped between the two lines and the second at the end of the text, so
    // neither run reaches a segment.
    const lines = layout([text("abc"), text(" "), text("def"), text(" ")], 30);
    expect(show(lines)).toEqual(["abc", "def"]);
    expect(lines.map(({ hiddenRuns }) => hiddenRuns)).toEqual([[1], [3]]);
    expect(layout([text("\r"), text("a")], 30)[0]?.hiddenRuns).toEqual([0]);
  });
});

describe("wrapping", () => {
  test.each([
    ["between words, and drops the spaces", "the quick  brown", 90, ["the quick", "brown"]],
    ["inside a word that is too long", "abcdefg", 30, ["abc", "def", "g"]],
    ["behind a hyphen between letters", "well-known", 60, ["well-", "known"]],
    ["behind one in other scripts", "ER-диаграмма", 100, ["ER-", "диаграмма"]],
    ["not behind a short word of Hebrew", "ab ב-Word", 60, ["ab ", "ב-Word"]],
    ["not inside a number", "ab 12-34", 60, ["ab ", "12-34"]],
    ["keeps one character where nothing fits", "ab", 5, ["a", "b"]],
    ["not before a closing sign", "東京都、大阪", 30, ["東京", "都、大", "阪"]],
    ["between the words of Thai", "ภาษาไทยง่าย", 80, ["ภาษาไทย", "ง่าย"]],
    ["not at a no-break space", "a b\u00a0c", 40, ["a ", "b\u00a0c"]],
    ["at a zero width space", "abc\u200bdef", 50, ["abc\u200b", "def"]],
  ])("%s", (_name, own, width, lines) => {
    // A width that is just reached still fits: "the quick" is nine characters, or 90. Spaces are
    // dropped only where the line ends before them. In "ab 12-34" the space fits and the number
    // does not, so the line is "ab " with its space.
    expect(show(layout([text(own)], width))).toEqual(lines);
  });

  test("the first line has less room where it is indented", () => {
    // The indent leaves 50 - 20 = 30 for the first line, which "ab " fills; the second has all 50
    // for "cd ef".
    expect(show(layout([text("ab cd ef")], 50, { firstLineIndent: 20 }))).toEqual(["ab ", "cd ef"]);
  });

  test("without East Asian rules any two ideographs part", () => {
    expect(show(layout([text("東京都、大")], 30, { eastAsianLineBreak: false }))).toEqual([
      "東京都",
      "、大",
    ]);
  });

  test("the line rules see across runs only where the caller does", () => {
    // ")" may follow an ideograph by the pair rules of neither run alone.
    const runs = [text("東京都"), text("％大", "bold")];
    // Unless this says true, a break between two runs stays where it was found. Here it moves back
    // by one ideograph, so that 都 goes with the sign after it.
    const across = { kinsokuAcrossRuns: () => true };
    expect(show(layout(runs, 30, across))).toEqual(["東京", "都％大"]);
  });

  test("neighbouring text of one style is one segment, with the advance between others", () => {
    const runs = [text("ab"), text("cd"), text("e", "bold")];
    const [line] = layout(runs, 1000, { boundaryAdvance: () => 3 });
    // The first two runs merge into 40 with no advance inside; the advance of 3 counts in the
    // segment behind the boundary, 10 + 3.
    expect(line?.segments.map(({ width }) => width)).toEqual([40, 13]);
    expect(line?.width).toBe(53);
  });
});

describe("tabs", () => {
  const tabStops = [
    { pos: 200, algn: "l" },
    { pos: 100, algn: "r" },
  ] as const;

  test("go to the nearest stop behind the pen, else to the grid", () => {
    expect(nextTextBodyTabStop(tabStops, 0, 96)?.pos).toBe(100);
    // A stop exactly at the pen does not count, so from 96 the grid leads on to 192.
    expect(nextTextBodyTabStop([], 96, 96)?.pos).toBe(192);
    expect(nextTextBodyTabStop([], 96, 0)).toBeUndefined();
  });

  test("a right stop ends the text, but never pulls it back over what stands there", () => {
    const advance = (width: number) =>
      resolveTabAdvances(
        [
          { isTab: true, width: 0 },
          { isTab: false, width },
        ],
        tabStops,
        0,
        Number.POSITIVE_INFINITY,
        0,
        0,
      )[0];
    // Text of 40 leaves 100 - 40 = 60 for the tab; text of 150 would need -50, which becomes 0.
    expect([advance(40), advance(150)]).toEqual([60, 0]);
    // The pen stands at 10 and "bc" takes 20, so the first tab is 70 wide; the second goes from
    // 100 to the left stop at 200.
    expect(show(layout([text("a\tbc\td")], 1000, { tabStops }))).toEqual(["a<70>bc<100>d"]);
  });

  test("without a stop a tab is a space, or nothing", () => {
    expect(show(layout([text("a\tb")], 100))).toEqual(["a<10>b"]);
    const zero = { zeroAdvanceForUnstoppedTab: true };
    expect(show(layout([text("a\tb")], 100, zero))).toEqual(["a<0>b"]);
  });

  test("the last word stays with its tab, even beyond the line", () => {
    const own = { tabStops: [{ pos: 50, algn: "l" }] as const };
    // The tab ends at 50 and the word needs 40 more, so the line is 90 wide in a room of 70 and is
    // still not broken.
    expect(show(layout([text("ab\tcdef")], 70, own))).toEqual(["ab<30>cdef"]);
    expect(show(layout([text("ab\tcd ef")], 70, own))).toEqual(["ab<30>cd", "ef"]);
  });

  test("a lone tab to a left stop may keep its line", () => {
    const own = { tabStops: [{ pos: 65, algn: "l" }] as const, loneTabAtLeftStop: true };
    // The tab reaches 65 and not even "a" fits behind it. Without the option "ab" would stay with
    // the tab and stick out.
    expect(show(layout([text("\tab cd")], 70, own))).toEqual(["<65>", "ab cd"]);
  });
});

describe("text that becomes narrower as it grows", () => {
  /** Depends on the character before; "-" takes back what two letters need. */
  const width = (own: string) => {
    // "ab" is 7 + 7 - 2 = 12, but "a-" is 7 - 14 = -7, so a longer text may fit where a shorter
    // one does not.
    let sum = 0;
    for (const [at, character] of Array.from(own).entries()) {
      sum += character === "-" ? -14 : character === "i" ? 3 : 7;
      if (own[at - 1] === "a" && character === "b") sum -= 2;
    }
    return sum;
  };

  test("the longest line is found as by trying every end", () => {
    let state = 7;
    const next = (below: number) => {
      // A fixed seed repeats the same cases in every run. The product stays below 2^53, so the
      // remainder is exact.
      state = (state * 48271) % 0x7fffffff;
      return state % below;
    };
    for (let round = 0; round < 400; round++) {
      const runs = Array.from({ length: 1 + next(4) }, (_, run): Run => {
        if (next(6) === 0) return { type: "object", style: "", width: next(40), payload: "" };
        const characters = Array.from({ length: 1 + next(40) }, () => "aabbi- \t"[next(8)]!);
        const own = characters.join("").replace(/\t/g, () => (next(3) === 0 ? "\t" : "a"));
        return text(own, run % 2 === 0 ? "plain" : "bold");
      });
      // The alphabet has no line feed and every run holds something, so the first group has all
      // the pieces and is not empty.
      const { pieces } = cutIntoGroups(runs)[0]!;
      const options: MeasureOptions<string> = {
        measureText: (own, style) => width(own) * (style === "bold" ? 1.5 : 1),
        sameStyle: Object.is,
        // Depends on the order of the styles: from "bold" to "plain" is 1, the other way 2.
        boundaryAdvance: (before, after) => (before < after ? 1 : 2),
        tabStops: next(2) === 0 ? [{ pos: 60, algn: "ctr" }] : [],
        defaultTabSize: next(2) * 50,
        zeroAdvanceForUnstoppedTab: next(3) === 0,
        startPen: () => 5,
      };
      const measure = new PieceMeasure(pieces, options);
      const fitting = new NonMonotoneFitting(pieces, options);
      for (const start of [0, next(pieces.length)]) {
        const room = next(300);
        // Stays at the start when nothing fits. The loop does not stop at the first end that is
        // too wide, since a later one may fit again.
        let expected = start;
        for (let end = start + 1; end <= pieces.length; end++) {
          if (measure.build(start, end, 0).width <= room) expected = end;
        }
        const failing = `${JSON.stringify(runs)} from ${start} in ${room}`;
        expect(fitting.fit(start, room, 0), failing).toBe(expected);
      }
    }
  });
});
