// How our pages look in the browser. They load nothing, and work without a script.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import type { MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { translate } from "@orvane/protocol/i18n/messages";

/**
 * Goes into the style element as it stands, so it must never contain a closing style tag. Colours
 * are variables, and the dark scheme sets each of them again: a new one needs both values. The
 * team's strip is 66px high and its drawings 84px, so the lowest 18px are cut off and the figures
 * seem to stand behind the card. They rise from 84px below, out of sight, and "backwards" holds
 * them there during their delay. Hiding the address field needs :has; browsers without it show the
 * field at all times.
 */
const style = `
:root { color-scheme: light dark; --ink: #221f2b; --soft: #56525f; --page: #f4f2ee; --card: #fff; --field: #fff;
  --line: #cdc8be; --accent: #2f50c8; --on-accent: #fff; --ring: #6c86e6; --bad: #b32f34; --bad-soft: #fcebea; --shadow: #28201826; }
@media (prefers-color-scheme: dark) { :root { --ink: #ecebe8; --soft: #b5b2ba; --page: #0f0e11; --card: #1f1e22; --field: #151417;
  --line: #4c4a53; --accent: #8ea8ff; --on-accent: #11131d; --ring: #6f8df5; --bad: #ff9c9c; --bad-soft: #3f1f20; --shadow: #0008; } }
* { box-sizing: border-box; }
body { margin: 0; min-height: 100vh; display: grid; place-content: center; justify-items: center; padding: 24px 20px 48px;
  font: 16px/1.5 -apple-system, "Segoe UI Variable Text", "Segoe UI", "Adwaita Sans", Inter, Ubuntu, Cantarell, "Noto Sans", system-ui, sans-serif;
  color: var(--ink); background: var(--page); }
.team { display: flex; gap: 6px; height: 66px; overflow: hidden; }
.team svg { width: 84px; height: 84px; animation: rise .7s cubic-bezier(.2, 1.3, .4, 1) backwards; }
.team svg:nth-child(2) { animation-delay: .09s; } .team svg:nth-child(3) { animation-delay: .18s; } .team svg:nth-child(4) { animation-delay: .27s; }
@keyframes rise { from { transform: translateY(84px); } }
@media (prefers-reduced-motion: reduce) { .team svg { animation: none; } }
main { position: relative; width: min(420px, calc(100vw - 40px)); padding: 36px 32px 32px; border-radius: 24px; background: var(--card);
  box-shadow: 0 24px 60px -20px var(--shadow); }
h1 { margin: 0 0 6px; font-size: 26px; line-height: 1.2; letter-spacing: -.015em; text-wrap: balance; word-break: auto-phrase; }
p { margin: 0 0 24px; color: var(--soft); text-wrap: pretty; }
p:last-child { margin-bottom: 0; }
label { display: block; margin-bottom: 16px; font-size: 14px; font-weight: 600; }
:is(input, select) { display: block; width: 100%; height: 46px; margin-top: 6px; padding: 0 14px; font: inherit; font-size: 16px; font-weight: 400;
  color: inherit; background: var(--field); border: 1px solid var(--line); border-radius: 12px; }
[aria-invalid] { border-color: var(--bad); }
input::placeholder { color: var(--soft); }
small { display: block; margin-top: 6px; font-size: 13px; font-weight: 400; color: var(--soft); }
button, .button { display: block; width: 100%; padding: 12px 16px; font: inherit; font-weight: 600; text-align: center; text-decoration: none;
  border: 0; border-radius: 12px; color: var(--on-accent); background: var(--accent); cursor: pointer; }
h1 + p > .button { margin-top: 18px; }
button:hover, .button:hover { filter: brightness(1.08); }
:is(input, select, button, summary, a):focus-visible { outline: 3px solid var(--ring); outline-offset: 2px; }
.known button { display: flex; gap: 12px; align-items: center; margin-bottom: 10px; padding: 10px 14px; text-align: start;
  color: var(--ink); background: var(--field); border: 1px solid var(--line); }
.known button:hover { border-color: var(--accent); filter: none; }
.known b { flex: none; display: grid; place-items: center; width: 38px; height: 38px; border-radius: 50%; color: var(--on-accent); background: var(--accent); }
.known small { margin: 0; }
summary { margin: 18px 0 0; padding: 6px 0; border-radius: 8px; font-weight: 600; color: var(--accent); cursor: pointer; }
select { padding: 0 10px; }
.field { margin-bottom: 16px; }
.field label { margin: 0; }
small.wrong { color: var(--bad); }
@supports selector(:has(a)) { .lending:not(:has([value=own]:checked)) .address { display: none; } }
details[open] summary { margin-bottom: 14px; }
.list { margin-top: 28px; padding-top: 20px; border-top: 1px solid var(--line); }
.list h2 { margin: 0 0 8px; font-size: 14px; }
.list ul { margin: 0; padding: 0; list-style: none; }
.list li { display: flex; flex-wrap: wrap; gap: 0 12px; align-items: center; justify-content: space-between; padding: 4px 0; }
.list span { overflow-wrap: anywhere; }
.list form { display: flex; flex-wrap: wrap; margin-inline-start: auto; }
.list button { width: auto; padding: 6px 8px; font-size: 14px; color: var(--accent); background: none; }
.note { margin-bottom: 20px; padding: 10px 14px; border-radius: 12px; font-size: 14px; color: var(--bad); background: var(--bad-soft); overflow-wrap: anywhere; }
.good { color: inherit; background: var(--page); }
`;

/**
 * In units of the 128 by 128 drawing, from its top left corner with y growing downwards: [14, 14,
 * 100, 52] reaches from 14 to 114 across and from 14 to 66 down.
 */
type Box = readonly [x: number, y: number, width: number, height: number];

/** A colour, the blocks that make the body, and where the face sits. */
const team: readonly (readonly [string, readonly Box[], readonly [number, number]])[] = [
  [
    "#fdd03c",
    [
      [14, 14, 100, 52],
      [14, 14, 52, 100],
    ],
    [44, 43],
  ],
  [
    "#f671a6",
    [
      [14, 20, 100, 52],
      [38, 20, 52, 92],
    ],
    [64, 49],
  ],
  [
    "#fd9140",
    [
      [14, 16, 70, 54],
      [44, 58, 70, 54],
    ],
    [49, 45],
  ],
  [
    "#679efd",
    [
      [14, 18, 100, 58],
      [14, 18, 40, 94],
      [74, 18, 40, 94],
    ],
    [64, 49],
  ],
];

/**
 * The boxes overlap and take one fill from their group, so they look like a single body without
 * seams. The corner radius of 20 is half of the narrowest side in use, 40, which makes the legs
 * end in half circles.
 */
function teammate([color, boxes, [x, y]]: (typeof team)[number]): string {
  const body = boxes
    .map(
      ([left, top, width, height]) =>
        `<rect x="${left}" y="${top}" width="${width}" height="${height}" rx="20"/>`,
    )
    .join("");
  // The face is centred on x. For the first teammate, at 44 and 43, the eyes span 22 to 36 and 52
  // to 66, and the mouth 37 to 51, ten units lower. A negative second number after q bends a line
  // upwards, as for the eyes; the mouth bends down.
  const face = `<g fill="none" stroke="#2b2440" stroke-linecap="round" stroke-width="5.5"><path d="M${x - 22} ${y}q7-11 14 0"/><path d="M${x + 8} ${y}q7-11 14 0"/><path d="M${x - 7} ${y + 10}q7 8 14 0" stroke-width="4.5"/></g>`;
  // The face comes last because SVG paints in document order and the body would cover it.
  return `<svg viewBox="0 0 128 128"><g fill="${color}">${body}</g>${face}</svg>`;
}

/**
 * Built once when the module loads, as it is the same on every page. Screen readers skip it, since
 * it is mere decoration.
 */
const teammates = `<div class="team" aria-hidden="true">${team.map(teammate).join("")}</div>`;

/**
 * All five characters are replaced in one pass, so the ampersands it adds aren't escaped again:
 * "R&D" becomes "R&#38;D". A second call would escape them, so each text may pass through here
 * only once. With both quotes covered, the result also fits into a quoted attribute.
 */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/**
 * The title is plain text and is escaped here. The body goes in unchanged, so texts in it must be
 * escaped before, as textsOf does. A title from textsOf would be escaped twice.
 */
export function page(locale: string, title: string, body: string): string {
  // Browsers go by this language too, for example when word-break: auto-phrase looks for phrases
  // in a heading.
  const language = bcp47For(locale);
  // The styles are inline because the policy that sendPage sets lets no stylesheet be loaded. HTML
  // allows leaving out the head tags and the closing html tag.
  return `<!doctype html><html lang="${language}"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(title)}</title><style>${style}</style><body>${teammates}<main><h1>${escapeHtml(title)}</h1>${body}</main></body></html>`;
}

/** Texts as they go into a page: nothing in them is markup. */
export const textsOf =
  (catalogs: MessageCatalogs) =>
  (locale: string) =>
  (key: string, values?: Record<string, string>): string =>
    escapeHtml(translate(catalogs, locale, key, values));
