// Plays the films and sounds of a slide where they lie. The slide is painted with their
// posters and play buttons; over each lies a real button, which nobody sees, and whose
// place a player takes once it is pressed.

import type { MediaElement } from "@orvane/core/models/slide";
import { placeElement } from "@orvane/core/viewer/layer-measures";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";

/** What the buttons are called by those who hear the slide. */
export interface MediaLabels {
  readonly playVideo: string;
  readonly playAudio: string;
  /** Said of a file that nobody here can play. */
  readonly unplayable: string;
}

const englishLabels: MediaLabels = {
  playVideo: "Play video",
  playAudio: "Play audio",
  unplayable: "This file cannot be played here",
};

export interface SlideMediaHooks {
  readonly labels: MediaLabels | undefined;
  /** Whether something lies over an element of the slide where the pointer is. */
  isCovered(element: number, layer: HTMLElement, event: MouseEvent): boolean;
  onError(error: unknown): void;
}

export class SlideMedia {
  readonly #presentation: PptxPresentation;
  readonly #layer: HTMLElement;
  readonly #hooks: SlideMediaHooks;
  readonly #labels: MediaLabels;
  /** The addresses of the files that are open. */
  readonly #addresses = new Map<HTMLMediaElement, string>();
  /** Raised by every pause: what was about to play then doesn't begin later. */
  #pauses = 0;
  #isDestroyed = false;

  /** The host has the slide's shape. */
  constructor(
    presentation: PptxPresentation,
    slideIndex: number,
    host: HTMLElement,
    hooks: SlideMediaHooks,
  ) {
    this.#presentation = presentation;
    this.#hooks = hooks;
    this.#labels = hooks.labels ?? englishLabels;
    this.#layer = host.ownerDocument.createElement("div");
    this.#layer.style.cssText = "position:absolute;inset:0;overflow:clip;pointer-events:none";
    for (const [index, element] of (presentation.slideAt(slideIndex)?.elements ?? []).entries()) {
      if (element.type !== "media" || !element.mediaPath) continue;
      this.#offer(element, element.mediaPath, (event) =>
        hooks.isCovered(index, this.#layer, event),
      );
    }
    host.append(this.#layer);
  }

  /** Keeps the time that each player has reached. */
  pause(): void {
    this.#pauses++;
    for (const player of this.#addresses.keys()) player.pause();
  }

  destroy(): void {
    this.#isDestroyed = true;
    for (const player of [...this.#addresses.keys()]) this.#release(player);
    this.#layer.remove();
  }

  #offer(element: MediaElement, path: string, isCovered: (event: MouseEvent) => boolean): void {
    const { playVideo, playAudio, unplayable } = this.#labels;
    const button = this.#layer.ownerDocument.createElement("button");
    button.type = "button";
    button.ariaLabel = element.mediaKind === "video" ? playVideo : playAudio;
    button.style.cssText = "background:none;border:0;cursor:pointer";
    this.#cover(button, element);
    button.addEventListener("pointermove", (event) => {
      button.style.cursor = isCovered(event) ? "inherit" : "pointer";
    });
    button.addEventListener("click", (event) => {
      // Who presses it by a key has no pointer on anything.
      if (event.detail > 0 && isCovered(event)) return;
      button.disabled = true;
      this.#play(element, path, button).catch((error) => {
        if (isUnplayable(error)) showWarning(button, unplayable);
        else button.disabled = false;
        if (!this.#isDestroyed) this.#hooks.onError(error);
      });
    });
    this.#layer.append(button);
  }

  async #play(element: MediaElement, path: string, button: HTMLButtonElement): Promise<void> {
    const pauses = this.#pauses;
    const isWanted = () => !this.#isDestroyed && pauses === this.#pauses;
    const file = await this.#presentation.paintOptions.fetchMedia(path);
    if (!isWanted()) {
      button.disabled = false;
      return;
    }
    const player = this.#layer.ownerDocument.createElement("video");
    const address = URL.createObjectURL(file);
    this.#addresses.set(player, address);
    player.src = address;
    player.controls = true;
    try {
      await player.play();
    } catch (error) {
      this.#release(player);
      if (isWanted()) throw error;
      button.disabled = false;
      return;
    }
    // Only the file tells for sure whether there is anything to see.
    if (player.videoWidth > 0) this.#cover(player, element);
    else this.#placeBelow(player, element);
    button.replaceWith(player);
  }

  #cover(element: HTMLElement, media: MediaElement): void {
    const { slideWidth, slideHeight } = this.#presentation;
    element.style.position = "absolute";
    element.style.pointerEvents = "auto";
    element.style.objectFit = "fill";
    element.style.transform = `rotate(${media.rotation}deg)`;
    placeElement(element, media, slideWidth, slideHeight);
  }

  /** Sounds are icons, too small to hold a player; it stays on the slide all the same. */
  #placeBelow(player: HTMLElement, { x, y, height }: MediaElement): void {
    const { slideWidth, slideHeight } = this.#presentation;
    const left = (x / slideWidth) * 100;
    const top = ((y + height) / slideHeight) * 100;
    player.style.cssText =
      "position:absolute;pointer-events:auto;width:300px;height:54px;" +
      `left:min(${left}%,100% - 300px);top:min(${top}%,100% - 54px)`;
  }

  #release(player: HTMLMediaElement): void {
    player.pause();
    player.removeAttribute("src");
    player.load();
    URL.revokeObjectURL(this.#addresses.get(player) ?? "");
    this.#addresses.delete(player);
  }
}

/** Nobody can play the file; other failures may pass. */
function isUnplayable(error: unknown): boolean {
  return error instanceof DOMException && error.name === "NotSupportedError";
}

/** Takes the place of the painted play button, and leaves the poster. */
function showWarning(button: HTMLElement, message: string): void {
  button.title = message;
  button.ariaLabel = message;
  const sign = button.ownerDocument.createElement("span");
  sign.textContent = "⚠";
  sign.style.cssText =
    "display:grid;place-items:center;margin:auto;border-radius:50%;background:#f7f7f8;" +
    "color:#b23b3b;width:min(66px,62cqmin);height:min(66px,62cqmin);font-size:min(36px,34cqmin)";
  button.style.containerType = "size";
  button.style.cursor = "default";
  button.append(sign);
}
