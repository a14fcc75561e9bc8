// Every text can be read on every surface that it may stand on, in both themes.

import { readFileSync } from "node:fs";
import { cssFamilyList } from "@orvane/core/fonts/css-family";
import { overlookedFamilies } from "@orvane/core/fonts/fallback-families";
import { expect, test } from "vitest";

const styles = readFileSync(new URL("look.css", import.meta.url), "utf8");

/**
 * Takes the name, the first color and, within `light-dark(…)`, the second. Only six-digit hex
 * values match.
 */
const colors = /--color-([\w-]+): (?:light-dark\()?(#\w{6})(?:, (#\w{6}))?/g;

/**
 * A token with a single color has no `dark` part and keeps that color in both themes. If a name is
 * declared twice, the later one holds.
 */
function tokensOf(isDark: boolean): ReadonlyMap<string, string> {
  return new Map(
    [...styles.matchAll(colors)].map(([, name, light, dark]) => [
      name!,
      (isDark && dark) || light!,
    ]),
  );
}

/**
 * Relative luminance, from 0 for black to 1 for white. Each channel is made linear before it is
 * weighted.
 */
function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5]
    .map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const surfaces = ["background", "card", "popover", "sidebar", "rail", "muted", "accent", "bubble"];
const texts = ["foreground", "muted-foreground", "faint-foreground", "link"];
const tones = ["success", "warning", "alert", "destructive"];
/**
 * The text comes first, then its surface.
 */
const pairs = [
  ...surfaces.flatMap((surface) => texts.map((text) => [text, surface])),
  ...tones.flatMap((tone) => [
    [tone, `${tone}-soft`],
    [tone, "background"],
    [tone, "popover"],
  ]),
  ["primary-foreground", "primary"],
  ["primary", "primary-soft"],
  ["brand-foreground", "brand"],
];

test.each([
  ["light", false],
  ["dark", true],
] as const)("Text is readable in the %s theme", (_theme, isDark) => {
  const tokens = tokensOf(isDark);
  const weak = pairs.flatMap(([text = "", surface = ""]) => {
    // Sorted so that the lighter one is divided by the darker, whichever is the text: white and
    // black give 1.05 / 0.05 = 21. An unknown token doesn't pass unseen, as "missing" parses to
    // NaN and NaN fails the comparison below.
    const [low = 0, high = 0] = [text, surface]
      .map((name) => luminance(tokens.get(name) ?? "missing"))
      .sort((left, right) => left - right);
    const contrast = (high + 0.05) / (low + 0.05);
    return contrast >= 4.5 ? [] : [`${text} on ${surface}: ${contrast.toFixed(2)}`];
  });
  expect(weak).toEqual([]);
});

test("Every list of fonts names those that browsers overlook", () => {
  expect(styles).toContain(`--overlooked: ${cssFamilyList(overlookedFamilies)};`);
  const lists = styles.match(/var\(--emoji\),[^;]*;/g) ?? [];
  // Without a fixed count, a pattern that matches nothing would let the loop pass.
  expect(lists).toHaveLength(3);
  for (const list of lists) expect(list).toContain("var(--overlooked)");
});
