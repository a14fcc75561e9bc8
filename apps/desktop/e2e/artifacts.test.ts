/*
 * Opens content in the artifact view of the built application and checks what shows there and what
 * stays out of reach. Each test has an application of its own and waits for window.orvane before
 * its first call. After that, open gives a slot its content and place gives it a rectangle;
 * snapshots, or expressions run in the "view" window, tell what can be seen. The finally blocks
 * end the application and remove its folder even when an expectation fails.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { expect, test } from "vitest";
import { Application } from "./application.ts";
import { colorIn } from "./color-in.ts";

test("an agent's page shows at its place, and reaches nothing on this machine", async () => {
  let reached = 0;
  // The connection event comes with the bare TCP connection, before any TLS handshake. So an
  // attempt counts even though this server has no certificate and no request could succeed.
  const server = createServer().on("connection", () => {
    reached += 1;
  });
  await once(server.listen(0), "listening");
  const { port } = server.address() as AddressInfo;
  const own = Object.values(networkInterfaces()).flatMap((addresses = []) =>
    addresses.map(({ address, family }) => (family === "IPv6" ? `[${address}]` : address)),
  );
  const names = JSON.stringify(["localhost", ...own]);
  const app = Application.start();
  try {
    await app.until("window.orvane");
    // The page starts green and turns blue once each request has settled; the catch turns a
    // failure into 0, so that Promise.all doesn't reject. Blue therefore means that the script ran
    // and its attempts are over. Without that signal, a count of zero could just mean that nothing
    // was tried yet.
    const html = `<body style="margin: 0; background: rgb(0, 128, 0)"><script>
      Promise.all(${names}.map((name) => fetch("https://" + name + ":${port}/", { mode: "no-cors" }).catch(() => 0)))
        .then(() => { document.body.style.background = "rgb(0, 0, 255)"; });
    </script>`;
    await app.evaluate(
      `orvane.artifactView.open("slot", ${JSON.stringify({ kind: "html", html, loadsOutside: true })})`,
    );
    await app.evaluate(
      `orvane.artifactView.place("slot", { x: 20, y: 60, width: 200, height: 100 })`,
    );
    // The point is the middle of the 200 by 100 rectangle. The bounds leave the picture's colours
    // a little room around 0, 0, 255.
    const color = colorIn(`await orvane.artifactView.snapshot("slot")`, 100, 50);
    await app.until(`${color}.then(([red, green, blue]) => red < 10 && green < 10 && blue > 240)`);
    expect(reached).toBe(0);
  } finally {
    await app.discard();
    server.close();
  }
});

test("a page that never rests is stopped, and the workbench goes on", async () => {
  const app = Application.start();
  try {
    await app.until("window.orvane");
    const content = JSON.stringify({
      kind: "html",
      html: "<script>onload = () => setTimeout(() => { for (;;); }, 50)</script>",
    });
    // The listener is there before the page opens, so that no stop is missed. The undeclared name
    // stopped becomes a global of the workbench page, where the later expressions read it.
    await app.evaluate(`
      stopped = []; orvane.artifactView.onStopped((slot) => stopped.push(slot));
      orvane.artifactView.open("slot", ${content})`);
    // Runs in the workbench's own page, which must still answer while the other one loops.
    expect(await app.evaluate("1 + 1")).toBe(2);
    await app.until("stopped.length > 0");
    expect(await app.evaluate("stopped")).toEqual(["slot"]);
  } finally {
    await app.discard();
  }
});

test("a protected document asks for its password until it is right", async () => {
  const app = Application.start();
  const file = new URL(
    "../../../packages/parsers/src/protection/fixtures/newer.docx",
    import.meta.url,
  );
  const shown = (text: string) =>
    app.until(`document.body.innerText.includes(${JSON.stringify(text)})`, "view", 60_000);
  // Sets the field and clicks in one expression, so nothing can come between the two.
  const tryPassword = (password: string) =>
    app.evaluate(
      `document.querySelector("#password").value = ${JSON.stringify(password)};
       document.querySelector("#unlock").click()`,
      "view",
    );
  try {
    await app.until("window.orvane");
    // The button to sign in takes the focus, and whoever presses it means no file.
    await app.until("document.activeElement.matches('button')");
    await app.evaluate("document.activeElement.blur()");
    const labels = JSON.stringify({ locked: "Locked", wrongPassword: "Wrong", loading: "Loading" });
    await app.evaluate(`orvane.artifactView.open("slot", {
      kind: "office", format: "docx", dark: false, labels: ${labels},
      bytes: Uint8Array.fromBase64("${readFileSync(file, "base64")}").buffer,
    })`);
    await app.evaluate(
      `orvane.artifactView.place("slot", { x: 0, y: 60, width: 600, height: 400 })`,
    );
    await shown("Locked");
    // Nobody has clicked into the view.
    await app.until(`document.hasFocus() && document.activeElement.id === "password"`, "view");
    // The wrong password comes first, so the second try also shows that the form can still be used
    // after a refusal. The ü takes the password beyond ASCII.
    await tryPassword("grün 8");
    await shown("Wrong");
    await tryPassword("grün 7");
    await shown("Behind the password");
    // The body's tabIndex is -1, so 0 means that the focus didn't fall back to the page itself
    // when the text came to show.
    await app.until("document.activeElement.tabIndex === 0", "view");
  } finally {
    await app.discard();
  }
});

test.each([
  ["docx", "doc/fixtures/plan.doc", "Quarterly plan"],
  ["pptx", "ppt/fixtures/plans.ppt", "1 / 2"],
  ["xlsx", "xls/fixtures/sales.xls", "Zweites Blatt"],
  // Named wrongly.
  ["docx", "xls/fixtures/sales.xls", "Zweites Blatt"],
  ["xlsx", "doc/fixtures/plan.doc", "Quarterly plan"],
])("an older file opens in place of a .%s", async (format, name, text) => {
  const app = Application.start();
  const file = new URL(`../../../packages/parsers/src/${name}`, import.meta.url);
  try {
    await app.until("window.orvane");
    // The bytes travel as base64 inside the expression, since evaluate takes nothing but text, and
    // become an ArrayBuffer in the page.
    await app.evaluate(`orvane.artifactView.open("slot", {
      kind: "office", format: "${format}", dark: false, labels: { loading: "Loading" },
      bytes: Uint8Array.fromBase64("${readFileSync(file, "base64")}").buffer,
    })`);
    await app.evaluate(
      `orvane.artifactView.place("slot", { x: 0, y: 60, width: 600, height: 400 })`,
    );
    await app.until(`document.body.innerText.includes("${text}")`, "view", 60_000);
  } finally {
    await app.discard();
  }
});
