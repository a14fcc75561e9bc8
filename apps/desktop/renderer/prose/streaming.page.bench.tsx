// What each step of a streaming answer costs the page's thread: parsing, drawing and
// layout of a text that grows to 20 KB, below 300 messages.

import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { bench } from "vitest";
import "../design/styles.css";
import { longAnswer } from "../dev/long-answer.ts";
import { MessageProse } from "./message-prose.tsx";

const STEPS = 200;

const above = Array.from({ length: 300 }, (_, at) => (
  // biome-ignore lint/suspicious/noArrayIndexKey: they stay where they are
  <MessageProse key={at} content={longAnswer.slice(0, 600)} />
));

const container = document.body.appendChild(document.createElement("div"));
const root = createRoot(container);
let step = 0;

bench(
  "one of 200 steps to an answer of 20 KB",
  () => {
    step = (step % STEPS) + 1;
    const content = longAnswer.slice(0, (longAnswer.length / STEPS) * step);
    flushSync(() =>
      root.render(
        <>
          {above}
          <MessageProse content={content} streaming />
        </>,
      ),
    );
    void container.offsetHeight;
  },
  { time: 0, iterations: STEPS, warmupTime: 0, warmupIterations: 0 },
);
