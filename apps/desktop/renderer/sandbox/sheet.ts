// The page of a sheet that comes before its viewer: it has no other viewers, and so starts sooner.

import { workbookWorker } from "@orvane/xlsx/workbook/worker-ahead";
import { createSheetViewer } from "./office/sheet-viewer.ts";
import { showDocument } from "./office.ts";

showDocument({
  load(format) {
    if (format === "xlsx") {
      workbookWorker.prepare();
      return Promise.resolve(createSheetViewer);
    }
    // The file has the wrong name. The other page finds out what it is.
    location.replace(`office.html${location.search}${location.hash}`);
    return new Promise(() => {});
  },
  prepare: () => Promise.resolve(),
  keep() {},
});
