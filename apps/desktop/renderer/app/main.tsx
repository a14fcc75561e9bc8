import { createRoot } from "react-dom/client";
import "../design/styles.css";
import { CrashBoundary } from "./crash.tsx";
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
const container = document.getElementById("root");
if (container) {
  createRoot(container, {
    onCaughtError: (error, { componentStack }) =>
      console.error("[ErrorBoundary]", error, componentStack),
  }).render(
    <CrashBoundary>
      <AppRoot />
    </CrashBoundary>,
  );
}
