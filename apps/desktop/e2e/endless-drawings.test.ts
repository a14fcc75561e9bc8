/*
 * Shows that an SVG which takes practically forever to draw costs neither its neighbours nor the
 * document around it. The first test uploads such a drawing and a plain red one as images, and
 * looks at which settles first and how. The second builds a Word file whose picture has the same
 * drawing as its vector form and a PNG beside it, then reads the colour that shows in the artifact
 * view.
 */
import { relationships, zipParts } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { Application } from "./application.ts";
import { colorIn } from "./color-in.ts";
import { startSignedIn } from "./sign-in.ts";

/**
 * Becomes the xmlns attributes of the document element, one for each prefix that the markup below
 * uses.
 */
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

/** The markup of a drawing. */
const drawing = (inner: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20">${inner}</svg>`;
/**
 * Each group draws the one before it twice: g1 holds g0 two times, g2 four times, and g16 comes to
 * 65,536. The file stays small while the work doubles with each step.
 */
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
    // The image's load and error events settle the promise directly, as its resolve and reject.
    // The endless drawing is started first and not awaited, so its failure is noted whenever it
    // comes, while the red one is awaited. An upload is loaded by the last part of its address:
    // one that ends in /abc is asked for at /_media/files/abc.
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
    // The order is the point: red was asked for second and still came first, and the endless one
    // ended with an error instead of hanging.
    expect(await app.evaluate("ended")).toEqual(["red", "endless"]);
    // Here "red" is the page's global with the image's address, not a colour. The point is the
    // middle of the 40 by 20 drawing.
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
  // In EMU, 12,700 to a point: 200 points each way. The page below is 4000 twips wide, also 200
  // points, and has no margins, so the picture fills its width.
  const side = 'cx="2540000" cy="2540000"';
  // One picture in two forms: the blip names the PNG through the relationship "dots", and its
  // extension names the SVG through "drawing". A reader that gives up the SVG still has the PNG to
  // show.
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
    // Also ends when the view was stopped, so that the next line fails at once and not after a
    // minute of waiting for a colour that can't come. The point is the middle of the 600 by 400
    // rectangle.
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
