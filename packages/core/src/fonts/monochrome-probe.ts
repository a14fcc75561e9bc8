// Tells letters from colour pictures: a text that takes on red when filled with red,
// and blue when filled with blue, is drawn in the text's colour.

import type { Context2d } from "../canvas/context-2d.ts";
import { type CanvasFactory, createProbeContext } from "./probe-context.ts";

const SIZE = 48;
const INKED_ALPHA = 64;
const OWN_CHANNEL_AT_LEAST = 200;
const OTHER_CHANNELS_AT_MOST = 48;
const ANSWERS_KEPT = 1024;

/** True, false, or nothing when the text leaves no ink or cannot be tried. */
export type MonochromeProbe = (text: string, font?: string) => boolean | undefined;

export function createMonochromeProbe(
  owner: { readonly canvas?: unknown },
  defaultFont = "32px sans-serif",
  createCanvas?: CanvasFactory,
): MonochromeProbe {
  /** Null once the platform has refused it. */
  let context: Context2d | null | undefined;
  const answers = new Map<string, boolean | undefined>();
  return (text, font = defaultFont) => {
    if (context === undefined) context = createProbeContext(owner, createCanvas, SIZE) ?? null;
    if (!context) return undefined;
    const key = `${font}\0${text}`;
    if (answers.has(key)) return answers.get(key);
    const answer = isMonochrome(context, text, font);
    if (answers.size >= ANSWERS_KEPT) answers.clear();
    answers.set(key, answer);
    return answer;
  };
}

function isMonochrome(context: Context2d, text: string, font: string): boolean | undefined {
  try {
    const red = takesColour(context, text, font, "#f00", 0);
    return red ? takesColour(context, text, font, "#00f", 2) : red;
  } catch {
    return undefined;
  }
}

function takesColour(
  context: Context2d,
  text: string,
  font: string,
  colour: string,
  channel: 0 | 2,
): boolean | undefined {
  context.clearRect(0, 0, SIZE, SIZE);
  if (readPixels(context).some((byte) => byte !== 0)) return undefined;
  context.globalAlpha = 1;
  context.globalCompositeOperation = "source-over";
  context.fillStyle = colour;
  context.textBaseline = "middle";
  context.font = font;
  context.fillText(text, 4, 24);

  const pixels = readPixels(context);
  let hasInk = false;
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < INKED_ALPHA) continue;
    hasInk = true;
    const own = pixels[at + channel]!;
    const others = pixels[at]! + pixels[at + 1]! + pixels[at + 2]! - own;
    if (own < OWN_CHANNEL_AT_LEAST || others > OTHER_CHANNELS_AT_MOST) return false;
  }
  return hasInk || undefined;
}

function readPixels(context: Context2d): Uint8ClampedArray {
  return context.getImageData(0, 0, SIZE, SIZE).data;
}
