// The pages of a document. Long ones would fill the memory: of their later pages only the
// size and the place in the text are kept, and a page is laid out again when it is asked for.

import { forgetOldest } from "@orvane/core/forget-oldest";
import { isEqual } from "es-toolkit/predicate";
import type { FreshPage, LaidOutPage, StayingPage } from "../layout/laid-out-page.ts";
import { commentAreas } from "../paint/comment-areas.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type { PageFacts } from "./document-calls.ts";
import { type SentText, sendText } from "./send-page.ts";

/**
 * A page takes more than a megabyte, and four times as much by the time the browser tidies up.
 * It ends views that take too much.
 */
const MOST_KEPT = 16;
/** Characters as they are kept: those of some two thousand pages. */
const MOST_TEXT = 2e7;

export interface StoredPage extends PageFacts {
  layOutAgain(): LaidOutPage;
}

interface KeptText {
  readonly sent: SentText;
  /** Its header or footer shows something else by now. */
  readonly layOutBands?: StayingPage["layOutBands"];
}

function lengthOf({ sent }: KeptText): number {
  return sent.reduce((sum, { record }) => sum + record.length, 0);
}

export class PageKeeper {
  /** The one that was opened last stands last. */
  readonly #kept = new Map<StoredPage, LaidOutPage>();
  /** Searches read every page. Without this, each of them would be laid out again. */
  readonly #texts = new Map<StoredPage, KeptText>();
  #textLength = 0;
  readonly #commentAnchors: () => CommentAnchors;
  readonly #mostKept: number;

  constructor(commentAnchors: () => CommentAnchors, mostKept = MOST_KEPT) {
    this.#commentAnchors = commentAnchors;
    this.#mostKept = mostKept;
  }

  /** A page that is shown already stays as it is, unless it would look different. */
  store({ page, bookmarks, layOutAgain }: FreshPage, shown?: StoredPage): StoredPage {
    const { pageIndex, widthPt, heightPt } = page;
    const anchors = this.#commentAnchors();
    if (shown && anchors.size === 0) {
      const known = [this.#kept.get(shown), shown.bookmarks];
      if (isEqual(known, [page, bookmarks])) return shown;
    }
    const comments = [...commentAreas(page, anchors).keys()];
    const stored: StoredPage = { widthPt, heightPt, bookmarks, comments, layOutAgain };
    if (pageIndex < this.#mostKept) this.#kept.set(stored, page);
    if (this.#textLength < MOST_TEXT) this.#keepReadable(stored, page);
    return stored;
  }

  /** Lines that are read from the right take longer to place than to lay out: these can wait. */
  #keepReadable(stored: StoredPage, page: LaidOutPage): void {
    let isWhole = true;
    const sent = sendText(page, () => {
      isWhole = false;
    });
    if (isWhole) this.#keepText(stored, { sent });
  }

  #keepText(stored: StoredPage, text: KeptText): void {
    this.#texts.set(stored, text);
    this.#textLength += lengthOf(text);
  }

  keep(stored: StoredPage, { layOutAgain, layOutBands }: StayingPage): StoredPage {
    if (!layOutAgain) return stored;
    const changed: StoredPage = { ...stored, layOutAgain };
    const text = this.#texts.get(stored);
    if (text) this.#keepText(changed, { ...text, layOutBands });
    return changed;
  }

  readText(stored: StoredPage): SentText {
    const text = this.#texts.get(stored);
    if (!text) return sendText(this.#kept.get(stored) ?? stored.layOutAgain());
    const { sent, layOutBands } = text;
    const [header, , footer] = layOutBands ? sendText(layOutBands()) : sent;
    return [header, sent[1], footer];
  }

  /** The same record, as long as it is kept. */
  open(stored: StoredPage): LaidOutPage {
    const page = this.#kept.get(stored) ?? stored.layOutAgain();
    this.#kept.delete(stored);
    this.#kept.set(stored, page);
    forgetOldest(this.#kept, this.#mostKept);
    return page;
  }

  /** An earlier pass over the document has shown others. */
  keepOnly(pages: readonly StoredPage[]): void {
    const shown = new Set(pages);
    for (const stored of [...this.#kept.keys()]) if (!shown.has(stored)) this.#kept.delete(stored);
    for (const [stored, text] of [...this.#texts]) {
      if (shown.has(stored)) continue;
      this.#texts.delete(stored);
      this.#textLength -= lengthOf(text);
    }
  }
}
