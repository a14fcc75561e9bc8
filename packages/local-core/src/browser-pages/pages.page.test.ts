/*
 * Renders the sign-in, connecting and model pages in a narrow frame and has axe examine them, once
 * in light and once in dark. The pages are plain HTML strings, built while the table of cases is
 * set up. A helper loads such a string into a fresh frame and returns that frame's window, on
 * which the test then takes its measurements.
 */
import axe from "axe-core";
import { expect, test } from "vitest";
import { connectPage, leavingPage } from "../connect-pages/page.ts";
import { modelPage } from "../model-pages/page.ts";
import { donePage, expiredPage, returningPage, signInPage } from "../sign-in/page.ts";

const ada = {
  id: "a",
  email: "ada@example.com",
  name: "Ada",
  avatar_url: null,
  created_at: 0,
  gone_at: null,
  last_sign_in: null,
};
const address = "https://tools.example/mcp";
const server = { connector: "mcp_tools", title: "Tools", url: address };
const account = { id: "1", title: "Tools", name: "Work", is_expired: true };
const failed = { locale: "th", note: "connector_server_not_mcp", typed: address };
const lending = { locale: "en", nonce: "n", thinking: "large", path: "/home/ada/models.json" };
const ours = { name: "Ours", url: "https://models.example/v1", models: ["large"] };
/**
 * The second name has no spaces to wrap at, which puts the check for sideways scrolling to work.
 */
const servers = [
  { ...ours, from: "file", trouble: undefined },
  {
    ...ours,
    name: "https://a-name-that-is-its-whole-address.example",
    from: "file",
    trouble: "empty",
  },
  { ...ours, from: "here", trouble: undefined },
] as const;
const typed = { service: "own", address, key: "stand-in" };
const refused = { name: "Ada", email: "ada" };

/** The page stands in a frame, whose dark styles apply when they are asked for. */
async function show(html: string, isDark: boolean): Promise<Window & { axe: typeof axe }> {
  const frame = document.createElement("iframe");
  frame.style.cssText = "width: 360px; height: 700px";
  // Both replacements touch the first match alone, and the script must open and close on one line,
  // since a dot matches no line break. The media query turns into "all" or "not all", so the
  // system's own colour setting has no say.
  frame.srcdoc = html
    .replace(/<script.*<\/script>/, "")
    .replace("(prefers-color-scheme: dark)", isDark ? "all" : "not all");
  // Insertion starts the loading, so the listener has to be there first.
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.replaceChildren(frame);
  await loaded;
  const page = frame.contentWindow as Window & { axe: typeof axe; eval(code: string): void };
  // axe examines the document of the window in which it runs. The imported copy would look at the
  // test's own page instead of the frame.
  page.eval(axe.source);
  return page;
}

test.each([
  ["the first sign-in", signInPage({ locale: "en", known: [] })],
  ["a sign-in that was incomplete", signInPage({ locale: "es", known: [], refused })],
  ["a return", signInPage({ locale: "ja", known: [ada] })],
  ["the way back", returningPage("th", "orvane-desktop://auth/callback?code=c", "n")],
  ["the end", donePage("ko", "Ada")],
  ["an expired page", expiredPage("pt")],
  ["a choice of services", connectPage({ locale: "en", accounts: [] })],
  ["a service with an account", connectPage({ locale: "es", server, accounts: [account] })],
  ["a server that failed", connectPage({ ...failed, accounts: [account] })],
  ["a service that failed", connectPage({ ...failed, server, accounts: [account] })],
  ["a model to lend", modelPage({ ...lending, servers: [] })],
  ["a refused key", modelPage({ ...lending, locale: "th", servers, note: "refused_key", typed })],
  ["a wrong address", modelPage({ ...lending, locale: "es", servers, note: "insecure", typed })],
  ["an unreadable file", modelPage({ ...lending, locale: "ja", servers: [], note: "unreadable" })],
  ["a lent model", modelPage({ ...lending, locale: "pt", servers, note: "lent" })],
  [
    "the way to a server",
    leavingPage("ja", new URL("https://elsewhere.example/"), "n", new URL(address)),
  ],
])("%s can be read and used by everybody, in light and dark", async (_name, html) => {
  const backgrounds = new Set<string>();
  for (const isDark of [false, true]) {
    const page = await show(html, isDark);
    backgrounds.add(getComputedStyle(page.document.body).backgroundColor);
    const { violations, passes } = await page.axe.run();
    expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
    // A rule that axe can't decide, or finds nothing to apply to, is no violation either. Contrast
    // must therefore be among the passes.
    expect(passes.map(({ id }) => id)).toContain("color-contrast");
    const { scrollWidth, clientWidth } = page.document.documentElement;
    expect(scrollWidth).toBeLessThanOrEqual(clientWidth);
  }
  // Equal colours would collapse into one entry, so a size of 2 shows that the dark styles took
  // hold.
  expect(backgrounds.size).toBe(2);
});
