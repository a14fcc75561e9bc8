// The page's side of paint-deck.mjs, which calls what is global here.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { renderSlide } from "@orvane/drawing/paint/render-slide";
import { legacyPpt } from "../src/deck/legacy-ppt.ts";
import { PptxPresentation } from "../src/deck/pptx-presentation.ts";

/**
 * Stays unset until openDeck has finished, so paint may only be called after that.
 */
let deck: PptxPresentation;

async function openDeck(): Promise<number> {
  const file = await fetch("/deck.pptx");
  const options = { math: mathRenderer, legacyPpt };
  deck = await PptxPresentation.load(await file.arrayBuffer(), options);
  return deck.slideCount;
}

/**
 * The index counts from 0: for slide 3 the script passes 2, and an error names slide 3 again.
 */
async function paint(index: number, width: number) {
  const slide = deck.slideAt(index);
  if (!slide) throw new Error(`There is no slide ${index + 1}`);
  const canvas = document.body.appendChild(document.createElement("canvas"));
  const options = { ...deck.paintOptions, width, dpr: 1, onPictureFailure: console.warn };
  // Runs twice on the same canvas, one run after the other, so that the two times can be compared.
  const measure = async () => {
    const start = performance.now();
    await renderSlide(canvas, slide, deck.slideWidth, deck.slideHeight, options);
    // Reading a pixel back waits until everything is drawn.
    canvas.getContext("2d")?.getImageData(0, 0, 1, 1);
    return performance.now() - start;
  };
  const first = await measure();
  const again = await measure();
  // A data URL has its base64 behind the comma, and the script decodes just that part.
  const png = canvas.toDataURL().split(",")[1];
  canvas.remove();
  return { png, first, again };
}

// Functions of a module are not global by themselves, and page.evaluate calls these by name.
Object.assign(globalThis, { openDeck, paint });
