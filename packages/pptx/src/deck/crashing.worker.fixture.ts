// Serves three slides, of which the second one brings it down, as does one of the pictures.

import { servePresentation } from "./serve-presentation.ts";

const encode = (record: unknown) => new TextEncoder().encode(JSON.stringify(record));
const usage = {
  archiveEntryCount: 0,
  declaredInflatedBytes: 0,
  distinctInflatedBytes: 0,
  operationInflatedBytes: 0,
};

function crash(): never {
  reportError(new Error("out of memory"));
  for (;;);
}

servePresentation(() => ({
  presentation_bootstrap: () =>
    encode({ slideCount: 3, slideWidth: 100, slideHeight: 100, slides: [{}, {}, {}] }),
  pull_slide(index) {
    if (index === 1) crash();
    return encode({ index, slideNumber: index + 1, elements: [], elementSources: [] });
  },
  acknowledge_slide() {},
  cancel_slide() {},
  close_presentation_session() {},
  slide_cursor_resource_usage: () => encode(usage),
  extract_image: (path) => (path === "huge.png" ? crash() : new Uint8Array([1])),
}));
