import type { Answer } from "./reply.ts";

const retryHelper = `/** Tries again with growing pauses; the last failure is the one you see. */
export async function retry<T>(
  run: () => Promise<T>,
  { attempts = 4, firstPauseMs = 250 } = {},
): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await run();
    } catch (error) {
      if (attempt === attempts) throw error;
      const pause = firstPauseMs * 2 ** (attempt - 1);
      // A little chance keeps many clients from knocking at the same moment.
      await new Promise((resolve) => setTimeout(resolve, pause * (0.5 + Math.random())));
    }
  }
}`;

export const codeAnswer: Answer = () => ({
  text: `This does it, without a library:

\`\`\`ts
${retryHelper}
\`\`\`

Use it only for things that are safe to do twice. Reading is; **charging a card isn't**, unless each attempt carries the same key.`,
});

const sqlQuery = `SELECT date_trunc('week', created_at) AS week,
       count(*)                       AS sign_ups,
       count(*) FILTER (WHERE paid)   AS customers
FROM   accounts
WHERE  created_at >= now() - interval '12 weeks'
GROUP  BY week
ORDER  BY week;`;

export const sqlAnswer: Answer = () => ({
  text: `Twelve weeks, one row each:

\`\`\`sql
${sqlQuery}
\`\`\`

The newest week is always incomplete, so it will look like a drop. It usually isn't one.`,
});

const launchPage = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Your week, on one page</title>
<style>
  :root { --ink: #221f2b; --soft: #56525f; --accent: #2f50c8; }
  * { box-sizing: border-box; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 6vmin;
    font: 18px/1.6 -apple-system, 'Segoe UI', Inter, 'Noto Sans', system-ui, sans-serif; color: var(--ink); background: #f4f2ee; }
  main { width: min(52rem, 100%); display: grid; gap: 3.5rem; grid-template-columns: repeat(auto-fit, minmax(18rem, 1fr)); align-items: center; }
  h1 { margin: 0 0 .5em; font-size: clamp(2.2rem, 6vw, 3.6rem); line-height: 1.05; letter-spacing: -.03em; }
  p { margin: 0 0 1.8em; color: var(--soft); }
  button { font: inherit; font-weight: 600; padding: .75em 1.5em; border: 0; border-radius: 12px;
    color: #fff; background: var(--accent); cursor: pointer; }
  button:focus-visible { outline: 3px solid #a5b8f7; outline-offset: 2px; }
  ul { margin: 0; padding: 1.4rem; list-style: none; border-radius: 20px; background: #fff; box-shadow: 0 20px 60px #28201818; }
  li { display: flex; gap: .8rem; align-items: center; padding: .7rem 0; border-top: 1px solid #eeece7; }
  li:first-child { border: 0; }
  label { display: flex; gap: .8rem; align-items: center; flex: 1; cursor: pointer; }
  input { width: 1.2rem; height: 1.2rem; accent-color: var(--accent); }
  :checked + span { color: #8d8995; text-decoration: line-through; }
  small { color: var(--soft); }
</style>
<main>
  <section>
    <h1>Your week, on one page.</h1>
    <p>What was promised, by whom, and for when. Nothing to set up, nothing to learn.</p>
    <button onclick="this.textContent = 'See you on Thursday'">Keep me posted</button>
  </section>
  <ul aria-label="This week">
    <li><label><input type="checkbox" checked><span>Ten teams try it</span></label><small>Mon</small></li>
    <li><label><input type="checkbox"><span>Fix what they all mention</span></label><small>Wed</small></li>
    <li><label><input type="checkbox"><span>Open it for everybody</span></label><small>Thu</small></li>
  </ul>
</main>
</html>
`;

export const pageAnswer: Answer = () => ({
  text: "Done. It's one file without anything to install: open it right here, tick something off, and tell me what bothers you first.",
  blocks: [
    {
      type: "steps",
      title: "Launch page",
      items: [
        { status: "done", text: "All in a single file" },
        { status: "done", text: "Fits a phone-sized screen" },
        { status: "done", text: "Works with the keyboard alone" },
      ],
    },
  ],
  files: [
    {
      name: "launch-page.html",
      mimeType: "text/html",
      bytes: new TextEncoder().encode(launchPage),
    },
  ],
});

export const reviewAnswer: Answer = () => ({
  text: "I can't read code of yours: my answers were written beforehand. This is how I'd show you a fix. Here the total was read before the discount was taken off, so people saw one price and paid another:",
  blocks: [
    {
      type: "diff",
      language: "ts",
      caption: "checkout.ts",
      lines: [
        { kind: "context", text: "function totalOf(order: Order): number {" },
        { kind: "remove", text: "  const total = sum(order.lines);" },
        { kind: "remove", text: "  return total;" },
        { kind: "add", text: "  const discount = order.coupon?.amount ?? 0;" },
        { kind: "add", text: "  return Math.max(0, sum(order.lines) - discount);" },
        { kind: "context", text: "}" },
      ],
    },
    {
      type: "text",
      text: "The `Math.max` is for the coupon that's worth more than the order. There's always one.",
    },
  ],
});
