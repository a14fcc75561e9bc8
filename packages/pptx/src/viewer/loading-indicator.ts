// What a slide shows until it has been read.

import { LoadingOverlay } from "@orvane/core/viewer/loading-overlay";

/**
 * A ring with one coloured side, appended to the overlay's layer. It is hidden from assistive
 * technology, being mere decoration beside the message.
 */
export function createSlideLoadingIndicator(
  wrapper: HTMLElement,
  message = "Loading slide",
): LoadingOverlay {
  const overlay = new LoadingOverlay(wrapper, message);
  overlay.layer.style.backdropFilter = "blur(2px)";
  const spinner = wrapper.ownerDocument.createElement("span");
  spinner.className = "ooxml-pptx-progress-circle";
  spinner.ariaHidden = "true";
  spinner.style.cssText =
    "width:34px;height:34px;box-sizing:border-box;border-radius:50%;" +
    "border:3px solid var(--border-bright,rgba(100,116,139,0.28));" +
    "border-top-color:var(--signal,#12bfd8);box-shadow:0 1px 4px rgba(0,0,0,0.08)";
  overlay.layer.append(spinner);
  // Readers who ask for less motion get a still ring, and overlay.motion is not set here.
  if (!matchMedia("(prefers-reduced-motion: reduce)").matches) {
    const turn = { transform: ["rotate(0deg)", "rotate(360deg)"] };
    const timing = { duration: 800, iterations: Number.POSITIVE_INFINITY };
    overlay.motion = spinner.animate(turn, timing);
    // animate() starts playing at once, so the turn is halted here and left to the overlay's
    // motion field.
    overlay.motion.pause();
  }
  return overlay;
}
