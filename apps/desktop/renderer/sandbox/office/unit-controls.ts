// The bar's buttons for a document of pages or slides, and where its reader is among them.

import { part } from "../part.ts";
import { isUnderReview, type UnitViewer, zoomDocument } from "./viewers.ts";

/** What a person does to read on elsewhere. */
const moves = ["wheel", "pointerdown", "keydown", "touchstart"] as const;

const readingKeys = /^(?:Arrow|Page|Home|End| )/;

export interface UnitCount {
  readonly total: number;
  /** More are still to come otherwise. */
  readonly isComplete: boolean;
}

export class UnitControls {
  readonly #viewer: UnitViewer;
  readonly #count: () => UnitCount;
  /**
   * The unit that the reader has asked for by a button, until they scroll themselves. The view may
   * still be on its way there; and near the end it shows several, of which none comes to the top.
   */
  #asked: number | undefined;

  constructor(viewer: UnitViewer, count: () => UnitCount) {
    this.#viewer = viewer;
    this.#count = count;
    const actions = {
      previous: () => this.#step(-1),
      next: () => this.#step(1),
      "zoom-out": () => zoomDocument(viewer, "out"),
      "zoom-reset": () => zoomDocument(viewer, "reset"),
      "zoom-in": () => zoomDocument(viewer, "in"),
    };
    for (const [id, act] of Object.entries(actions)) part(id).addEventListener("click", act);
    if (isUnderReview(viewer)) {
      const changes = part("changes");
      changes.hidden = false;
      changes.addEventListener("click", () => {
        const isShown = changes.ariaPressed !== "true";
        changes.ariaPressed = String(isShown);
        // A layout that fails has a page that says so.
        viewer.setShowTrackedChanges(isShown).catch(() => {});
      });
    }
    const move = (event: Event) => {
      const { target } = event;
      if (target instanceof Element && target.closest("#previous, #next")) return;
      this.#asked = undefined;
      // At the end already, nothing scrolls.
      if (event instanceof KeyboardEvent && readingKeys.test(event.key)) this.show();
    };
    for (const event of moves) addEventListener(event, move, { capture: true, passive: true });
    part("host").addEventListener("scroll", () => this.show(), { capture: true, passive: true });
    addEventListener("resize", () => this.show());
    this.show();
  }

  show(): void {
    const { total, isComplete } = this.#count();
    const current = this.#current;
    const label = `${current + 1} / ${total}`;
    part("unit").textContent = total > 0 ? label + (isComplete ? "" : "…") : "";
    part<HTMLButtonElement>("previous").disabled = current <= 0;
    part<HTMLButtonElement>("next").disabled = current >= total - 1;
    part("zoom-reset").textContent = `${Math.round(this.#viewer.getScale() * 100)}%`;
  }

  get #current(): number {
    return this.#asked ?? this.#viewer.mainUnit;
  }

  #step(by: number): void {
    this.#asked = Math.min(Math.max(this.#current + by, 0), this.#count().total - 1);
    this.#viewer.scrollToUnit(this.#asked, { behavior: "smooth" });
    this.show();
  }
}
