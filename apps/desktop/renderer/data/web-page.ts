/** Opens a page in the browser that the system has for it. It learns nothing of ours. */
export function openWebPage(url: string): void {
  window.open(url, "_blank", "noopener,noreferrer");
}
