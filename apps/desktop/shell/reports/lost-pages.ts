// Pages, and the engine behind them all, can end by themselves. They come back without
// a word; the log and the reports say that it happened. Only the end is told.

import type { WindowHost } from "../../platform/host.ts";
import { shellText } from "../texts.ts";
import type { CrashReports } from "./crash-reports.ts";

export function reportLostPages(
  { app, dialogs }: Pick<WindowHost, "app" | "dialogs">,
  crashReports: Pick<CrashReports, "reportFatal">,
): void {
  const report = (text: string) => {
    console.error("[Main]", text);
    crashReports.reportFatal(new Error(text));
  };
  app.onPageCreated((page) =>
    page.onProcessGone((reason) => {
      if (reason === "crashed") report("a page's process ended by itself");
    }),
  );
  app.onEngineLost((isOver) => {
    report("the page engine ended by itself");
    if (!isOver) return;
    dialogs.errorBox(
      shellText("desktop.startup.stopped_title"),
      shellText("desktop.startup.engine_lost_body"),
    );
    app.quit();
  });
}
