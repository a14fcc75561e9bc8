// A canvas for tests of layout: every character is half as wide as its font is high, and
// what is drawn is written down.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { SlideParagraph, SlideTextRun, TextBody } from "@orvane/core/models/slide";

interface DrawnText {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly font: string;
  readonly letterSpacing: string;
  readonly wordSpacing: string;
}

export function textCanvas() {
  const drawn: DrawnText[] = [];
  const measured: string[] = [];
  const sizeOf = (font: string) => Number(/([\d.]+)px/.exec(font)?.[1]);
  const context = {
    font: "10px sans-serif",
    letterSpacing: "0px",
    wordSpacing: "0px",
    measureText(text: string) {
      measured.push(text);
      const size = sizeOf(this.font);
      return {
        width: text.length * (size / 2 + Number.parseFloat(this.letterSpacing)),
        actualBoundingBoxAscent: size * 0.7,
        actualBoundingBoxDescent: 0,
        fontBoundingBoxAscent: size,
        fontBoundingBoxDescent: size / 4,
      };
    },
    fillText(text: string, x: number, y: number) {
      const { font, letterSpacing, wordSpacing } = this;
      drawn.push({ text, x, y, font, letterSpacing, wordSpacing });
    },
    save() {},
    restore() {},
    translate() {},
    rotate() {},
    transform() {},
  };
  return { context: context as unknown as Context2d, drawn, measured };
}

/** One pixel to a point, no insets, and text of 10 points that no face gives metrics to. */
export const pointScale = { scale: 1 / 12_700, paint: { dpr: 1 } };

export function textRun(text: string, look: Partial<SlideTextRun> = {}): SlideTextRun {
  return { type: "text", text, fontSize: 10, ...look };
}

export function paragraph(text: string, look: Partial<SlideParagraph> = {}): SlideParagraph {
  return {
    runs: text === "" ? [] : [textRun(text)],
    bullet: { type: "none" },
    defFontSize: 10,
    ...look,
  };
}

export function textBody(
  paragraphs: readonly SlideParagraph[],
  look: Partial<TextBody> = {},
): TextBody {
  return { paragraphs, lIns: 0, rIns: 0, tIns: 0, bIns: 0, ...look };
}
