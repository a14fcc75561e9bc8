/*
 * Hands whole SVG texts to isHeavyDrawing and checks on which side of its limit of a million
 * shapes they fall. The builders make short markup whose pieces double at each level, and long
 * lists that must be read without multiplying them. The first table holds drawings that unfold too
 * far or hide what they show, the second ones that are long, broken or circular and still cheap.
 */
import { expect, test } from "vitest";
import { isHeavyDrawing } from "./drawing-weight.ts";

const svg = (content: string, before = "") =>
  `${before}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`;
/** Each of 30 pieces shows the one before it twice. */
const chain = (piece: (id: string, before: string) => string) =>
  Array.from({ length: 30 }, (_, at) => piece(`p${at + 1}`, `p${at}`)).join("");
/**
 * No piece is called p0, so p1 weighs its own 3 elements, p2 weighs 3 + 2 * 3 = 9, and p30 about
 * 3.2 thousand million.
 */
const masks = chain(
  (id, before) => `<mask id="${id}"><g mask="url(#${before})"/><g mask="url(#${before})"/></mask>`,
);
/**
 * The callback spells the reference, so the same chain can be tried with escaped letters or with
 * an entity in place of the name.
 */
const uses = (written: (name: string) => string) =>
  chain((id, before) => `<g id="${id}">${`<use href="${written(before)}"/>`.repeat(2)}</g>`);
const many = (name: (at: number) => string) =>
  Array.from({ length: 20_000 }, (_, at) => name(at)).join();

// Filters fail by cost: forty feBlend steps cost 200, 600, 1400 and so on, and pass the limit at
// the thirteenth. The long entity has 9500 letters, just few enough for the document type, but
// 9000 uses of it exceed the ten million allowed.
test.each([
  ["pieces in pieces", svg(uses((name) => `#${name}`))],
  ["masks in masks", svg(masks)],
  [
    "patterns that a style sheet names",
    svg(
      chain(
        (id, before) =>
          `<style>.${id}, a > b { fill: url("#${before}") }</style><pattern id='${id}'><g class='${id}'/><g class="x ${id}"/></pattern>`,
      ),
    ),
  ],
  [
    "steps of a filter that take the one before them twice",
    svg(`<filter id="f">${"<feBlend/>".repeat(40)}</filter><g filter="url(#f)"/>`),
  ],
  [
    "merged steps of a filter",
    svg(
      `<filter id="f">${chain((id, before) => `<feMerge result="${id}">${`<feMergeNode in="${before}"/>`.repeat(2)}</feMerge>`)}</filter>`,
    ),
  ],
  [
    "steps that look far around each dot",
    svg(
      `<filter id="f">${'<feMorphology radius="300"/>'.repeat(40)}</filter><g filter="url(#f)"/>`,
    ),
  ],
  [
    "a drawing within a picture",
    svg(`<image href="data:image/svg+xml;base64,${btoa(svg(masks))}"/>`),
  ],
  ["names in other letters", svg(uses((name) => `&#35;%70${name.slice(1)}`))],
  [
    "short names for long texts",
    svg('<g id="&it;"/>'.repeat(9000), `<!DOCTYPE svg [<!ENTITY it "${"long ".repeat(1900)}">]>`),
  ],
  [
    "names that the document type hides",
    svg(
      uses(() => "&it;"),
      '<!DOCTYPE svg [<!ENTITY it "#p1">]>',
    ),
  ],
  ["pieces behind an empty document type", `${svg(masks, "<!DOCTYPE svg []>")}<!-- ] -->`],
  [
    "pieces that all show each other",
    svg(chain((id) => `<g id="${id}">${chain((other) => `<use href="#${other}"/>`)}</g>`)),
  ],
])("%s are too much to draw", (_name, drawing) => {
  expect(isHeavyDrawing(drawing)).toBe(true);
});

// The shadow filter weighs 2809, so 200 cards come to 562,201, still below the limit. The rule
// with 20,000 selectors stays cheap because all of them share one piece for its content.
test.each([
  ["many shapes", svg('<path d="M0 0L9 9"/>'.repeat(50_000))],
  ["one piece, shown often", svg(`<g id="a"><g/></g>${'<use xlink:href="#a"/>'.repeat(50_000)}`)],
  ["a piece that would show itself", svg('<g id="a"><use href="#a"/><a href="#a"/></g>')],
  [
    "names of namespaces",
    svg(
      "<g/>",
      '<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "svg11.dtd" [<!ENTITY ns_svg "http://www.w3.org/2000/svg"> <!ENTITY ns_a "http://a.example/">]>',
    ),
  ],
  [
    "a shadow below the pointer",
    svg('<style>.a:hover{filter:url(#f)}</style><filter id="f"><feBlend/></filter><g class="a"/>'),
  ],
  [
    "cards with shadows",
    svg(
      `<filter id="f"><feFlood result="a"/><feColorMatrix in="SourceAlpha" result="b"/><feOffset/><feGaussianBlur stdDeviation="4"/><feComposite in2="b" operator="out"/><feColorMatrix/><feBlend in2="a" result="c"/><feBlend in="SourceGraphic" in2="c"/></filter>${'<g filter="url(#f)"><path/></g>'.repeat(200)}`,
    ),
  ],
  [
    "many names in one rule, and as many pieces that it shows",
    svg(
      `<style>${many((at) => `a${at}`)}{fill:${many((at) => `url(#b${at})`)}}${"@import ".repeat(200_000)}</style>`,
    ),
  ],
  ["markup that breaks off", `<svg><!-- ${"<!--".repeat(50_000)}`],
])("%s are drawn", (_name, drawing) => {
  expect(isHeavyDrawing(drawing)).toBe(false);
});
