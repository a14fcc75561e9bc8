import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { relationships, zipParts } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test, vi } from "vitest";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

const namespaces = Object.entries({
  w: "http://schemas.openxmlformats.org/wordprocessingml/2006/main",
  r: "http://schemas.openxmlformats.org/officeDocument/2006/relationships",
  wp: "http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing",
  a: "http://schemas.openxmlformats.org/drawingml/2006/main",
  pic: "http://schemas.openxmlformats.org/drawingml/2006/picture",
  asvg: "http://schemas.microsoft.com/office/drawing/2016/SVG/main",
})
  .map(([name, address]) => `xmlns:${name}="${address}"`)
  .join(" ");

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
  await once(server.listen(0), "listening");
  const { port } = server.address() as AddressInfo;
  const own = Object.values(networkInterfaces()).flatMap((addresses = []) =>
    addresses.map(({ address, family }) => (family === "IPv6" ? `[${address}]` : address)),
  );
  const names = JSON.stringify(["localhost", ...own]);
  const app = Application.start();
  try {
    await app.until("window.orvane");
    const html = `<body style="margin: 0; background: rgb(0, 128, 0)"><script>
      Promise.all(${names}.map((name) => fetch("https://" + name + ":${port}/", { mode: "no-cors" }).catch(() => 0)))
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
  const app = Application.start();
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

test("a protected document asks for its password until it is right", async () => {
  const app = Application.start();
  const file = new URL(
    "../../../packages/parsers/src/protection/fixtures/newer.docx",
    import.meta.url,
  );
  const shown = (text: string) =>
    app.until(`document.body.innerText.includes(${JSON.stringify(text)})`, "view", 60_000);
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
    await tryPassword("grün 8");
    await shown("Wrong");
    await tryPassword("grün 7");
    await shown("Behind the password");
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
    drag: async (from: Point, to: Point) => {
      const held = { button: "left", buttons: 1, clickCount: 1 };
      await mouse("mousePressed", ...from, held);
      await mouse("mouseMoved", ...to, held);
      await mouse("mouseReleased", ...to, held);
    },
    wheel: (x: number, y: number, deltaY: number) =>
      mouse("mouseWheel", x, y, { deltaX: 0, deltaY }),
    /** Waits until so much of the element has a colour on the screen, views included. */
    async sees(element: string, isColor: IsColor, isEnough: (share: number) => boolean) {
      const look = async () => {
        const { data } = (await app.protocol("Page.captureScreenshot")) as { data: string };
        const points = await app.evaluate<number[][]>(`(async () => {
          const picture = Object.assign(new Image(), { src: "data:image/png;base64,${data}" });
          await picture.decode();
          const { x, y, width, height } = ${element}.getBoundingClientRect();
          const small = new OffscreenCanvas(64, 64).getContext("2d");
          small.drawImage(picture, x, y, width, height, 0, 0, 64, 64);
          const { data } = small.getImageData(0, 0, 64, 64);
          return Array.from({ length: 64 * 64 }, (_, at) => [data[4 * at], data[4 * at + 2]]);
        })()`);
        const share =
          points.filter(([red = 0, blue = 0]) => isColor(red, blue)).length / points.length;
        expect(share).toSatisfy(isEnough);
      };
      await vi.waitFor(look, { timeout: 60_000, interval: 200 });
    },
  };
}

const CTRL = 2;

type Point = readonly [x: number, y: number];
type IsColor = (red: number, blue: number) => boolean;
const isBlue: IsColor = (red, blue) => blue - red > 60;
const isGold: IsColor = (red, blue) => red - blue > 60;
const isWhite: IsColor = (red, blue) => red > 253 && blue > 253;

const named = (text: string) =>
  `[...document.querySelectorAll("*")].findLast(({ textContent }) => textContent === "${text}")`;
const panel = `document.querySelector("[data-artifact-panel]")`;

// Models are drawn without a graphics card here, which takes its time.
test("files open beside their conversation, below the page's menus", {
  timeout: 300_000,
}, async () => {
  const app = await startSignedIn();
  const { press, pressOn, middleOf, sees } = handsOn(app);
  try {
    await pressOn(
      `[...document.querySelectorAll("[data-row-key]")].find((row) => row.innerText.startsWith("Ines"))`,
    );
    await pressOn(named("launch-page.html"));
    // What the shell lays over a page stands beside its body.
    const inView = await middleOf(panel);
    await app.until(`document.elementFromPoint(${inView}).matches("html > div")`);
    // A window that grows by that moves under the wheel.
    expect(await app.evaluate("document.documentElement.scrollHeight - innerHeight")).toBe(0);
    // The panel's edge can be taken on either side of its line.
    const edge = `${panel}.querySelector("[role=separator]")`;
    const [x, y] = await middleOf(edge);
    for (const at of [x - 3, x + 3])
      expect(await app.evaluate(`document.elementFromPoint(${at}, ${y}) === ${edge}`)).toBe(true);
    await pressOn(`document.querySelector("button[aria-label=More]")`);
    await app.until(`document.querySelector("[role=menu]")`);
    // A press in the view is one outside the menu.
    await press(...inView);
    await app.until(`!document.querySelector("[role=menu]")`);

    await pressOn(named("Launch week"));
    const card = `document.querySelector("button[title='Open 3D view']")`;
    await app.until(`${card}.querySelector("img")`, 0, 60_000);
    await pressOn(card);
    await sees(panel, isGold, (share) => share > 0.05);
  } finally {
    await app.discard();
  }
});

test("office documents that a teammate made open, and are scrolled, copied and searched", {
  timeout: 300_000,
}, async () => {
  const app = await startSignedIn();
  const { press, pressOn, middleOf, wheel, drag, sees } = handsOn(app);
  const reads = (text: string) =>
    app.until(`document.body.innerText.includes("${text}")`, "view", 60_000);
  try {
    const ask = async (text: string, name: string) => {
      await pressOn("document.querySelector('textarea[data-composer]')");
      await app.protocol("Input.insertText", { text });
      await pressOn(`document.querySelector("button[aria-label=Send]")`);
      const file = `document.querySelector("[title='${name}']")`;
      // It moves down as the answer ends.
      await app.until(`${file} && !document.querySelector("[aria-label$='is working']")`);
      await pressOn(file);
    };
    await ask("Make slides for Monday's meeting", "monday-meeting.pptx");
    await reads("1 / 4");
    // The first slide alone is blue.
    await sees(panel, isBlue, (share) => share > 0.15);
    const { height } = await app.evaluate<DOMRect>(`${panel}.getBoundingClientRect().toJSON()`);
    await wheel(...(await middleOf(panel)), height);
    await sees(panel, isBlue, (share) => share < 0.02);
    await reads("4 / 4");
    await app.evaluate(`document.querySelector("#previous").click()`, "view");
    await reads("3 / 4");
    await app.evaluate(`document.querySelector("#next").click()`, "view");
    await reads("4 / 4");
    // Keys read on after a press on a button, also on one that has nothing left to do.
    const pressInBar = async (id: string) => {
      const panelEnd = `${panel}.getBoundingClientRect().toJSON()`;
      const { right, bottom } = await app.evaluate<DOMRect>(panelEnd);
      const [x, y] = await app.evaluate<Point>(
        `(({ x, y }) => [x + 9 - innerWidth, y + 9 - innerHeight])(document.querySelector("#${id}").getBoundingClientRect())`,
        "view",
      );
      await press(right + x, bottom + y);
    };
    const hold = (key: string, windowsVirtualKeyCode: number) =>
      app.protocol("Input.dispatchKeyEvent", {
        type: "rawKeyDown",
        key,
        code: key,
        windowsVirtualKeyCode,
        modifiers: CTRL,
      });
    await pressInBar("previous");
    await reads("3 / 4");
    await app.until(`document.activeElement.matches("#host :not(:focus-visible)")`, "view");
    await hold("End", 35);
    await app.until(`document.querySelector("#next").disabled`, "view");
    await pressInBar("next");
    await hold("Home", 36);
    await reads("1 / 4");
    // The second of two quick presses counts too.
    await app.evaluate(`for (const _ of "12") document.querySelector("#next").click()`, "view");
    await reads("3 / 4");

    await ask("Put it on one page for the team", "launch-brief.docx");
    await reads("1 / 1");
    await sees(panel, isWhite, (share) => share > 0.4);

    await app.evaluate(
      `addEventListener("copy", ({ clipboardData }) => { copied = clipboardData.getData("text/plain"); })`,
      "view",
    );
    // The view ends where its panel does.
    const [line] = await app.evaluate<{ text: string; x: number; y: number }[]>(
      `[...document.querySelectorAll("[data-run-index]")].map((run) => {
        const { left, top, height } = run.getBoundingClientRect();
        return { text: run.textContent.trim(), x: left - innerWidth, y: top + height / 2 - innerHeight };
      })`,
      "view",
    );
    const { right, bottom } = await app.evaluate<DOMRect>(
      `${panel}.getBoundingClientRect().toJSON()`,
    );
    const [x, y] = [right + line!.x, bottom + line!.y];
    await drag([x - 10, y], [right - 20, y]);
    // The browser may say that it has pressed before it has.
    await app.until("document.hasFocus()", "view");
    const copy = { key: "c", code: "KeyC", windowsVirtualKeyCode: 67, modifiers: CTRL };
    await app.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...copy });
    await app.until(`copied === ${JSON.stringify(line!.text)}`, "view");
    await app.press("f", CTRL);
    await app.until(`document.activeElement.id === "find-words"`, "view");
    await app.protocol("Input.insertText", { text: line!.text });
    await reads("1 / 1");
    await app.until(`document.querySelector("#find-count").textContent === "1 / 1"`, "view");
    await app.press("Escape");
    await app.until(`document.querySelector("#find").hidden`, "view");
    // What the view has no use for is the owner's.
    await app.press("Escape");
    await app.until(`!${panel}`);

    await pressOn(
      `[...document.querySelectorAll("button")].find(({ textContent }) => textContent.includes("Here you are"))`,
    );
    await pressOn(`document.querySelector("[title='launch-week.xlsx']")`);
    await reads("Launch week");
    // The table's heading, and the columns of its chart.
    await sees(panel, isBlue, (share) => share > 0.01);

    // Another theme or language keeps the document open, with the reader's place.
    await app.evaluate("isSamePage = true", "view");
    await app.evaluate(`orvane.command("settings.setAppearance", { theme: "dark" })`);
    await app.until("document.documentElement.matches('.dark') && isSamePage", "view");
    await app.evaluate(`orvane.command("settings.setAppearance", { locale: "es" })`);
    await app.until(
      "document.documentElement.matches('.dark:lang(es)') && isSamePage && document.querySelector('#find-open').title.startsWith('Buscar')",
      "view",
    );
  } finally {
    await app.discard();
  }
});

/** The markup of a drawing. */
const drawing = (inner: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20">${inner}</svg>`;
const copies = Array.from(
  { length: 16 },
  (_, at) => `<g id="g${at + 1}"><use href="#g${at}"/><use href="#g${at}" x="3"/></g>`,
).join("");
/** No browser comes to its end. */
const endless = drawing(
  `<defs><g id="g0"><text opacity=".5">word</text></g>${copies}</defs><use href="#g16"/>`,
);

test("a stranger's drawing that never ends is given up, and others don't wait for it", async () => {
  const red = drawing('<path fill="#f00" d="M0 0h40v20H0z"/>');
  const app = await startSignedIn();
  try {
    await app.evaluate(`(async () => {
      const show = async (data) => {
        const file = { name: "a.svg", mimeType: "image/svg+xml", data };
        const { data: stored } = await orvane.command("transfer.upload", file);
        const src = "/_media/files/" + stored.file_url.split("/").at(-1);
        return new Promise((onload, onerror) => Object.assign(new Image(), { src, onload, onerror }))
          .then(() => src);
      };
      window.ended = [];
      show("${btoa(endless)}").catch(() => ended.push("endless"));
      window.red = await show("${btoa(red)}");
      ended.push("red");
    })()`);
    await app.until("ended.length === 2");
    expect(await app.evaluate("ended")).toEqual(["red", "endless"]);
    const [r = 0, g, b] = await app.evaluate<number[]>(colorIn("red", 20, 10));
    expect([r > 250, g, b]).toEqual([true, 0, 0]);
  } finally {
    await app.discard();
  }
});

test("a document with a drawing that never ends shows the picture beside it", async () => {
  const blue = Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR42mNgYPgPAAEDAQA2dBFAAAAAAElFTkSuQmCC",
    "base64",
  );
  const side = 'cx="2540000" cy="2540000"';
  const picture = `<wp:inline><wp:extent ${side}/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="dots"><a:extLst><a:ext><asvg:svgBlip r:embed="drawing"/></a:ext></a:extLst></a:blip></pic:blipFill><pic:spPr><a:xfrm><a:ext ${side}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline>`;
  const file = zipParts({
    "_rels/.rels": relationships("r1 officeDocument word/document.xml"),
    "word/_rels/document.xml.rels": relationships("dots image a.png", "drawing image a.svg"),
    "word/document.xml": `<w:document ${namespaces}><w:body><w:p><w:r><w:drawing>${picture}</w:drawing></w:r></w:p><w:sectPr><w:pgSz w:w="4000" w:h="5000"/><w:pgMar w:left="0" w:right="0" w:top="0" w:bottom="0"/></w:sectPr></w:body></w:document>`,
    "word/a.png": blue,
    "word/a.svg": endless,
  });
  const app = Application.start();
  try {
    await app.until("window.orvane");
    await app.evaluate(`
      stopped = []; orvane.artifactView.onStopped((slot) => stopped.push(slot));
      orvane.artifactView.open("slot", {
        kind: "office", format: "docx", dark: false, labels: {},
        bytes: Uint8Array.fromBase64("${Buffer.from(file).toString("base64")}").buffer,
      })`);
    await app.evaluate(
      `orvane.artifactView.place("slot", { x: 0, y: 60, width: 600, height: 400 })`,
    );
    const color = colorIn(`await orvane.artifactView.snapshot("slot")`, 300, 200);
    await app.until(
      `stopped.length > 0 || ${color}.then(([red, , blue]) => red < 10 && blue > 240)`,
      0,
      60_000,
    );
    expect(await app.evaluate("stopped")).toEqual([]);
  } finally {
    await app.discard();
  }
});
