// Serves a deck whose file is the list of its slides, as JSON. Where there is none, it
// fails. The medium `sound.wav` is a short silence; others hold nothing of use.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import { serveSource } from "@orvane/parsers/source/serve-source";

/** Two seconds of 8,000 samples, each a byte. */
function silence(): Uint8Array<ArrayBuffer> {
  const length = 16_000;
  const wave = new Uint8Array(44 + length).fill(128, 44);
  const view = new DataView(wave.buffer);
  wave.set(new TextEncoder().encode("RIFF    WAVEfmt "));
  view.setUint32(4, 36 + length, true);
  for (const [at, value] of [
    [16, 16],
    [24, 8000],
    [28, 8000],
  ] as const) {
    view.setUint32(at, value, true);
  }
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const) {
    view.setUint16(at, value, true);
  }
  wave.set(new TextEncoder().encode("data"), 36);
  view.setUint32(40, length, true);
  return wave;
}

function readMedium(path: string): Uint8Array<ArrayBuffer> {
  return path === "sound.wav" ? silence() : new Uint8Array(9);
}

serveSource("pptx", (bytes) => {
  const slides: (Slide | null)[] = JSON.parse(new TextDecoder().decode(bytes));
  return {
    file: { usage: noResourceUsage, beginOperation() {}, read: readMedium },
    readFrame: (): DeckBootstrap => ({
      slideCount: slides.length,
      slideWidth: 9_144_000,
      slideHeight: 5_143_500,
      slides: slides.map((_slide, index) => ({ partPath: `slide${index}.xml` })),
    }),
    *readPieces(first: number): Generator<Slide> {
      for (const slide of slides.slice(first)) {
        if (!slide) throw new Error("out of reach");
        yield slide;
      }
    },
  };
});
