// News for people who listen to the page, about what happens beside the place that has the
// focus. Everything that is told this way goes through one element, which dialogs leave alone.

/** Screen readers notice only what comes into an element that they know already. */
const KNOWN_MS = 100;
/** A text that stayed would be told again by whatever hides the page and shows it anew. */
const HEARD_MS = 5000;

export type SpokenText = string | (() => string);

let region: HTMLElement | undefined;

function regionInPage(): HTMLElement {
  if (region?.isConnected) return region;
  region = document.createElement("div");
  region.ariaLive = "polite";
  region.className = "sr-only";
  document.body.append(region);
  return region;
}

/**
 * The answer takes the text back, for when it no longer holds or belongs elsewhere. One that takes
 * work is made only as it is said, so that keys pressed between two of them don't wait for both.
 */
export function say(text: SpokenText, afterMs = KNOWN_MS): () => void {
  const place = regionInPage();
  const line = document.createElement("p");
  let timer = setTimeout(() => {
    line.textContent = typeof text === "string" ? text : text();
    place.append(line);
    timer = setTimeout(() => line.remove(), HEARD_MS);
  }, afterMs);
  return () => {
    clearTimeout(timer);
    line.remove();
  };
}
