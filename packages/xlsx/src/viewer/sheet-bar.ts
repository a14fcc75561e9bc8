// The bar below the cells: a tab for each sheet, and the zoom. Above them stands what is to be
// said about the sheet, in as many lines as a narrow window needs.

import type { SheetRef } from "@orvane/core/models/workbook";
import type { FrameColors } from "../paint/paint-sheet.ts";
import { hasTab } from "../workbook/xlsx-workbook.ts";

export interface SheetBarHooks {
  readonly showZoomSlider: boolean;
  readonly zoomLabel: string;
  /**
   * The index counts all sheets, those without a tab too. byPointer is false for a click that
   * comes from the keyboard or from code.
   */
  onSheet(index: number, byPointer: boolean): void;
  onZoom(zoom: number): void;
}

/**
 * The bounds are the ends of the slider, which runs from -2 to 2 in powers of two: 2 ** -2 is 0.25
 * and 2 ** 2 is 4. Change one and the other has to follow.
 */
export const LEAST_ZOOM = 0.25;
export const MOST_ZOOM = 4;

export class SheetBar {
  readonly element: HTMLElement;
  readonly #hooks: SheetBarHooks;
  readonly #controls: HTMLElement;
  readonly #tabList: HTMLElement;
  #sheets: readonly SheetRef[] = [];
  /** The tab of each sheet, by the sheet's place. */
  #tabs: ReadonlyMap<number, HTMLElement> = new Map();
  readonly #note: HTMLElement;
  readonly #slider: HTMLInputElement;
  readonly #label: HTMLElement;

  constructor(document: Document, hooks: SheetBarHooks) {
    this.#hooks = hooks;
    this.element = document.createElement("div");
    this.element.style.cssText = "flex:none;border-top:1px solid;font:13px system-ui,sans-serif";
    const controls = document.createElement("div");
    controls.style.cssText = "display:flex;align-items:center;gap:12px;height:36px;padding:0 12px";
    this.#tabList = document.createElement("div");
    this.#tabList.role = "tablist";
    this.#tabList.style.cssText =
      "display:flex;flex:1;gap:2px;min-width:0;overflow-x:auto;height:100%";
    this.#tabList.addEventListener("keydown", (event) => this.#onTabKey(event));
    this.#note = document.createElement("div");
    this.#note.role = "status";
    this.#slider = document.createElement("input");
    // Equal ways on the slider zoom by equal factors.
    Object.assign(this.#slider, { type: "range", min: "-2", max: "2", step: "0.01", value: "0" });
    this.#slider.ariaLabel = hooks.zoomLabel;
    this.#slider.style.width = "110px";
    // Only the hook hears of the new zoom: at 1 it gets 2, at -1 it gets 0.5. The label stays as
    // it was until showZoom is called.
    this.#slider.addEventListener("input", () => hooks.onZoom(2 ** Number(this.#slider.value)));
    this.#label = document.createElement("span");
    this.#label.style.cssText = "min-width:40px;text-align:right;font-variant-numeric:tabular-nums";
    controls.append(this.#tabList);
    // Slider and label exist even when they are left out of the bar, so showZoom can write to them
    // without asking.
    if (hooks.showZoomSlider) controls.append(this.#slider, this.#label);
    this.#controls = controls;
    this.element.append(this.#note, controls);
    this.showZoom(1);
  }

  addTool(button: HTMLElement): void {
    this.#controls.append(button);
  }

  showColors({ ground, line, text, picked }: FrameColors): void {
    const { style } = this.element;
    Object.assign(style, { background: ground, borderColor: line, color: text });
    style.accentColor = picked;
    // The active tab takes its upper border from this property, so new colors reach it without
    // another showSheets.
    style.setProperty("--picked", picked);
  }

  showZoom(zoom: number): void {
    // The inverse of what the input listener does. The slider rounds to its step, so a zoom of 1.5
    // puts it at 0.58, while the label is worked out from the zoom itself and says 150%. Setting
    // the value from code fires no input event, so onZoom isn't called back.
    this.#slider.value = String(Math.log2(zoom));
    this.#label.textContent = `${Math.round(zoom * 100)}%`;
    // Without this, a screen reader would read out the bare exponent, such as 0 for 100%.
    this.#slider.ariaValueText = this.#label.textContent;
  }

  /** Shows a note about the sheet in sight. */
  showNote(text: string): void {
    this.#note.textContent = text;
    // An empty text clears the padding too, so that no blank strip is left above the tabs.
    this.#note.style.padding = text && "6px 12px 0";
  }

  /** Hidden sheets have no tab. */
  showSheets(sheets: readonly SheetRef[], active: number): void {
    // The tab that has the focus keeps it.
    if (sheets !== this.#sheets) this.#addTabs(sheets);
    for (const [index, tab] of this.#tabs) {
      const isActive = index === active;
      tab.ariaSelected = String(isActive);
      // One step leads to the tabs and past them. Arrows move among them.
      tab.tabIndex = isActive ? 0 : -1;
      Object.assign(tab.style, isActive ? activeTab : otherTab);
      if (isActive) tab.scrollIntoView({ block: "nearest" });
    }
  }

  /** Goes to the sheet that stands beside the one in sight. */
  showBeside(step: 1 | -1): void {
    this.#besideActive(step)?.click();
  }

  #onTabKey({ key }: KeyboardEvent): void {
    const next =
      key === "ArrowRight"
        ? this.#besideActive(1)
        : key === "ArrowLeft"
          ? this.#besideActive(-1)
          : undefined;
    // The focus moves by itself, as click() doesn't take it along. The click then runs the same
    // listener as a pointer would, but with a detail of 0.
    next?.focus();
    next?.click();
  }

  #besideActive(step: 1 | -1): HTMLElement | undefined {
    const tabs = [...this.#tabs.values()];
    // Past either end there is no tab, and nothing happens: from the first, a step of -1 reads
    // tabs[-1], which is undefined. If no tab is selected, findIndex gives -1, so a step of 1
    // leads to the first tab.
    return tabs[tabs.findIndex(({ ariaSelected }) => ariaSelected === "true") + step];
  }

  #addTabs(sheets: readonly SheetRef[]): void {
    // The index is taken before hidden sheets drop out. If the second of three has no tab, the
    // keys are 0 and 2, which is what onSheet and the active index of showSheets go by.
    const tabs = sheets.flatMap((sheet, index) => {
      if (!hasTab(sheet)) return [];
      const tab = this.element.ownerDocument.createElement("button");
      Object.assign(tab, { type: "button", role: "tab", textContent: sheet.name });
      tab.style.cssText =
        "flex:none;max-width:220px;padding:0 14px;overflow:hidden;text-overflow:ellipsis;" +
        "white-space:nowrap;border:0;border-top:2px solid;color:inherit;font:inherit;cursor:pointer;" +
        "outline-offset:-2px";
      tab.addEventListener("click", ({ detail }) => this.#hooks.onSheet(index, detail > 0));
      return [[index, tab] as const];
    });
    this.#sheets = sheets;
    this.#tabs = new Map(tabs);
    this.#tabList.replaceChildren(...this.#tabs.values());
  }
}

/**
 * Both styles set the same three properties, so that either one fully replaces the other on a tab
 * that is kept.
 */
const activeTab = {
  background: "color-mix(in srgb, currentcolor 12%, transparent)",
  borderTopColor: "var(--picked)",
  fontWeight: "600",
};
const otherTab = { background: "none", borderTopColor: "transparent", fontWeight: "inherit" };
