// The browser's viewer of PDFs shows in its bar that it still reads. Until then nothing can be found
// in the pages, nor can they be scrolled.

const READING = "loading_";

export function onPdfRead(tell: () => void): void {
  const watch = () => {
    const viewer = document.querySelector("pdf-viewer")?.shadowRoot;
    const bar = viewer?.querySelector("viewer-toolbar");
    const look = () => {
      if (bar?.hasAttribute(READING)) return;
      observer.disconnect();
      tell();
    };
    const observer = new MutationObserver(look);
    if (bar) observer.observe(bar, { attributeFilter: [READING] });
    look();
  };
  addEventListener("load", watch, { once: true });
}
