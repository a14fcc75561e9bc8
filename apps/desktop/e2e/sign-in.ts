// Signs a person in as they would: by the form in the browser. The browser of these
// tests writes addresses down instead of opening them.

import { execFile } from "node:child_process";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { ordinaryUser } from "../../../scripts/ordinary-user.mjs";
import { Application, makeFolder, type StartOptions } from "./application.ts";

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
  return url;
}

const ask = `
  const [address, body] = process.argv.slice(1);
  const answer = await fetch(
    address,
    body ? { method: "POST", body: new URLSearchParams(body) } : undefined,
  );
  console.log(JSON.stringify({ status: answer.status, text: await answer.text() }));`;

/** Asks a page of the application, or sends it a form. It answers nobody but its own user. */
export async function browse(
  address: string,
  form: Readonly<Record<string, string>> = {},
): Promise<{ readonly status: number; readonly text: string }> {
  const args = ["--input-type=module", "-e", ask, address, String(new URLSearchParams(form))];
  const { stdout } = await promisify(execFile)(process.execPath, args, {
    ...ordinaryUser(),
    cwd: "/",
  });
  return JSON.parse(stdout);
}

export function startSignedOut(env: StartOptions["env"] = {}): Application {
  const dataDir = makeFolder("orvane-e2e-");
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
  const { status, text } = await browse(url, { name: "Ada Moreno", email: "ada@example.com" });
  if (status !== 200) throw new Error(`The sign-in page answered ${status}`);
  // Where the system knows our links, the browser has it start us again with one.
  const [link] = /orvane-desktop[^"]+/.exec(text) ?? [];
  if (link) {
    const args = [link.replaceAll("&#38;", "&")];
    await Application.start({ dataDir: app.dataDir, args }).ended();
  }
  await app.until("document.querySelector('nav button')");
  return app;
}
