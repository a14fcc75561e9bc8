// The text of a PDF, page by page.

import { addedPieces } from "./pdf-additions.ts";
import { pageText } from "./pdf-lines.ts";

/** Somebody who could only see it in a picture is told so. */
const nothingWritten = "(This page has no text: it may be a picture.)";

export async function* pdfWords(bytes: Uint8Array): AsyncGenerator<string> {
  const { getDocument } = await openReader();
  const task = getDocument({
    data: new Uint8Array(bytes),
    isEvalSupported: false,
    useSystemFonts: false,
    disableFontFace: true,
    stopAtErrors: false,
    verbosity: 0,
  });
  const document = await task.promise;
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    const { items } = await page.getTextContent();
    const added = addedPieces(await page.getAnnotations());
    const text = pageText(
      items.filter((item) => "str" in item),
      added,
    );
    yield `## Page ${number} of ${document.numPages}\n\n${text || nothingWritten}`;
    page.cleanup();
  }
}

/** It looks for what only pages of browsers have, though it draws nothing here. */
async function openReader() {
  const surroundings = globalThis as Record<string, unknown>;
  for (const name of ["DOMMatrix", "Path2D", "ImageData"]) surroundings[name] ??= class {};
  surroundings.pdfjsWorker ??= await import("pdfjs-dist/legacy/build/pdf.worker.mjs");
  // It misses a program to draw with, and says so on each start.
  const { warn } = console;
  console.warn = () => undefined;
  try {
    return await import("pdfjs-dist/legacy/build/pdf.mjs");
  } finally {
    console.warn = warn;
  }
}
