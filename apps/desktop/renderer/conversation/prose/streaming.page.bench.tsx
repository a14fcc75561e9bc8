// What each step of a streaming answer costs the page's thread: parsing, drawing and
// layout of a text that grows to 20 KB.

import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { bench } from "vitest";
import "../../design/styles.css";
import { MessageProse } from "./message-prose.tsx";

const STEPS = 200;

const paragraph =
  "The launch needs a **plan**, a page and `some code`. Here's a [link](https://a.example) too.\n\n";
const code = `\`\`\`ts
const tree = plant({ kind: "apple", height: 3 });
for (const leaf of tree.leaves) console.log(leaf.colour);
\`\`\`

`;
const answer = (paragraph.repeat(3) + code).repeat(60).slice(0, 20_000);

const container = document.body.appendChild(document.createElement("div"));
const root = createRoot(container);
let step = 0;

bench(
  "one of 200 steps to an answer of 20 KB",
  () => {
    step = (step % STEPS) + 1;
    const content = answer.slice(0, (answer.length / STEPS) * step);
    flushSync(() => root.render(<MessageProse content={content} streaming />));
    void container.offsetHeight;
  },
  { time: 0, iterations: STEPS, warmupTime: 0, warmupIterations: 0 },
);
