// Signs a person in as they would: by the form in the browser. The browser of these
// tests writes addresses down instead of opening them.

import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Application, type StartOptions } from "./application.ts";

const writeDown = `#!/bin/sh
printf '%s' "$1" > "$HOME/opened.part" && mv "$HOME/opened.part" "$HOME/opened"
`;

/** The page that the browser was last sent to. */
export async function openedPage({ dataDir }: Application): Promise<string> {
  const path = join(dataDir, "opened");
  const end = Date.now() + 30_000;
  while (!existsSync(path)) {
    if (Date.now() > end) throw new Error("No page was opened");
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  const url = readFileSync(path, "utf8");
  rmSync(path);
  // To a service, the browser is led on by a page of the application.
  return new URL(url).pathname === "/service" ? (await fetch(url)).url : url;
}

export function startSignedOut(env: StartOptions["env"] = {}): Application {
  const dataDir = mkdtempSync(join(tmpdir(), "orvane-e2e-"));
  const browser = join(dataDir, "browser");
  writeFileSync(browser, writeDown, { mode: 0o755 });
  return Application.start({ dataDir, env: { BROWSER: browser, ...env } });
}

export async function startSignedIn(env: StartOptions["env"] = {}): Promise<Application> {
  const app = startSignedOut(env);
  const button =
    "[...document.querySelectorAll('button')].find(({ textContent }) => /sign in/i.test(textContent))";
  await app.until(button);
  await app.evaluate(`${button}.click()`);
  const url = await openedPage(app);
  const body = new URLSearchParams({ name: "Ada Moreno", email: "ada@example.com" });
  const answer = await fetch(url, { method: "POST", body });
  if (!answer.ok) throw new Error(`The sign-in page answered ${answer.status}`);
  // Where the system knows our links, the browser has it start us again with one.
  const [link] = /orvane-desktop[^"]+/.exec(await answer.text()) ?? [];
  if (link) {
    const args = [link.replaceAll("&#38;", "&")];
    await Application.start({ dataDir: app.dataDir, args }).ended();
  }
  await app.until("document.querySelector('nav button')");
  return app;
}
