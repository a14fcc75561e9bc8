// Keeps a native view exactly over its place in the page. Where views lie above the
// page's menus, a still image stands in while something covers that place: the view
// goes only when the image has been painted, and the image only when the view is back,
// so that nothing flickers.

import type { ArtifactViewBridge } from "@orvane/protocol/bridge";
import { OverlayWatch } from "./view-covered.ts";

const LONGEST_WAIT_MS = 500;
const FRAMES_TO_PAINT = 2;
const FRAMES_TO_RETURN = 3;

export interface StillImage {
  readonly token: number;
  readonly src: string;
}

export class ViewPlacement {
  /** Only where the view has to give way to them. */
  readonly #overlays: OverlayWatch | undefined;
  #covered = false;
  #withheld = false;
  /** Answers that belong to an earlier cover are dropped. */
  #generation = 0;
  #sent = "";
  #frame = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #later: { frames: number; readonly act: () => void } | undefined;

  readonly #bridge: ArtifactViewBridge;
  readonly #slot: string;
  readonly #host: HTMLElement;
  readonly #name: string;
  readonly #showStill: (still: StillImage | null) => void;

  constructor(
    bridge: ArtifactViewBridge,
    slot: string,
    host: HTMLElement,
    name: string,
    showStill: (still: StillImage | null) => void,
  ) {
    this.#bridge = bridge;
    this.#slot = slot;
    this.#host = host;
    this.#name = name;
    this.#showStill = showStill;
    this.#overlays = bridge.isBelowOverlays ? undefined : new OverlayWatch();
    this.#step();
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    this.#overlays?.stop();
    this.#turn();
  }

  stillPainted(token: number): void {
    if (token !== this.#generation || !this.#covered) return;
    this.#later = { frames: FRAMES_TO_PAINT, act: () => this.#withhold() };
  }

  readonly #step = (): void => {
    this.#frame = requestAnimationFrame(this.#step);
    if (this.#later && --this.#later.frames === 0) {
      const { act } = this.#later;
      this.#later = undefined;
      act();
    }
    const place = this.#host.getBoundingClientRect();
    const isVisible = place.width > 0 && place.height > 0;
    const covered = isVisible && this.#overlays?.isViewCovered(this.#host, place) === true;
    if (covered !== this.#covered) {
      this.#covered = covered;
      if (covered) this.#cover();
      else this.#uncover();
    }
    const { x, y, width, height } = place;
    const isShown = isVisible && !this.#withheld;
    const key = isShown ? [x, y, width, height].map(Math.round).join() : "-";
    if (key === this.#sent) return;
    this.#sent = key;
    this.#bridge.place(this.#slot, isShown ? { x, y, width, height, name: this.#name } : null);
  };

  #turn(): number {
    clearTimeout(this.#timer);
    this.#later = undefined;
    this.#generation += 1;
    return this.#generation;
  }

  #cover(): void {
    const token = this.#turn();
    this.#timer = setTimeout(() => this.#withhold(), LONGEST_WAIT_MS);
    this.#bridge
      .snapshot(this.#slot)
      .catch(() => null)
      .then((src) => {
        if (token !== this.#generation) return;
        if (src) this.#showStill({ token, src });
        else this.#withhold();
      });
  }

  #uncover(): void {
    this.#turn();
    this.#withheld = false;
    this.#later = { frames: FRAMES_TO_RETURN, act: () => this.#showStill(null) };
  }

  #withhold(): void {
    clearTimeout(this.#timer);
    this.#withheld = true;
  }
}
