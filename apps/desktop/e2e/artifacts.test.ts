import { once } from "node:events";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

/** An expression for the colour of a picture at a point, as red, green and blue. */
const colorIn = (picture: string, x: number, y: number) => `(async () => {
  const picture = Object.assign(new Image(), { src: ${picture} });
  await picture.decode();
  const canvas = new OffscreenCanvas(1, 1).getContext("2d");
  canvas.drawImage(picture, ${-x}, ${-y});
  return [...canvas.getImageData(0, 0, 1, 1).data];
})()`;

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
    const color = colorIn(`await orvane.artifactView.snapshot("slot")`, 100, 50);
    await app.until(`${color}.then(([red, green, blue]) => red < 10 && green < 10 && blue > 240)`);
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

/** The hands of the person who sits before the application. */
function handsOn(app: Application) {
  const mouse = (type: string, x: number, y: number, more: object) =>
    app.protocol("Input.dispatchMouseEvent", { type, x, y, ...more });
  const press = async (x: number, y: number) => {
    for (const type of ["mousePressed", "mouseReleased"])
      await mouse(type, x, y, { button: "left", clickCount: 1 });
  };
  const middleOf = async (element: string) => {
    await app.until(element);
    const place = `${element}.getBoundingClientRect().toJSON()`;
    const { x, y, width, height } = await app.evaluate<DOMRect>(place);
    return [x + width / 2, y + height / 2] as const;
  };
  return {
    press,
    middleOf,
    pressOn: async (element: string) => press(...(await middleOf(element))),
    wheel: (x: number, y: number, deltaY: number) =>
      mouse("mouseWheel", x, y, { deltaX: 0, deltaY }),
    /** Waits for a colour on the screen, views included. */
    async sees(x: number, y: number, isExpected: (red: number, blue: number) => boolean) {
      const look = async () => {
        const { data } = (await app.protocol("Page.captureScreenshot")) as { data: string };
        const color = colorIn(`"data:image/png;base64,${data}"`, x, y);
        const [red = 0, , blue = 0] = await app.evaluate<number[]>(color);
        expect([red, blue]).toSatisfy(() => isExpected(red, blue));
      };
      await vi.waitFor(look, { timeout: 60_000, interval: 200 });
    },
  };
}

const named = (text: string) =>
  `[...document.querySelectorAll("*")].findLast(({ textContent }) => textContent === "${text}")`;
const panel = `document.querySelector("[data-artifact-panel]")`;

// Models are drawn without a graphics card here, which takes its time.
test("files open beside their conversation, below the page's menus", {
  timeout: 150_000,
}, async () => {
  const app = await startSignedIn();
  const { press, pressOn, middleOf, sees } = handsOn(app);
  try {
    await pressOn(named("Ines"));
    await pressOn(named("launch-page.html"));
    // What the shell lays over a page stands beside its body.
    await app.until(`document.elementFromPoint(1000, 400).matches("html > div")`);
    await pressOn(`document.querySelector("button[aria-label=More]")`);
    await app.until(`document.querySelector("[role=menu]")`);
    // A press in the view is one outside the menu.
    await press(1000, 400);
    await app.until(`!document.querySelector("[role=menu]")`);

    await pressOn(named("Launch week"));
    const card = `document.querySelector("button[title='Open 3D view']")`;
    await app.until(`${card}.querySelector("img")`, 0, 60_000);
    await pressOn(card);
    const isGold = (red: number, blue: number) => red - blue > 60;
    await sees(...(await middleOf(panel)), isGold);
  } finally {
    await app.discard();
  }
});

test("office documents that a teammate made open, and scroll", {
  timeout: 150_000,
}, async () => {
  const app = await startSignedIn();
  const { pressOn, middleOf, wheel, sees } = handsOn(app);
  try {
    const ask = async (text: string) => {
      await pressOn("document.querySelector('textarea[data-composer]')");
      await app.protocol("Input.insertText", { text });
      await pressOn(`document.querySelector("button[aria-label=Send]")`);
    };
    await ask("I need slides");
    await pressOn(`document.querySelector("[title='monday-meeting.pptx']")`);
    const [x] = await middleOf(panel);
    // The first slide is blue, and the lower half of the second one empty.
    await sees(x, 200, (red, blue) => blue - red > 60);
    await wheel(x, 200, 330);
    await sees(x, 200, (red, blue) => red > 240 && blue > 240);

    await ask("I need a one-page brief");
    await pressOn(`document.querySelector("[title='launch-brief.docx']")`);
    // One white page, where slides went on further down.
    await sees(x, 740, (red, blue) => red > 240 && red - blue > 2);
    await sees(x, 500, (red, blue) => red > 253 && blue > 253);

    await pressOn(
      `[...document.querySelectorAll("button")].find(({ textContent }) => textContent.includes("Here you are"))`,
    );
    await pressOn(`document.querySelector("[title='launch-week.xlsx']")`);
    // The first row is the table's heading.
    await sees(x - 100, 110, (red, blue) => blue - red > 100);
  } finally {
    await app.discard();
  }
});
