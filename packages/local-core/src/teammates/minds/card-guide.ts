import type { UiNodeKind } from "@orvane/protocol/cards/spec/nodes";

/** What each kind of node holds. */
const nodes: Readonly<Record<UiNodeKind, string>> = {
  stack: "{children, gap?: sm|md|lg}",
  row: "{children, align?: start|center|end|between}",
  grid: "{columns: 2-4, children}",
  card: "{title?, subtitle?, tone?, children}",
  tabs: "{tabs: [{label, children}]}",
  divider: "{}",
  text: "{text, size?: sm|md|lg, muted?}",
  heading: "{text, level?: 2|3}",
  badge: "{text, tone?}",
  stat: "{label, value, hint?, tone?}",
  callout: "{title?, text, tone?}",
  list: "{items, ordered?}",
  checklist: "{items: [{label, done?}], title?, send?}",
  timeline: "{items: [{title, time?, detail?, status?: done|current|upcoming}]}",
  table: "{columns, rows, highlight?: column, from 0}",
  progress: "{value, max?, label?, tone?}",
  chart:
    "{kind: bar|line|area, title?, unit?, labels, series: [{name, values}]}, or with plot: {from, to, step?, lines: [{name, y}]}, y an expression of x",
  slider: "{bind, min, max, step?: without it, fractions, label?, unit?}",
  number: "{bind, min?, max?, step?, label?, unit?}",
  input: "{bind, label?, placeholder?}",
  select: "{bind, options: [{label, value}], label?}",
  choice: "{bind, options: [{label, value}], label?}",
  toggle: "{bind, label}",
  button:
    '{label, action: "send", include?: names that it tells you, all by default} or {label, action: "set", set: {name: expression}}, both with variant?: secondary and disabled?: expression',
  route:
    "{origin, destination, mode: transit|drive|motorcycle|walk|bicycle, routes: [{minutes, km, steps: [{kind: ride|walk|turn, text, minutes?, meters?, line?, from?, to?}]}]}: a way, only as a tool told you of it",
  html: "{html, height?, title?}: a page of its own, without a network",
};

/** The language of cards, as a model is told it. */
export const cardGuide = `Shows an interactive card below your answer: {state?, children}. "state" maps names to first values (number, text, boolean). Children are nodes {type, when?, …}; "when" and other expressions compute with the state, as in "price * 2 > 10"; texts may hold them as {{fmt(price * 2, 0)}}. Functions: abs, round, floor, ceil, sqrt, pow, exp, ln, log10, sin, cos, tan, min, max, sum, avg, clamp, fixed, fmt, str, num, len, rand; fixed(x, 2) writes 2.50 as money has it, fmt(x, 2) 1,002.5. Tones: info, success, warning, danger. "bind" names a state.

${Object.entries(nodes)
  .map(([kind, fields]) => `${kind} ${fields}`)
  .join("\n")}`;
