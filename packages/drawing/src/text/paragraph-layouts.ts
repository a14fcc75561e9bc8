// Breaking paragraphs into lines is what costs most, and a text body is often laid out
// several times: without metrics, ever smaller, or first to be measured and then to be
// painted. Lines that were found once are kept here.

import type { SlideParagraph } from "@orvane/core/models/slide";
import { type LineFrame, layoutParagraphLines, type ParagraphLine } from "./paragraph-lines.ts";
import type { ParagraphLook, TextSetting } from "./text-setting.ts";

type Lines = readonly ParagraphLine[];

/** What several calls may keep together, in lines, segments and characters. */
const SHARED_LIMIT = 65_536;

/** Lines of many text bodies, from when they are measured until they are painted. */
export class SharedParagraphLayouts {
  readonly #layouts = new Map<SlideParagraph, Map<string, Lines>>();
  #load = 0;

  get(paragraph: SlideParagraph, key: string): Lines | undefined {
    return this.#layouts.get(paragraph)?.get(key);
  }

  add(paragraph: SlideParagraph, key: string, lines: Lines): void {
    const load = loadOf(lines);
    if (this.#load + load > SHARED_LIMIT) return;
    this.#load += load;
    const own = this.#layouts.get(paragraph) ?? new Map<string, Lines>();
    this.#layouts.set(paragraph, own.set(key, lines));
  }

  evict(paragraphs: readonly SlideParagraph[]): void {
    for (const paragraph of paragraphs) {
      for (const lines of this.#layouts.get(paragraph)?.values() ?? []) this.#load -= loadOf(lines);
      this.#layouts.delete(paragraph);
    }
  }
}

function loadOf(lines: Lines): number {
  let load = lines.length;
  for (const { segments } of lines) {
    for (const segment of segments) load += 1 + (segment.kind === "text" ? segment.text.length : 0);
  }
  return load;
}

/** The lines of one text body. */
export class ParagraphLayouts {
  readonly #own = new Map<SlideParagraph, Lines>();
  #fontScale: number | undefined;

  readonly #shared: SharedParagraphLayouts | undefined;

  constructor(shared?: SharedParagraphLayouts) {
    this.#shared = shared;
  }

  /** Everything but the text's size must stay the same from call to call. */
  linesOf(
    paragraph: SlideParagraph,
    look: ParagraphLook,
    frame: LineFrame,
    setting: TextSetting,
  ): Lines {
    if (setting.fontScale !== this.#fontScale) {
      this.#own.clear();
      this.#fontScale = setting.fontScale;
    }
    let lines = this.#own.get(paragraph);
    if (!lines) {
      const key = this.#shared ? layoutKey(look, frame, setting) : "";
      lines = this.#shared?.get(paragraph, key);
      if (!lines) {
        lines = layoutParagraphLines(paragraph, look, frame, setting);
        this.#shared?.add(paragraph, key, lines);
      }
      this.#own.set(paragraph, lines);
    }
    return lines;
  }
}

function layoutKey(
  look: ParagraphLook,
  frame: LineFrame,
  { scale, fontScale, slideNumber }: TextSetting,
): string {
  return [...Object.values(look), ...Object.values(frame), scale, fontScale, slideNumber].join("|");
}
