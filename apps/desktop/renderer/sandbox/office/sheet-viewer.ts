/*
 * Makes the viewer for workbooks from the shared document options, size limits, and notes in the
 * page's language. Its frame takes colors that are read from the page's styles, once at the start
 * and again whenever showTheme is called.
 */
import { englishNotes, type SheetNoteTexts } from "@orvane/xlsx/viewer/sheet-notes";
import { XlsxViewer } from "@orvane/xlsx/viewer/xlsx-viewer";
import { legacyXls } from "@orvane/xlsx/workbook/legacy-xls";
import { documentOptions } from "./viewer-options.ts";
import type { CreateViewer } from "./viewers.ts";

const MEBIBYTE = 1024 * 1024;

/** A view is ended that takes more than 512 MB, also while its worker reads a sheet. */
const sheetLimits = {
  maxRows: 1_048_576,
  maxCells: 1_500_000,
  maxOwnedUtf8Bytes: 48 * MEBIBYTE,
  maxJsonBytes: 120 * MEBIBYTE,
};

function sheetNotes(texts: URLSearchParams): Partial<SheetNoteTexts> {
  const names = Object.keys(englishNotes) as (keyof SheetNoteTexts)[];
  // A text that is missing falls back to English, while an empty one stays empty.
  return Object.fromEntries(names.map((name) => [name, texts.get(name) ?? englishNotes[name]]));
}

/** The page's theme, for what is painted and takes no styles. */
function pageColors() {
  // Variables resolve only for an element that is in the document, so the probe stays there until
  // the last color is read.
  const probe = document.body.appendChild(document.createElement("i"));
  const color = (name: string) => {
    probe.style.color = `var(--color-${name})`;
    return getComputedStyle(probe).color;
  };
  const colors = {
    ground: color("muted"),
    line: color("border"),
    strongLine: color("strong"),
    text: color("muted-foreground"),
    picked: color("primary"),
  };
  probe.remove();
  return colors;
}

export const createSheetViewer: CreateViewer = (host, notices, request) => {
  const { texts } = request;
  const { mayOpenLink, onLateCopy, onCutCopy } = notices;
  const viewer = new XlsxViewer(host, {
    ...documentOptions("xlsx", request),
    legacyXls,
    notes: sheetNotes(texts),
    zoomLabel: texts.get("zoom") ?? "",
    showZoomSlider: true,
    frame: pageColors(),
    mayOpenLink,
    onLateCopy,
    onCutCopy,
    xlsxWorksheetLimits: sheetLimits,
  });
  // The method is added to the viewer itself, so the page gets the same object with all its own
  // methods.
  return Object.assign(viewer, { showTheme: () => viewer.setFrame(pageColors()) });
};
