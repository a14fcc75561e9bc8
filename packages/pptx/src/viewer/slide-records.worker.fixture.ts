// Serves a deck whose file is the list of its slides, as JSON. Where there is none, it
// fails. Every medium is a short silence.

import type { Slide } from "@orvane/core/models/slide";
import { servePresentation } from "../deck/serve-presentation.ts";

const encode = (record: unknown) => new TextEncoder().encode(JSON.stringify(record));
const usage = {
  archiveEntryCount: 0,
  declaredInflatedBytes: 0,
  distinctInflatedBytes: 0,
  operationInflatedBytes: 0,
};

/** Two seconds of 8,000 samples, each a byte. */
function silence(): Uint8Array {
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

servePresentation((bytes) => {
  const slides: (Slide | null)[] = JSON.parse(new TextDecoder().decode(bytes));
  return {
    presentation_bootstrap: () =>
      encode({
        slideCount: slides.length,
        slideWidth: 9_144_000,
        slideHeight: 5_143_500,
        slides: slides.map((_slide, index) => ({ partPath: `slide${index}.xml` })),
      }),
    pull_slide(index) {
      if (!slides[index]) throw new Error("out of reach");
      return encode(slides[index]);
    },
    acknowledge_slide() {},
    cancel_slide() {},
    close_presentation_session() {},
    slide_cursor_resource_usage: () => encode(usage),
    extract_image: () => new Uint8Array(),
    extract_media: silence,
  };
});
