// Writes what viewers ask about a page; see `readSentPage`.

import type { LaidOutPage, PageLayer } from "../layout/laid-out-page.ts";
import { commentAreas } from "../paint/comment-areas.ts";
import { collectElements } from "../paint/page-elements.ts";
import { collectPageRuns, collectPageText, type PageRun } from "../paint/page-runs.ts";
import type { PageVisitor } from "../paint/page-visitor.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type { SentPage, SentRecord, SentRun, SentWords } from "./page-record.ts";

/**
 * Comments go as pairs, since JSON would write a map as an empty object; `readSentPage` makes a
 * map of them again.
 */
export function sendPage(page: LaidOutPage, anchors: CommentAnchors): SentPage {
  const elements = collectElements(page);
  const comments = [...commentAreas(page, anchors)];
  const { runs, pictures } = collectPageText(page);
  return new PageWriter().write(runs, { pictures, elements, comments });
}

/** The header, the text with its notes, and the footer. */
export type SentText = readonly [SentPage, SentPage, SentPage];

/** Searches look at thousands of pages, and get no places but those of what is cut off. */
export function sendText(page: LaidOutPage, unplaced?: PageVisitor["unplaced"]): SentText {
  // Each of the three parts has its own writer, so places count from 0 in each and one can be read
  // without the others.
  const write = (...layers: readonly PageLayer[]) => {
    const roots = page.roots.filter(({ layer }) => layers.includes(layer));
    const runs = collectPageRuns({ ...page, roots }, false, unplaced);
    return new PageWriter(false).write(runs, { pictures: [], elements: [], comments: [] });
  };
  return [write("background", "header"), write("body", "notes"), write("footer")];
}

/**
 * For one `write` only: letters and places add up, and a second would carry along those of the
 * first.
 */
class PageWriter {
  readonly #isPlaced: boolean;
  readonly #letters: number[] = [];
  readonly #paragraphs = new Places<PageRun["paragraph"]>();
  readonly #fonts = new Places<string>();
  readonly #transforms = new Places<PageRun["pointToPage"]>();

  constructor(isPlaced = true) {
    this.#isPlaced = isPlaced;
  }

  write(
    runs: readonly PageRun[],
    rest: Pick<SentRecord, "pictures" | "elements" | "comments">,
  ): SentPage {
    // Comes before the lists are read: writing the runs is what fills them, and `list` copies what
    // is there at that moment.
    const sent = this.#isPlaced ? runs.map((run) => this.#run(run)) : this.#words(runs);
    const paragraphs = this.#paragraphs.list;
    // Without places a paragraph keeps four members. That `parts` is missing tells the reader to
    // fill in the rest.
    const record: SentRecord = {
      paragraphs: this.#isPlaced
        ? paragraphs
        : paragraphs.map(({ id, source, layer, isRepeated }) => ({
            id,
            source,
            layer,
            isRepeated,
          })),
      fonts: this.#fonts.list,
      transforms: this.#transforms.list,
      runs: sent,
      ...rest,
    };
    // A letter takes 20 bytes, five numbers of four. The reader counts them off run by run, so
    // they have to come in the order of the runs.
    return { record: JSON.stringify(record), letters: new Float32Array(this.#letters).buffer };
  }

  /**
   * Joins neighbouring runs of a paragraph up to the end of a line: `a`, `b` that ends its line,
   * and `c` become one entry with the texts `a` and `b` and `endsLine`, and another with `c`.
   */
  #words(runs: readonly PageRun[]): readonly (SentRun | SentWords)[] {
    const sent: (SentRun | SentWords)[] = [];
    let words: SentWords | undefined;
    for (const run of runs) {
      // These go whole, and end the group, so that the order of the runs is kept.
      if (run.visibleBounds || run.change || run.isNoteNumber) {
        words = undefined;
        sent.push(this.#run(run));
        continue;
      }
      const paragraph = this.#paragraphs.placeOf(run.paragraph);
      if (words?.paragraph !== paragraph) {
        words = { paragraph, texts: [] };
        sent.push(words);
      }
      words.texts.push(run.text);
      if (!run.endsLine) continue;
      // The group is the last entry here, as any other entry ends it. The mark is for its last
      // text alone, hence a new group after it.
      sent[sent.length - 1] = { ...words, endsLine: true };
      words = undefined;
    }
    return sent;
  }

  #run(run: PageRun): SentRun {
    const paragraph = this.#paragraphs.placeOf(run.paragraph);
    const boxes = run.clusterBoxes;
    // The first box answers for all; a run without boxes is written as 0 letters.
    const standsAcross = boxes[0]?.crossPt !== undefined;
    if (!standsAcross) {
      for (const { start, end, xPt, widthPt, rtl } of boxes)
        this.#letters.push(start, end, xPt, widthPt, rtl ? 1 : 0);
    }
    // One literal with all its members is made several times faster than a copy.
    return {
      text: run.text,
      letterSpacingPt: run.letterSpacingPt,
      scaleX: run.scaleX,
      kerning: run.kerning,
      direction: run.direction,
      bounds: run.bounds,
      textBounds: run.textBounds,
      visibleBounds: run.visibleBounds,
      hyperlink: run.hyperlink,
      change: run.change,
      endsLine: run.endsLine,
      isNoteNumber: run.isNoteNumber,
      isLabel: run.isLabel,
      sourceRunIndex: run.sourceRunIndex,
      paragraph,
      font: this.#fonts.placeOf(run.font),
      pointToPage: this.#transforms.placeOf(run.pointToPage),
      clusterBoxes: standsAcross ? boxes : boxes.length,
    };
  }
}

/** Each value once, in the order in which they come. */
class Places<Value> {
  readonly #places = new Map<Value, number>();

  get list(): readonly Value[] {
    return [...this.#places.keys()];
  }

  placeOf(value: Value): number {
    // The size is read before the value goes in, so the first gets 0. Objects count as the same
    // only by identity: two transforms with equal numbers in separate objects get two places.
    const place = this.#places.get(value) ?? this.#places.size;
    this.#places.set(value, place);
    return place;
  }
}
