import type { RelayReport } from "./relay-messages.ts";

/** The picture that was right-clicked last. */
let clickedImage: HTMLImageElement | undefined;

export function watchContextMenu(report: (report: RelayReport) => void): void {
  addEventListener("contextmenu", (event) => {
    // The page shows a menu of its own there.
    if (event.defaultPrevented) return;
    event.preventDefault();
    const path = event.composedPath().filter((node) => node instanceof Element);
    const image = path.find((node) => node instanceof HTMLImageElement);
    clickedImage = image;
    const link = path.find((node) => node instanceof HTMLAnchorElement);
    const field = path.find(isTextField);
    report({
      kind: "contextMenu",
      request: {
        x: event.clientX,
        y: event.clientY,
        misspelled: "",
        suggestions: [],
        selection: field ? selectedIn(field) : (getSelection()?.toString() ?? ""),
        linkUrl: link?.href ?? "",
        hasImage: image?.complete === true && image.naturalWidth > 0,
        editable: field !== undefined,
      },
    });
  });
}

function isTextField(node: Element): node is HTMLElement {
  if (node instanceof HTMLInputElement) return !node.readOnly && node.selectionStart !== null;
  if (node instanceof HTMLTextAreaElement) return !node.readOnly;
  return node instanceof HTMLElement && node.isContentEditable;
}

function selectedIn(field: HTMLElement): string {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
    return getSelection()?.toString() ?? "";
  }
  return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
}

export async function copyClickedImage(): Promise<void> {
  if (!clickedImage) return;
  const { naturalWidth, naturalHeight } = clickedImage;
  const canvas = new OffscreenCanvas(naturalWidth, naturalHeight);
  canvas.getContext("2d")?.drawImage(clickedImage, 0, 0);
  const picture = await canvas.convertToBlob({ type: "image/png" });
  await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]);
}
