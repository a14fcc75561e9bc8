// Signs a person in as they would: by the form in the browser. The browser of these
// tests writes the address down instead of opening it.

import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Application, type StartOptions } from "./application.ts";

function recordingBrowser(): { readonly program: string; readonly opened: () => Promise<string> } {
  const folder = mkdtempSync(join(tmpdir(), "orvane-browser-"));
  const address = join(folder, "address");
  const program = join(folder, "browser");
  writeFileSync(
    program,
    `#!/bin/sh\nprintf '%s' "$1" > '${address}.part' && mv '${address}.part' '${address}'\n`,
  );
  chmodSync(program, 0o755);
  return {
    program,
    async opened() {
      const end = Date.now() + 10_000;
      while (!existsSync(address)) {
        if (Date.now() > end) throw new Error("No page was opened");
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
      const url = readFileSync(address, "utf8");
      rmSync(folder, { recursive: true });
      return url;
    },
  };
}

export async function startSignedIn(env: StartOptions["env"] = {}): Promise<Application> {
  const browser = recordingBrowser();
  const app = Application.start({ env: { BROWSER: browser.program, ...env } });
  const button =
    "[...document.querySelectorAll('button')].find(({ textContent }) => /sign in/i.test(textContent))";
  await app.until(button);
  await app.evaluate(`${button}.click()`);
  const url = await browser.opened();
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
