// What cells have to say beside their text: remarks on the cell that is pointed at, or else on
// the one that is picked, links, which are followed with a click or with Enter, and what of the
// text has no room, which is also told of a cell that keys have picked.

import type { CellComment } from "@orvane/core/models/workbook";
import { buildCommentMessage } from "@orvane/core/viewer/comments/comment-cards";
import {
  authorAccentColour,
  installCommentUiStyles,
} from "@orvane/core/viewer/comments/comment-styles";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { cornerOf, wholeCell } from "../sheet/cell-areas.ts";
import type { CellBook } from "../sheet/cell-book.ts";
import { cellSeenAt, textOfCutCell } from "../sheet/cut-text.ts";
import { cellsOfRow, type OpenSheet, textOfCell } from "../sheet/open-sheet.ts";
import type { FoundLink, SheetLinks } from "../sheet/sheet-links.ts";
import { areaInWindow, placeInWindow } from "../sheet/sheet-window.ts";
import type { CellPicker } from "./cell-picker.ts";
import type { SheetSurface, SurfacePoint } from "./sheet-surface.ts";

interface ShownCells {
  readonly sheet: OpenSheet;
  readonly links: SheetLinks;
  readonly cells: CellBook;
}

interface DrawnHint {
  readonly link: FoundLink | undefined;
  readonly words: string;
}

export interface CellHintsHooks {
  /** Nothing while there are no cells to point at. */
  shown(): ShownCells | undefined;
  /** What lies over the cells at a point of the window. */
  drawnAt(point: SurfacePoint): DrawnHint | undefined;
  onFollow(link: FoundLink, words: string): void;
}

interface PickedText {
  readonly place: CellAddress;
  readonly text: string | undefined;
}

const CARD_WIDTH = 280;

export class CellHints {
  readonly #surface: SheetSurface;
  readonly #picker: CellPicker;
  readonly #hooks: CellHintsHooks;
  /** Tells those who can't see it when another remark is shown. */
  readonly #place: HTMLElement;
  /** The pointer tells of cut texts by itself. */
  #isPickedByKeys = false;
  #pointedAt: CellAddress | undefined;
  /** After a click on a link, the same place is one of another sheet. */
  #pointedSheet: OpenSheet | undefined;
  /** The link of the cell that is pointed at. */
  #cellLink: FoundLink | undefined;
  /** All that it says, if its text is cut. */
  #cutText: string | undefined;
  /** A remark, or all of a text that is cut. */
  #told: CellComment | string | undefined;
  /** What of its text the cell that keys have picked can't show. */
  #picked: (Omit<ShownCells, "links"> & PickedText) | undefined;
  #pressed: CellAddress | undefined;

  constructor(root: HTMLElement, surface: SheetSurface, picker: CellPicker, hooks: CellHintsHooks) {
    this.#surface = surface;
    this.#picker = picker;
    this.#hooks = hooks;
    installCommentUiStyles(root.ownerDocument);
    this.#place = root.ownerDocument.createElement("div");
    this.#place.ariaLive = "polite";
    this.#place.style.cssText = "position:absolute;z-index:1;font-size:13px";
    this.#place.hidden = true;
    root.append(this.#place);
    const { host } = surface;
    host.addEventListener("pointermove", (event) => {
      this.#pointAt(event.buttons ? undefined : this.#cellAt(event));
      if (this.#pointedAt) this.#showLink(this.#hooks.drawnAt(surface.pointOf(event)));
    });
    // Long remarks are scrolled.
    for (const [left, kept] of [
      [host, this.#place],
      [this.#place, host],
    ] as const)
      left.addEventListener("pointerleave", ({ relatedTarget }) => {
        if (!(relatedTarget instanceof Node && kept.contains(relatedTarget)))
          this.#pointAt(undefined);
      });
    host.addEventListener("pointerdown", (event) => {
      this.#isPickedByKeys = false;
      this.#pressed = event.button === 0 && !event.shiftKey ? this.#cellAt(event) : undefined;
    });
    host.addEventListener("click", (event) => {
      const place = this.#cellAt(event);
      // Whoever drags over cells wants to pick them.
      if (!place || !this.#pressed || !isSame(place, this.#pressed)) return;
      const drawn = this.#hooks.drawnAt(surface.pointOf(event));
      if (!drawn) this.#follow(this.#seenAt(place));
      else if (drawn.link) this.#hooks.onFollow(drawn.link, drawn.words);
    });
    host.addEventListener("keydown", (event) => {
      this.#isPickedByKeys ||= /^(?:Arrow|Page|Home|End)/.test(event.key);
      if (event.key === "Enter" && !event.altKey && !event.ctrlKey && !event.metaKey)
        this.#follow(picker.selection.focus);
    });
  }

  /** Called after every change of what is to be seen. */
  update(): void {
    const shown = this.#hooks.shown();
    const sheet = shown?.sheet;
    const { focus, isFirst } = this.#picker.selection;
    // A remark on the first cell would cover what people have come to read.
    const places = [this.#pointedAt, isFirst ? undefined : focus].filter(
      (place) => place !== undefined,
    );
    const comment =
      sheet && places.map((place) => commentAt(sheet, place)).find((one) => one !== undefined);
    const told = comment ?? (shown && this.#isPickedByKeys ? this.#pickedText(shown) : undefined);
    if (told !== this.#told) {
      this.#told = told;
      this.#place.replaceChildren(...(told === undefined ? [] : [this.#cardOf(told)]));
      // Keys that pick a cell have its text read out anyway.
      this.#place.ariaHidden = String(typeof told === "string");
    }
    const { window, zoom, host } = this.#surface;
    const area =
      sheet &&
      told !== undefined &&
      areaInWindow(sheet, window, wholeCell(sheet, comment ?? focus));
    this.#place.hidden = !area;
    if (!area) return;
    const cell = new DOMRect(...[area.x, area.y, area.width, area.height].map((at) => at * zoom));
    const height = this.#place.offsetHeight;
    // The cells beside it are what a cut text is read together with.
    const { x, y } = comment ? placeOfCard(cell, height, host) : placeBelow(cell, height, host);
    const start = host.offsetLeft + host.clientLeft;
    Object.assign(this.#place.style, { left: `${start + x}px`, top: `${host.offsetTop + y}px` });
  }

  /** Measured once for each cell: this is asked for whenever the sheet is painted. */
  #pickedText(shown: ShownCells): string | undefined {
    const { sheet, cells } = shown;
    const place = cornerOf(sheet, this.#picker.selection.focus);
    const known = this.#picked;
    if (known?.sheet === sheet && known.cells === cells && isSame(known.place, place))
      return known.text;
    const text = textOfCutCell(sheet, cells, place);
    this.#picked = { sheet, cells, place, text };
    return text;
  }

  #cardOf(told: CellComment | string): HTMLElement {
    const card = this.#place.ownerDocument.createElement("div");
    card.className = "ooxml-comment-card";
    card.style.cssText = `position:static;width:${CARD_WIDTH}px;max-height:240px;overflow:auto;cursor:auto;box-shadow:0 2px 12px rgb(0 0 0 / 0.25)`;
    if (typeof told === "string") {
      card.role = "tooltip";
      Object.assign(card.style, {
        width: "fit-content",
        maxWidth: `${CARD_WIDTH}px`,
        borderInlineStartWidth: "1px",
        whiteSpace: "pre-wrap",
        overflowWrap: "anywhere",
      });
      card.textContent = told;
      return card;
    }
    const { messages } = told;
    card.role = "note";
    card.style.setProperty(
      "--ooxml-comment-author-accent",
      authorAccentColour(messages[0]?.author),
    );
    card.append(...messages.map((message) => buildCommentMessage(card.ownerDocument, message)));
    return card;
  }

  #pointAt(place: CellAddress | undefined): void {
    const shown = this.#hooks.shown();
    const isSamePlace =
      place === this.#pointedAt || (place && this.#pointedAt && isSame(place, this.#pointedAt));
    if (isSamePlace && shown?.sheet === this.#pointedSheet) return;
    this.#pointedAt = place;
    this.#pointedSheet = shown?.sheet;
    const seen = place && this.#seenAt(place);
    this.#cellLink = seen && shown?.links.at(seen);
    this.#cutText = seen && shown && textOfCutCell(shown.sheet, shown.cells, seen);
    this.#showLink();
    this.update();
  }

  #showLink(drawn?: DrawnHint): void {
    const link = drawn ? drawn.link : this.#cellLink;
    const { host } = this.#surface;
    host.style.cursor = link && link.kind !== "closed" ? "pointer" : "";
    host.title = link?.tip ?? (drawn ? undefined : this.#cutText) ?? "";
  }

  #seenAt(place: CellAddress): CellAddress {
    const shown = this.#hooks.shown();
    return shown ? cellSeenAt(shown.sheet, shown.cells, place) : place;
  }

  #follow(place: CellAddress): void {
    const shown = this.#hooks.shown();
    if (!shown) return;
    const corner = cornerOf(shown.sheet, place);
    const link = shown.links.at(corner);
    const cell = cellsOfRow(shown.sheet, corner.row).get(corner.col);
    const words = cell ? textOfCell(shown.sheet, shown.cells, cell, corner) : "";
    if (link) this.#hooks.onFollow(link, words);
  }

  /** The first one of merged cells. */
  #cellAt(event: MouseEvent): CellAddress | undefined {
    const sheet = this.#hooks.shown()?.sheet;
    const { x, y } = this.#surface.pointOf(event);
    const place = sheet && placeInWindow(sheet, this.#surface.window, x, y);
    return place && cornerOf(sheet, place);
  }
}

/**
 * Beside the cell, or below or above it where a narrow view has no room. They touch: on the way to
 * the card nobody points at another cell.
 */
function placeOfCard(cell: DOMRect, height: number, host: HTMLElement): SurfacePoint {
  const { left, right, top } = cell;
  const fitsBehind = right + CARD_WIDTH <= host.clientWidth;
  if (!fitsBehind && left < CARD_WIDTH) return placeBelow(cell, height, host);
  const x = fitsBehind ? right : left - CARD_WIDTH;
  return { x, y: Math.max(0, Math.min(top, host.clientHeight - height)) };
}

function placeBelow(
  { left, top, bottom }: DOMRect,
  height: number,
  { clientWidth, clientHeight }: HTMLElement,
): SurfacePoint {
  const x = Math.max(0, Math.min(left, clientWidth - CARD_WIDTH));
  return { x, y: bottom + height <= clientHeight ? bottom : Math.max(0, top - height) };
}

function commentAt(sheet: OpenSheet, place: CellAddress): CellComment | undefined {
  const corner = cornerOf(sheet, place);
  return sheet.worksheet.comments?.find((comment) => isSame(comment, corner));
}

function isSame(one: CellAddress, other: CellAddress): boolean {
  return one.row === other.row && one.col === other.col;
}
