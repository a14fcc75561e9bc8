// Writes what viewers ask about a page; see `readSentPage`.

import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { commentAreas } from "../paint/comment-areas.ts";
import { collectElements } from "../paint/page-elements.ts";
import { collectPageRuns, collectPageText, type PageRun } from "../paint/page-runs.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type { SentPage, SentRecord, SentRun, SentWords } from "./page-record.ts";

export function sendPage(page: LaidOutPage, anchors: CommentAnchors): SentPage {
  const elements = collectElements(page);
  const comments = [...commentAreas(page, anchors)];
  const { runs, pictures } = collectPageText(page);
  return new PageWriter().write(runs, { pictures, elements, comments });
}

/** Searches look at thousands of pages, and get no places but those of what is cut off. */
export function sendText(page: LaidOutPage): SentPage {
  const writer = new PageWriter((run) => run.visibleBounds !== undefined);
  return writer.write(collectPageRuns(page, false), { pictures: [], elements: [], comments: [] });
}

class PageWriter {
  readonly #isPlaced: (run: PageRun) => boolean;
  readonly #letters: number[] = [];
  readonly #paragraphs = new Places<PageRun["paragraph"]>();
  readonly #fonts = new Places<string>();
  readonly #transforms = new Places<PageRun["pointToPage"]>();

  constructor(isPlaced: (run: PageRun) => boolean = () => true) {
    this.#isPlaced = isPlaced;
  }

  write(
    runs: readonly PageRun[],
    rest: Pick<SentRecord, "pictures" | "elements" | "comments">,
  ): SentPage {
    const sent = runs.map((run) => this.#run(run));
    const record: SentRecord = {
      paragraphs: this.#paragraphs.list,
      fonts: this.#fonts.list,
      transforms: this.#transforms.list,
      runs: sent,
      ...rest,
    };
    return { record: JSON.stringify(record), letters: new Float32Array(this.#letters).buffer };
  }

  #run(run: PageRun): SentRun | SentWords {
    const paragraph = this.#paragraphs.placeOf(run.paragraph);
    if (!this.#isPlaced(run)) return { text: run.text, paragraph, endsLine: run.endsLine };
    const boxes = run.clusterBoxes;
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
      endsLine: run.endsLine,
      sourceRunIndex: run.sourceRunIndex,
      paragraph,
      font: this.#fonts.placeOf(run.font),
      pointToPage: this.#transforms.placeOf(run.pointToPage),
      letters: standsAcross ? boxes : boxes.length,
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
    const place = this.#places.get(value) ?? this.#places.size;
    this.#places.set(value, place);
    return place;
  }
}
