/*
 * Drives the signed-in desktop application with raw input events and checks how files open in a
 * panel beside their conversation. handsOn turns protocol calls into presses, drags and wheel
 * turns, and judges what is drawn by the colours of a screenshot. The opened document lives in a
 * view with a DOM of its own, asked by the "view" argument, while mouse events take the main
 * page's coordinates, so places in the view are converted first. Each test starts its own
 * application, and its steps build on each other: the slide, focus or menu that one leaves is
 * where the next begins.
 */
import { expect, test, vi } from "vitest";
import type { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

/** The hands of the person who sits before the application. */
function handsOn(app: Application) {
  const mouse = (type: string, x: number, y: number, more: object) =>
    app.protocol("Input.dispatchMouseEvent", { type, x, y, ...more });
  // A click comes about only from a press and a release at the same place, so the two are sent in
  // this order, each awaited.
  const press = async (x: number, y: number) => {
    for (const type of ["mousePressed", "mouseReleased"])
      await mouse(type, x, y, { button: "left", clickCount: 1 });
  };
  // Waiting comes first, as measuring an element that isn't there would throw. A DOMRect keeps its
  // numbers in getters, so toJSON makes a plain object that can leave the page. A box at x 100
  // with a width of 40 gives 120.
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
      // "buttons: 1" says that the left button stays down during the move. Without it the move
      // would be mere hovering and would select nothing.
      const held = { button: "left", buttons: 1, clickCount: 1 };
      await mouse("mousePressed", ...from, held);
      await mouse("mouseMoved", ...to, held);
      await mouse("mouseReleased", ...to, held);
    },
    wheel: (x: number, y: number, deltaY: number) =>
      mouse("mouseWheel", x, y, { deltaX: 0, deltaY }),
    /** Waits until so much of the element has a colour on the screen, views included. */
    async sees(element: string, isColor: IsColor, isEnough: (share: number) => boolean) {
      // One look takes one screenshot and throws while the share isn't enough, which is what makes
      // waitFor look again, every 200 ms for up to a minute.
      const look = async () => {
        const { data } = (await app.protocol("Page.captureScreenshot")) as { data: string };
        // The element's box is cut out of the picture and shrunk to 64 by 64, so each of the 4096
        // points stands for an equal part of it. The page's measures serve as the picture's, which
        // holds while one page pixel is one picture pixel. Only red and blue are handed back.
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

/**
 * The protocol's modifiers are bits that can be added up, and this one is Ctrl.
 */
const CTRL = 2;

type Point = readonly [x: number, y: number];
type IsColor = (red: number, blue: number) => boolean;
/**
 * The distance between the two channels counts, not their level, so white, grey and black are
 * neither blue nor gold: 200 and 200 give 0, while red 40 and blue 120 give 80.
 */
const isBlue: IsColor = (red, blue) => blue - red > 60;
const isGold: IsColor = (red, blue) => red - blue > 60;
const isWhite: IsColor = (red, blue) => red > 253 && blue > 253;

/**
 * An element's ancestors can have the same text and come before it in the document, so the last
 * match is the innermost. The text is put between quotes as it is and must hold no double quote or
 * backslash.
 */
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
    // An array in a template is joined by a comma, so [900, 400] becomes the two arguments of
    // elementFromPoint.
    await app.until(`document.elementFromPoint(${inView}).matches("html > div")`);
    // Before it has come, nobody hears a press in it.
    await app.until("document.readyState === 'complete'", "view");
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
    // The card's own picture has to be there before the press, and gets more time than other
    // waits.
    await app.until(`${card}.querySelector("img")`, 0, 60_000);
    await pressOn(card);
    // More than 0.05 of 4096 points means at least 205 gold ones.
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
    // Sends a request as a person would, waits until the file is there and nobody is at work any
    // more, and opens it. The name stands in single quotes within a selector, so it must hold
    // none.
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
    // One turn of the wheel by the panel's whole height has to take the first slide out of sight
    // and the counter to the last.
    await wheel(...(await middleOf(panel)), height);
    await sees(panel, isBlue, (share) => share < 0.02);
    await reads("4 / 4");
    // A click from a script moves no focus, unlike the real presses of pressInBar further down.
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
    // The focus must be back in the document, without a ring that shows it.
    await app.until(`document.activeElement.matches("#host :not(:focus-visible)")`, "view");
    await hold("End", 35);
    await app.until(`document.querySelector("#next").disabled`, "view");
    // The last slide is reached, so this button is disabled. That Home still leads to the first
    // slide shows that the press didn't take the keys away.
    await pressInBar("next");
    await hold("Home", 36);
    await reads("1 / 4");
    // The second of two quick presses counts too.
    await app.evaluate(`for (const _ of "12") document.querySelector("#next").click()`, "view");
    // The string has two characters, so two clicks follow each other in one script: 1 becomes 3,
    // and would be 2 if one got lost.
    await reads("3 / 4");

    await ask("Put it on one page for the team", "launch-brief.docx");
    await reads("1 / 1");
    await sees(panel, isWhite, (share) => share > 0.4);

    // On the window, this listener runs after those on the elements within. During a copy, getData
    // gives only what such a listener has set, so the text seen here is what the view itself puts
    // on the clipboard.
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
    // The offsets are negative, counted from the view's right and lower edges, so adding them to
    // the panel's gives a place on the main page.
    const [x, y] = [right + line!.x, bottom + line!.y];
    // Starting left of the text and ending near the panel's edge takes in the whole line, however
    // long it is.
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
    // The page counter reads "1 / 1" as well, so the number of matches is asked of its own
    // element.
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
    // A reload would lose the global set above, so isSamePage holds only while the same page lives
    // on.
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
