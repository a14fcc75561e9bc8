// The page of a document of any format. Viewers of texts and decks share most of their code, and
// come with the page. That of sheets is fetched when a document needs it, or while nobody has
// chosen one yet.

import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import { documentWorker } from "@orvane/docx/document/worker-ahead";
import { paintingWorker, presentationWorker } from "@orvane/pptx/deck/workers-ahead";
import { workbookWorker } from "@orvane/xlsx/workbook/worker-ahead";
import { createDeckViewer } from "./office/deck-viewer.ts";
import { createTextViewer } from "./office/text-viewer.ts";
import type { CreateViewer } from "./office/viewers.ts";
import { showDocument } from "./office.ts";

interface ViewerCode {
  readonly workers: readonly WorkerAhead[];
  readonly load: () => CreateViewer | Promise<CreateViewer>;
}

const texts: ViewerCode = { workers: [documentWorker], load: () => createTextViewer };

const viewers = new Map<string, ViewerCode>([
  ["docx", texts],
  ["pptx", { workers: [presentationWorker, paintingWorker], load: () => createDeckViewer }],
  [
    "xlsx",
    {
      workers: [workbookWorker],
      load: async () => (await import("./office/sheet-viewer.ts")).createSheetViewer,
    },
  ],
]);

async function loadViewer(format: string): Promise<CreateViewer> {
  const { workers, load } = viewers.get(format) ?? texts;
  for (const worker of workers) worker.prepare();
  return load();
}

/** A page that has no document after so long was started before somebody chose one. */
const CHOOSING_MS = 400;

/** Whoever has waited for a document already would only wait longer for it. */
async function prepareViewers(signal: AbortSignal): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, CHOOSING_MS));
  if (signal.aborted) return;
  // The fonts come in parts: one has the usual letters, another "ő" and the like.
  void loadStandInFonts([{ families: ["Calibri", "Cambria", "Symbol"], text: "ő" }]);
  void probeNativeRouteSentinels(document.fonts);
  for (const format of viewers.keys()) {
    await loadViewer(format);
    if (signal.aborted) return;
  }
  const [{ findUsualFonts }] = await Promise.all([
    import("@orvane/docx/document/usual-fonts"),
    // Slides ask for it once the pointer comes.
    import("@orvane/pptx/viewer/slide-hits"),
  ]);
  if (!signal.aborted) requestIdleCallback(findUsualFonts);
}

function keepViewer(format: string): void {
  for (const [name, { workers }] of viewers)
    if (name !== format) for (const worker of workers) worker.end();
}

showDocument({ load: loadViewer, prepare: prepareViewers, keep: keepViewer });
