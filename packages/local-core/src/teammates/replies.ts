// What the teammates say. Each has a voice of its own; certain wishes bring out
// what an answer can hold besides words.

import type { MessageBlock } from "../../../../apps/desktop/shared/records/messages.ts";
import type { AgentRow } from "../rows.ts";
import { wordDocument } from "./word-document.ts";

/**
 * Only the text is required. An answer that fails still carries one, and it is empty.
 */
export interface Reply {
  /** Markdown, written out step by step. */
  readonly text: string;
  readonly blocks?: readonly MessageBlock[];
  readonly files?: readonly {
    readonly name: string;
    readonly mimeType: string;
    /**
     * Encoded already: the page below goes through TextEncoder, and the document comes finished
     * from wordDocument.
     */
    readonly bytes: Uint8Array;
  }[];
  /**
   * Set by the first of the wishes alone, which is how a failed answer can be brought about on
   * purpose.
   */
  readonly error?: string;
}

/**
 * Of a file only the name is known here, so no answer can speak of what is in it.
 */
interface Question {
  readonly content: string;
  readonly files: readonly { readonly name: string }[];
}

/**
 * Answers come at once and whole, without a promise. Those that don't need the question leave the
 * parameter out.
 */
type Answer = (question: Question) => Reply;

/**
 * Also what replyTo falls back on for a script without a voice, so it has to make sense whatever
 * was asked.
 */
const codeAnswer: Answer = () => ({
  text: `Here is a small helper that does it. It waits for the last call and then runs once:

\`\`\`ts
export function debounce<T extends unknown[]>(run: (...args: T) => void, delayMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...args: T) => {
    clearTimeout(timer);
    timer = setTimeout(() => run(...args), delayMs);
  };
}
\`\`\`

Two things worth knowing:

1. Each returned function has **its own timer**, so make it once and keep it.
2. The last arguments win. If you need the first call to run at once, tell me and I'll add that.`,
});

/**
 * The figures have to agree with each other when one is changed: the seven bars add up to 1,284,
 * and so do the four sources. The fourth bar, 290, is the Thursday that the text praises, counted
 * from Monday.
 */
const numbersAnswer: Answer = () => ({
  text: "I went through last week's sign-ups. The short version: **Thursday's newsletter worked**, and the new pricing page holds people longer than the old one did.",
  blocks: [
    {
      type: "metric",
      items: [
        { label: "Sign-ups", value: "1,284", trend: "up", deltaPct: 18, tone: "good" },
        { label: "Trial to paid", value: "11.2%", trend: "up", deltaPct: 1.4 },
        { label: "Median first reply", value: "42 s", trend: "down", deltaPct: -9, tone: "good" },
      ],
    },
    {
      type: "chart",
      kind: "bars",
      label: "Sign-ups a day",
      valueLabel: "1,284",
      data: [142, 151, 149, 290, 231, 166, 155],
    },
    {
      type: "table",
      headers: ["Source", "Sign-ups", "Share"],
      rows: [
        ["Newsletter", "486", "38%"],
        ["Search", "398", "31%"],
        ["Direct", "251", "20%"],
        ["Partners", "149", "11%"],
      ],
      emphasizeColumn: 1,
    },
  ],
});

/**
 * launchPage is declared further down, which works because it is read when the answer is called.
 * Building this reply while the module loads would throw.
 */
const pageAnswer: Answer = () => ({
  text: "I made a first page for it. Open the file to see it; everything is in one place, so you can change the words right there.",
  files: [
    {
      name: "launch-page.html",
      mimeType: "text/html",
      bytes: new TextEncoder().encode(launchPage),
    },
  ],
});

/**
 * The only wish that uses the question: its first 200 characters open the brief, and a longer one
 * is cut there without a sign.
 */
const documentAnswer: Answer = ({ content }) => ({
  text: "Here is a one-page brief to start from. I kept it to what somebody needs before a first meeting.",
  files: [
    {
      name: "project-brief.docx",
      mimeType: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
      bytes: wordDocument("Project brief", [
        `What was asked: ${content.slice(0, 200)}`,
        "Goal. Say in one sentence what will be different when this is done.",
        "People. One person decides; everybody else knows who that is.",
        "First step. Something small that can be shown within a week.",
      ]),
    },
  ],
});

/**
 * Its pattern is tried last, so "plan my week" never gets here: "week" has already brought the
 * numbers.
 */
const planAnswer: Answer = () => ({
  text: `Let's cut it into steps that can each be shown to somebody:

- [ ] Write down the one question that the first version must answer
- [ ] Sketch the screen on paper and show it to two people
- [ ] Build only that screen, with real data
- [ ] Watch somebody use it, without helping

Tick one when it's done and I'll suggest what comes next.`,
});

/**
 * Order decides, since the first pattern that fits wins: "a report on the landing page" gives
 * numbers, not a page. The patterns look for whole words in any case, so "fail" matches and
 * "failed" doesn't. Leave out the g flag: test() would then remember its position between
 * questions and miss some of them.
 */
const wishes: readonly (readonly [RegExp, Answer])[] = [
  [/\b(?:fail|error|break)\b/i, () => ({ text: "", error: "internal" })],
  [/\b(?:code|function|script|bug|typescript|debounce)\b/i, codeAnswer],
  [/\b(?:numbers?|chart|report|table|metrics?|sign-?ups?|week)\b/i, numbersAnswer],
  [/\b(?:page|website|html|landing)\b/i, pageAnswer],
  [/\b(?:document|brief|docx|word|letter|memo)\b/i, documentAnswer],
  [/\b(?:plan|steps?|todo|to-?do|tasks?|start)\b/i, planAnswer],
];

/**
 * Used when no wish fits. The words in bold that these texts offer are ones that the patterns
 * above recognise, so that whoever repeats them gets what was offered. Change the two together.
 */
const voices: Readonly<Record<string, Answer>> = {
  guide: ({ content }) => ({
    text: `${opening(content)} I'm here to show you around. Ask me, or one of the others, for something real:

- **a plan**, cut into steps that you can tick off
- **numbers**, with a chart and a table
- **code**, or **a page** that you can open right here
- **a document** to take along

Everything that you and your teammates write stays on this computer.`,
  }),
  writer: ({ content }) => ({
    text: `${opening(content)} If I had to say it in one line, I'd write:

> Less to read, more to decide.

Give me the text that you have, however rough, and tell me who will read it. I'll give you back something shorter.`,
  }),
  analyst: ({ content }) => ({
    text: `${opening(content)} Before I count anything: what would you do differently if the answer were *twice* as high? If nothing, we can skip the count. If something, ask me for **the numbers** and I'll bring a chart.`,
  }),
  engineer: ({ content }) => ({
    text: `${opening(content)} I'd begin with the smallest version that can be wrong in an interesting way. Ask me for the **code** and I'll write it, with the two things that usually go wrong.`,
  }),
  general: ({ content }) => ({
    text: `${opening(content)} I've noted it. Ask me for **a plan**, **numbers**, **code**, **a page** or **a document**, and I'll get to work.`,
  }),
};

/**
 * The greeting is looked for before the question mark, so "Hi, can you help?" gets "Hello!". The
 * word has to end there: "History of tea?" is a good question. Empty content ends up as "Got it."
 */
function opening(content: string): string {
  const line = content.replace(/\s+/g, " ").trim();
  if (/^(?:hi|hello|hey|good (?:morning|evening))\b/i.test(line)) return "Hello!";
  return line.endsWith("?") ? "Good question." : "Got it.";
}

/**
 * A file goes before everything else: with one attached, the words of the question aren't looked
 * at, and of several files only the first is named. Its name is escaped so that an underscore or a
 * star in it doesn't end the bold type or start another.
 */
export function replyTo({ script }: Pick<AgentRow, "script">, question: Question): Reply {
  const [file] = question.files;
  if (file) {
    return {
      text: `Thank you, I have **${file.name.replace(/[*_`[\]\\]/g, "\\$&")}**. What should I look for in it?`,
    };
  }
  const wish = wishes.find(([pattern]) => pattern.test(question.content))?.[1];
  // A wish beats the voice, so "code" gets the same helper from the writer as from the engineer.
  return (wish ?? voices[script] ?? codeAnswer)(question);
}

/**
 * Style and script are inside, so the file opens without any other. It declares UTF-8 because that
 * is what TextEncoder writes.
 */
const launchPage = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Launch</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; text-align: center;
    font: 18px/1.6 system-ui, sans-serif; color: #1d2433; background: linear-gradient(#f4f6ff, #fff); }
  h1 { font-size: clamp(2rem, 6vw, 4rem); line-height: 1.1; margin: 0 0 .4em; letter-spacing: -.02em; }
  p { max-width: 34ch; margin: 0 auto 2em; color: #5a6478; }
  button { font: inherit; font-weight: 600; padding: .7em 1.6em; border: 0; border-radius: 999px;
    color: #fff; background: #3c50e0; cursor: pointer; }
</style>
<h1>Something good,<br>one week earlier.</h1>
<p>Tell people what changes for them. Then give them one thing to press.</p>
<button onclick="this.textContent = 'You are on the list'">Keep me posted</button>
</html>`;
