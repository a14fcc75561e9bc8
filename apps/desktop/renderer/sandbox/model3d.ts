// The page in which the shell shows one 3-D model. Its texts and theme come with its
// address, the model from its own host.

import { followAppearance } from "./appearance.ts";
import { part, tellFailure } from "./part.ts";
import "./styles.css";

/** A model that is lost again so soon after it was opened anew would be lost for ever. */
const LASTING_MS = 60_000;

class Model3dViewerPage {
  readonly #query = new URLSearchParams(location.search);
  #status = "loading";

  constructor() {
    followAppearance(this.#query, () => {
      part("status-text").textContent = this.#query.get(this.#status);
      const resetView = this.#query.get("resetView") ?? "";
      Object.assign(part("reset"), { title: resetView, ariaLabel: resetView });
    });
  }

  async show(): Promise<void> {
    // Large, and not needed to say that something is on its way.
    const { OrbitView } = await import("./model3d/orbit-view.ts");
    const canvas = part<HTMLCanvasElement>("model");
    const view = await OrbitView.open(canvas, () => this.#openAnew());
    part("size").textContent = view.size;
    const reset = () => view.reset();
    part("reset").addEventListener("click", reset);
    canvas.addEventListener("dblclick", reset);
    part("status").hidden = true;
    part("bar").hidden = false;
  }

  fail(): void {
    tellFailure();
    part("spinner").remove();
    this.#status = "failed";
    part("status-text").textContent = this.#query.get(this.#status);
    part("status").hidden = false;
    part("bar").hidden = true;
    part("model").hidden = true;
  }

  #openAnew(): void {
    const [opening] = performance.getEntriesByType("navigation");
    const isOpenedAnew = (opening as PerformanceNavigationTiming).type === "reload";
    if (isOpenedAnew && performance.now() < LASTING_MS) this.fail();
    else location.reload();
  }
}

const page = new Model3dViewerPage();
page.show().catch(() => page.fail());
