import { once } from "node:events";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { Application } from "./application.ts";

test("an agent's page shows at its place, and reaches nothing on this machine", async () => {
  let reached = 0;
  const server = createServer().on("connection", () => {
    reached += 1;
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const app = Application.start({ env: { ORVANE_DEVELOPMENT_CORE: "1" } });
  try {
    await app.until("window.orvane");
    const html = `<body style="margin: 0; background: rgb(0, 128, 0)"><script>
      const names = ["127.0.0.1", "localhost", "[::1]"];
      Promise.all(names.map((name) => fetch("https://" + name + ":${port}/", { mode: "no-cors" }).catch(() => 0)))
        .then(() => { document.body.style.background = "rgb(0, 0, 255)"; });
    </script>`;
    await app.evaluate(
      `orvane.artifactView.open("slot", ${JSON.stringify({ kind: "html", html })})`,
    );
    await app.evaluate(
      `orvane.artifactView.place("slot", { x: 20, y: 60, width: 200, height: 100 })`,
    );
    await app.until(`(async () => {
      const src = await orvane.artifactView.snapshot("slot");
      const picture = Object.assign(new Image(), { src });
      await picture.decode();
      const canvas = new OffscreenCanvas(200, 100).getContext("2d");
      canvas.drawImage(picture, 0, 0);
      const [red, green, blue] = canvas.getImageData(100, 50, 1, 1).data;
      return red < 10 && green < 10 && blue > 240;
    })()`);
    expect(reached).toBe(0);
  } finally {
    await app.discard();
    server.close();
  }
});

test("a page that never rests is stopped, and the workbench goes on", async () => {
  const app = Application.start({ env: { ORVANE_DEVELOPMENT_CORE: "1" } });
  try {
    await app.until("window.orvane");
    const content = JSON.stringify({
      kind: "html",
      html: "<script>onload = () => setTimeout(() => { for (;;); }, 50)</script>",
    });
    await app.evaluate(`
      stopped = []; orvane.artifactView.onStopped((slot) => stopped.push(slot));
      orvane.artifactView.open("slot", ${content})`);
    expect(await app.evaluate("1 + 1")).toBe(2);
    await app.until("stopped.length > 0");
    expect(await app.evaluate("stopped")).toEqual(["slot"]);
  } finally {
    await app.discard();
  }
});
