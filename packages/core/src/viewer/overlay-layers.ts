// The transparent layers over a painted unit: text that can be selected, highlights of
// found text, the outline of a selected element. They let the pointer through wherever
// they have no content of their own.

export interface TextLayers {
  readonly textLayer: HTMLElement | undefined;
  readonly highlightLayer: HTMLElement;
}

export function createTextLayers(host: HTMLElement, textSelection: boolean): TextLayers {
  const textLayer = textSelection ? createOverlay(host, "text") : undefined;
  if (textLayer) textLayer.style.userSelect = "text";
  const highlightLayer = createOverlay(host, "highlight");
  return { textLayer, highlightLayer };
}

/**
 * A layer that covers its host and clips what sticks out. In high contrast, the browser would write
 * its unseen words over the painted ones.
 */
export function createOverlay(host: HTMLElement, overlay: string): HTMLElement {
  const layer = host.ownerDocument.createElement("div");
  layer.dataset.overlay = overlay;
  layer.style.cssText =
    "position:absolute;inset:0;overflow:clip;pointer-events:none;user-select:none;forced-color-adjust:none";
  host.append(layer);
  return layer;
}

/**
 * Stretches the text of another zoom as the canvas is stretched, until both are made
 * anew. The answer is the stretch, or nothing when the slot was never painted.
 */
export function previewSlotScale(
  { textLayer, highlightLayer, renderedScale }: TextLayers & { readonly renderedScale: number },
  width: number,
  height: number,
  scale: number,
): number | undefined {
  if (renderedScale <= 0) return undefined;
  const ratio = scale / renderedScale;
  for (const layer of [textLayer, highlightLayer]) {
    if (!layer) continue;
    layer.style.transformOrigin = "0 0";
    layer.style.width = `${width / ratio}px`;
    layer.style.height = `${height / ratio}px`;
    layer.style.transform = `scale(${ratio})`;
  }
  return ratio;
}

export function clearOverlayLayers({ textLayer, highlightLayer }: TextLayers): void {
  if (textLayer) {
    textLayer.replaceChildren();
    resetLayerTransform(textLayer);
  }
  highlightLayer.replaceChildren();
  resetLayerTransform(highlightLayer);
}

export function resetLayerTransform(layer: HTMLElement): void {
  layer.style.transform = "";
  layer.style.transformOrigin = "";
  layer.style.width = "100%";
  layer.style.height = "100%";
}
