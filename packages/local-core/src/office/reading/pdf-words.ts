// The text of a PDF, page by page. Its lines are put together from pieces that lie at the
// same height.

import type { TextItem } from "pdfjs-dist/types/src/display/api";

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
    const text = linesOf(items.filter((item): item is TextItem => "str" in item));
    yield `## Page ${number}\n\n${text || nothingWritten}`;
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

function linesOf(items: readonly TextItem[]): string {
  let text = "";
  let last: TextItem | undefined;
  for (const item of items) {
    const [, , , , x = 0, y = 0] = item.transform as readonly number[];
    if (last && !text.endsWith("\n")) {
      const [, , , , lastX = 0, lastY = 0] = last.transform as readonly number[];
      const gap = x - lastX - last.width;
      const isCell = Math.abs(y - lastY) < 2 && gap > Math.max(last.height, 6) * 1.5;
      if (isCell) text += " | ";
    }
    text += item.str;
    if (item.hasEOL) text += "\n";
    if (item.str.trim() !== "") last = item;
  }
  return text
    .split("\n")
    .map((line) => line.trimEnd())
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}
