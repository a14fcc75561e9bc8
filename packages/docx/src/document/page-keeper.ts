// The pages of a document. The longest would fill the memory: of some of their pages only the
// size and the place in the text are kept, and these are laid out again when they are asked for.

import { isEqual } from "es-toolkit/predicate";
import type { FreshPage, LaidOutPage, PageLayer, StayingPage } from "../layout/laid-out-page.ts";
import { commentAreas } from "../paint/comment-areas.ts";
import { walkPage } from "../paint/walk-page.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type { PageFacts } from "./document-calls.ts";
import { type SentText, sendText } from "./send-page.ts";

/** The browser ends views that take too much. */
const MOST_LINES = {
  /** Those of some 300 pages, each of which takes a tenth of a megabyte. */
  unopened: 15_000,
  /** Once the letters of a page have their places, it takes three times as much. */
  opened: 2000,
};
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

interface KeptPage extends Pick<KeptText, "layOutBands"> {
  readonly page: LaidOutPage;
  readonly lines: number;
}

/** Without placing any of them, which would make the page larger. */
function linesOf(page: LaidOutPage): number {
  let count = 1;
  walkPage(page, {
    wants: ({ lines }) => {
      count += lines.length;
      return false;
    },
  });
  return count;
}

/** A later pass keeps a page only where its text has the same room between the new bands. */
function shownPage({ page, layOutBands }: KeptPage): LaidOutPage {
  if (!layOutBands) return page;
  const bands = layOutBands().roots;
  const of = (roots: LaidOutPage["roots"], isWanted: (layer: PageLayer) => boolean) =>
    roots.filter(({ layer }) => isWanted(layer));
  const roots = [
    ...of(bands, (layer) => layer === "header"),
    ...of(page.roots, (layer) => layer !== "header" && layer !== "footer"),
    ...of(bands, (layer) => layer === "footer"),
  ];
  return { ...page, roots };
}

/** The latest stand last. */
class KeptPages {
  readonly #pages = new Map<StoredPage, KeptPage>();
  /** How often each is here: those that a later pass keeps are, until the document is whole. */
  readonly #uses = new Map<LaidOutPage, number>();
  readonly #mostLines: number;
  #lines = 0;

  constructor(mostLines: number) {
    this.#mostLines = mostLines;
  }

  get hasRoom(): boolean {
    return this.#lines < this.#mostLines;
  }

  get(stored: StoredPage): KeptPage | undefined {
    return this.#pages.get(stored);
  }

  get all(): readonly StoredPage[] {
    return [...this.#pages.keys()];
  }

  add(stored: StoredPage, kept: KeptPage): void {
    this.#pages.set(stored, kept);
    const uses = this.#uses.get(kept.page) ?? 0;
    this.#uses.set(kept.page, uses + 1);
    if (uses === 0) this.#lines += kept.lines;
  }

  take(stored: StoredPage): KeptPage | undefined {
    const kept = this.#pages.get(stored);
    if (!kept) return undefined;
    this.#pages.delete(stored);
    const uses = this.#uses.get(kept.page)! - 1;
    if (uses > 0) this.#uses.set(kept.page, uses);
    else {
      this.#uses.delete(kept.page);
      this.#lines -= kept.lines;
    }
    return kept;
  }

  /** The latest stays, however long it is. */
  forgetOldest(): void {
    for (const stored of this.#pages.keys()) {
      if (this.#lines <= this.#mostLines || this.#pages.size === 1) return;
      this.take(stored);
    }
  }

  keepOnly(pages: ReadonlySet<StoredPage>): void {
    for (const stored of this.#pages.keys()) if (!pages.has(stored)) this.take(stored);
  }
}

export class PageKeeper {
  readonly #unopened: KeptPages;
  readonly #opened: KeptPages;
  /** Searches read every page. Without this, each of them would be laid out again. */
  readonly #texts = new Map<StoredPage, KeptText>();
  #textLength = 0;
  /** Pages of the layout before this one, which are shown until it has some of its own. */
  #former: StoredPage[] = [];
  readonly #commentAnchors: () => CommentAnchors;

  constructor(commentAnchors: () => CommentAnchors, mostLines = MOST_LINES) {
    this.#commentAnchors = commentAnchors;
    this.#unopened = new KeptPages(mostLines.unopened);
    this.#opened = new KeptPages(mostLines.opened);
  }

  /** Pages that are there already make room for those that are to come. */
  beginLayout(): void {
    this.#former = [...this.#unopened.all];
  }

  /** A page that is shown already stays as it is, unless it would look different. */
  store({ page, bookmarks, layOutAgain }: FreshPage, shown?: StoredPage): StoredPage {
    const { widthPt, heightPt } = page;
    const anchors = this.#commentAnchors();
    if (shown && anchors.size === 0) {
      const known = [this.#keptOf(shown)?.page, shown.bookmarks];
      if (isEqual(known, [page, bookmarks])) return shown;
    }
    const comments = [...commentAreas(page, anchors).keys()];
    const stored: StoredPage = { widthPt, heightPt, bookmarks, comments, layOutAgain };
    while (!this.#unopened.hasRoom && this.#former.length > 0)
      this.#unopened.take(this.#former.pop()!);
    if (this.#unopened.hasRoom) this.#unopened.add(stored, { page, lines: linesOf(page) });
    if (this.#textLength < MOST_TEXT) this.#keepReadable(stored, page);
    return stored;
  }

  #keptOf(stored: StoredPage): KeptPage | undefined {
    return this.#unopened.get(stored) ?? this.#opened.get(stored);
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
    const kept = this.#keptOf(stored);
    if (kept && layOutBands) this.#unopened.add(changed, { ...kept, layOutBands });
    const text = this.#texts.get(stored);
    if (text) this.#keepText(changed, { ...text, layOutBands });
    return changed;
  }

  readText(stored: StoredPage): SentText {
    const text = this.#texts.get(stored);
    if (!text) {
      // Reading it gives its letters their places.
      const kept = this.#unopened.take(stored) ?? this.#opened.get(stored);
      return sendText(kept ? shownPage(kept) : stored.layOutAgain());
    }
    const { sent, layOutBands } = text;
    const [header, , footer] = layOutBands ? sendText(layOutBands()) : sent;
    return [header, sent[1], footer];
  }

  /** The same record, as long as it is kept. */
  open(stored: StoredPage): LaidOutPage {
    const kept = this.#unopened.take(stored) ?? this.#opened.take(stored);
    const page = kept ? shownPage(kept) : stored.layOutAgain();
    this.#opened.add(stored, { page, lines: kept?.lines ?? linesOf(page) });
    this.#opened.forgetOldest();
    return page;
  }

  /** An earlier pass over the document has shown others. */
  keepOnly(pages: readonly StoredPage[]): void {
    const shown = new Set(pages);
    this.#former = [];
    this.#unopened.keepOnly(shown);
    this.#opened.keepOnly(shown);
    for (const [stored, text] of [...this.#texts]) {
      if (shown.has(stored)) continue;
      this.#texts.delete(stored);
      this.#textLength -= lengthOf(text);
    }
  }
}
