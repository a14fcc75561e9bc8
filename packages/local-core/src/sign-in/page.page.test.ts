/*
 * Checks that the sign-in pages are accessible and fit a narrow window. Each page's HTML goes into
 * a new frame, once in light and once in dark, and axe runs inside that frame. The test then reads
 * the rules that failed or passed, and compares the widths.
 */
import axe from "axe-core";
import { expect, test } from "vitest";
import { donePage, expiredPage, returningPage, signInPage } from "./page.ts";

const ada = { id: "a", email: "ada@example.com", name: "Ada", avatar_url: null, created_at: 0 };
const refused = { name: "Ada", email: "ada" };

/** In a frame, which takes its colour scheme from the element around it. */
async function show(html: string, colorScheme: string): Promise<Window & { axe: typeof axe }> {
  const frame = document.createElement("iframe");
  frame.style.cssText = `width: 360px; height: 700px; color-scheme: ${colorScheme}`;
  frame.srcdoc = html;
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.replaceChildren(frame);
  await loaded;
  const page = frame.contentWindow as Window & { axe: typeof axe; eval(code: string): void };
  // Axe has to run in the frame's own window to examine that document and not the test's.
  page.eval(axe.source);
  return page;
}

test.each([
  ["the first sign-in", signInPage({ locale: "en", known: [] })],
  ["a sign-in that was incomplete", signInPage({ locale: "es", known: [], refused })],
  ["a return", signInPage({ locale: "ja", known: [ada], setAsideAs: "/home/ada/core.db.damaged" })],
  ["the way back", returningPage("th", "orvane-desktop://auth/callback?code=c", "n")],
  ["the end", donePage("ko", "Ada")],
  ["an expired page", expiredPage("pt")],
])("%s can be read and used by everybody, in light and dark", async (_name, html) => {
  for (const colorScheme of ["light", "dark"]) {
    // The script of the way back would leave the page or send its form during the check.
    const page = await show(html.replace(/<script.*<\/script>/, ""), colorScheme);
    expect(page.matchMedia(`(prefers-color-scheme: ${colorScheme})`).matches).toBe(true);
    const { violations, passes } = await page.axe.run();
    expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
    // Contrast that axe can't determine is no violation, so it has to be among the passes.
    expect(passes.map(({ id }) => id)).toContain("color-contrast");
    const { scrollWidth, clientWidth } = page.document.documentElement;
    expect(scrollWidth).toBeLessThanOrEqual(clientWidth);
  }
});
