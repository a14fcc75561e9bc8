/*
 * Builds two ready-made samples, a piece of TypeScript and a web page, for a teammate that answers
 * without a model. Both answers take just the locale from the question and get their phrases
 * through say. The code goes into the text as a fenced block, while the page leaves as a file with
 * a list of steps beside it.
 */
import type { RestOf } from "@orvane/protocol/i18n/message-types";
import type { SpokenKey } from "../spoken/english.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";
import { weekdays } from "./weekdays.ts";

/**
 * This is text to show, and is never run here. With its defaults it pauses about 250, 500 and 1000
 * ms, each times 0.5 to 1.5, and the fourth failure is thrown. A backtick or a dollar sign before
 * a brace would have to be escaped in it.
 */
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

/**
 * The text must hold no line of three backticks, which would close the block early.
 */
const fenced = (language: string, text: string) => `\`\`\`${language}\n${text}\n\`\`\``;

export const codeAnswer: Answer = ({ locale }) => ({
  text: say(locale, "code", { code: fenced("ts", retryHelper) }),
});

/**
 * The page carries its styles and its one handler within itself, so it works as a single file
 * without a network.
 */
const launchPage = (locale: string) => {
  // Phrases enter the markup as they are. They must be free of tags, and those used in attributes,
  // page.pressed and page.list, free of double quotes.
  const text = (key: RestOf<SpokenKey, "page.">) => say(locale, `page.${key}`);
  // The gap skips the second day: the three tasks show the first, third and fourth labels.
  const [monday, , wednesday, thursday] = weekdays(locale);
  return `<!doctype html>
<html lang="${locale}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${text("heading")}</title>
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
    <h1>${text("heading")}</h1>
    <p>${text("text")}</p>
    <button data-pressed="${text("pressed")}" onclick="this.textContent = this.dataset.pressed">${text("button")}</button>
  </section>
  <ul aria-label="${text("list")}">
    <li><label><input type="checkbox" checked><span>${text("first")}</span></label><small>${monday}</small></li>
    <li><label><input type="checkbox"><span>${text("second")}</span></label><small>${wednesday}</small></li>
    <li><label><input type="checkbox"><span>${text("third")}</span></label><small>${thursday}</small></li>
  </ul>
</main>
</html>
`;
};

/**
 * In a group, groupAnswer leaves out blocks, so the steps fall away there and the text and the
 * file remain. TextEncoder writes UTF-8, which is the charset the page declares.
 */
export const pageAnswer: Answer = ({ locale }) => ({
  text: say(locale, "page"),
  blocks: [
    {
      type: "steps",
      title: say(locale, "page.title"),
      items: (["page.step_file", "page.step_phone", "page.step_keys"] as const).map((key) => ({
        status: "done",
        text: say(locale, key),
      })),
    },
  ],
  files: [
    {
      name: "launch-page.html",
      mimeType: "text/html",
      bytes: new TextEncoder().encode(launchPage(locale)),
    },
  ],
});
