import { WHOLE_PICTURE } from "@orvane/protocol/bridge";
import type { RelayReport } from "./relay-messages.ts";

/** No language has longer words, and a search for them costs the more. */
const MOST_LETTERS = 50;

/** The picture that was right-clicked last. */
let clickedImage: HTMLImageElement | undefined;

/** The word that was right-clicked last, with the way to put another in its place. */
let clickedWord: { readonly text: string; select(): void } | undefined;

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
    clickedWord = field && wordAt(field, event.clientX, event.clientY);
    report({
      kind: "contextMenu",
      request: {
        x: event.clientX,
        y: event.clientY,
        selection: field ? selectedIn(field) : (getSelection()?.toString() ?? ""),
        linkUrl: link?.href ?? "",
        hasImage: image?.complete === true && image.naturalWidth > 0,
        editable: field !== undefined,
      },
      word: clickedWord?.text ?? "",
    });
  });
}

/** Somebody has selected text, or clicks where they can write. */
export function isOnText(event: MouseEvent): boolean {
  const isField = (node: EventTarget) => node instanceof Element && isTextField(node);
  return getSelection()?.isCollapsed === false || event.composedPath().some(isField);
}

function isTextField(node: Element): node is HTMLElement {
  if (node instanceof HTMLInputElement) return !node.readOnly && node.selectionStart !== null;
  if (node instanceof HTMLTextAreaElement) return !node.readOnly;
  return node instanceof HTMLElement && node.isContentEditable;
}

function wordAt(field: HTMLElement, x: number, y: number): typeof clickedWord {
  const place = document.caretPositionFromPoint(x, y);
  if (!place) return undefined;
  const { offsetNode: node, offset } = place;
  const isInput = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  const text = isInput ? field.value : (node.textContent ?? "");
  const letters = /[\p{L}\p{M}'’]/u;
  let [start, end] = [offset, offset];
  while (start > 0 && letters.test(text[start - 1] ?? "")) start -= 1;
  while (end < text.length && letters.test(text[end] ?? "")) end += 1;
  const word = text.slice(start, end);
  if (word.length > MOST_LETTERS || !/\p{L}/u.test(word)) return undefined;
  return {
    text: word,
    select() {
      field.focus();
      if (isInput) field.setSelectionRange(start, end);
      else getSelection()?.setBaseAndExtent(node, start, node, end);
    },
  };
}

/** The word counts as typed by the person, who can undo it. */
export function replaceClickedWord(replacement: string): void {
  clickedWord?.select();
  document.execCommand("insertText", false, replacement);
}

function selectedIn(field: HTMLElement): string {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
    return getSelection()?.toString() ?? "";
  }
  return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
}

export async function copyClickedImage(): Promise<void> {
  const shown = clickedImage;
  if (!shown) return;
  const whole = Object.assign(new Image(), { src: shown.getAttribute(WHOLE_PICTURE) ?? "" });
  // Most pictures are shown whole. Of others, there may be no more without a connection.
  const image = await whole.decode().then(
    () => whole,
    () => shown,
  );
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
  canvas.getContext("2d")?.drawImage(image, 0, 0);
  const picture = await canvas.convertToBlob({ type: "image/png" });
  await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]);
}
