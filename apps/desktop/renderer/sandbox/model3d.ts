// The page in which the shell shows one 3-D model. Its texts and theme come with its
// address, the model from its own host.

import "../design/styles.css";
import { part } from "./part.ts";
import { followTheme } from "./theme.ts";

class Model3dViewerPage {
  readonly #query = new URLSearchParams(location.search);

  constructor() {
    document.documentElement.lang = this.#query.get("lang") ?? "";
    followTheme();
    part("status-text").textContent = this.#query.get("loading");
    const resetView = this.#query.get("resetView") ?? "";
    Object.assign(part("reset"), { title: resetView, ariaLabel: resetView });
  }

  async show(): Promise<void> {
    // Large, and not needed to say that something is on its way.
    const { OrbitView } = await import("./model3d/orbit-view.ts");
    const canvas = part<HTMLCanvasElement>("model");
    const view = await OrbitView.open(canvas);
    part("size").textContent = view.size;
    const reset = () => view.reset();
    part("reset").addEventListener("click", reset);
    canvas.addEventListener("dblclick", reset);
    part("status").hidden = true;
    part("bar").hidden = false;
  }

  fail(): void {
    part("spinner").remove();
    part("status-text").textContent = this.#query.get("failed");
  }
}

const page = new Model3dViewerPage();
page.show().catch(() => page.fail());
