import { createRoot } from "react-dom/client";
import { expect, onTestFinished, vi } from "vitest";
import "../design/styles.css";
import { CrashBoundary } from "../app/crash.tsx";
import { AppRoot } from "../app/root.tsx";
// The application loads it late. A slow machine would count that as time of the first test.
import "../app/workbench-surfaces.tsx";
import type { CoreDouble } from "./core-double.ts";

/** The application over a core double; returns its removal. */
export function drawApplication(core: CoreDouble): () => void {
  core.install();
  const container = document.createElement("div");
  container.id = "root";
  document.body.append(container);
  const root = createRoot(container);
  root.render(
    <CrashBoundary>
      <AppRoot />
    </CrashBoundary>,
  );
  return () => {
    root.unmount();
    container.remove();
  };
}

/** The same for one test, which needn't remove it. */
export function showApplication(core: CoreDouble): () => void {
  const remove = drawApplication(core);
  onTestFinished(remove);
  return remove;
}

/** A message is marked for a short time only, so the page itself looks out for it. */
export const jumpedTo = (words: string) =>
  vi.waitFor(() => expect(document.querySelector("[data-jumped]")?.textContent).toContain(words));
