// Pages, and the browser behind them all, can end by themselves. They come back without
// a word; the log and the reports say that it happened.

import type { App } from "../../platform/host.ts";
import type { CrashReports } from "./crash-reports.ts";

export function reportLostPages(
  app: Pick<App, "onPageCreated" | "onBrowserLost">,
  crashReports: Pick<CrashReports, "reportFatal">,
  /** Ends the application, which can show nothing any more. */
  end: (error: Error) => void,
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
  app.onBrowserLost((isOver) => {
    if (isOver) end(new Error("the browser ended again and again"));
    else report("the browser ended by itself");
  });
}
