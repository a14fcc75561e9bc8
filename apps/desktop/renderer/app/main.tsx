import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import "../design/styles.css";
// Styles that came later would have the whole window's worked out anew.
import "../conversation/timeline/message-timeline.css";
import "../prose/links.css";
import "../prose/message-prose.css";
import { core } from "./ask-ahead.ts";
import { CrashBoundary } from "./crash.tsx";
import { reportFault, reportUncaughtFaults } from "./fault-reports.ts";
import { AppRoot } from "./root.tsx";

/** Marks the page while its user moves by keyboard. */
function installKeyboardNavMarker(): void {
  const { dataset } = document.documentElement;
  const onKey = (event: KeyboardEvent) => {
    if (event.key === "Tab" && !event.metaKey && !event.ctrlKey) dataset.kbdNav = "";
  };
  addEventListener("keydown", onKey, true);
  addEventListener("pointerdown", () => delete dataset.kbdNav, true);
}

installKeyboardNavMarker();
reportUncaughtFaults();
const container = document.getElementById("root");
if (container) {
  const root = createRoot(container, {
    onCaughtError: (error, { componentStack }) => {
      console.error("[ErrorBoundary]", error, componentStack);
      reportFault(error, componentStack);
    },
  });
  // The page is drawn at once, so that the first frame has the theme already.
  flushSync(() =>
    root.render(
      <CrashBoundary>
        <AppRoot core={core} />
      </CrashBoundary>,
    ),
  );
}
