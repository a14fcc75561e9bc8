// Words that are to be in a draft, and aren't yet, as their conversation was left before it came. Each piece is
// kept by itself until the draft of its conversation has it. All windows know of all pieces:
// whichever comes first adds one while the others wait. If the page ends before that, the next page
// does it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { OwnTexts } from "../../data/typed-texts.ts";
import type { DraftPlace } from "./draft-content.ts";
import type { DraftKeeper } from "./draft-keeper.ts";

const FOLDER = "typed ahead/";
const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

interface WaitingWordsOptions {
  readonly texts: OwnTexts;
  readonly drafts: Pick<DraftKeeper, "change">;
  /** Resolves when a composer that is open has them, too. */
  readonly isShown: (convStreamId: ConvStreamId, words: string) => Promise<void>;
}

/**
 * The time comes first, so that pieces are added in the order in which they were written. Two
 * windows may write in the same moment.
 */
const pieceFor = ({ workspaceId, convStreamId }: DraftPlace) =>
  `${FOLDER}${Date.now()}-${crypto.randomUUID()}/${workspaceId} ${convStreamId}`;

function placeOf(piece: string): DraftPlace {
  const [workspaceId = "", convStreamId = ""] = piece.split("/").slice(2).join("/").split(" ");
  return { workspaceId, convStreamId };
}

export class WaitingWords {
  readonly #options: WaitingWordsOptions;
  readonly #pieces = new Map<ConvStreamId, string[]>();
  readonly #adding = new Set<ConvStreamId>();
  #isEnded = false;

  constructor(options: WaitingWordsOptions) {
    this.#options = options;
    for (const piece of options.texts.places(FOLDER)) this.#take(piece);
  }

  /** Nobody may type into this draft meanwhile. */
  isAddingTo(convStreamId: ConvStreamId): boolean {
    return this.#adding.has(convStreamId);
  }

  add(place: DraftPlace, words: string): void {
    const piece = pieceFor(place);
    this.#options.texts.keep(piece, { words });
    this.#take(piece);
  }

  end(): void {
    this.#isEnded = true;
  }

  #take(piece: string): void {
    const { convStreamId } = placeOf(piece);
    const before = this.#pieces.get(convStreamId);
    if (before) {
      before.push(piece);
      return;
    }
    const pieces = [piece];
    this.#pieces.set(convStreamId, pieces);
    void this.#addAll(convStreamId, pieces);
  }

  async #addAll(convStreamId: ConvStreamId, pieces: string[]): Promise<void> {
    let retryMs = FIRST_RETRY_MS;
    for (let [piece] = pieces; piece && !this.#isEnded; [piece] = pieces) {
      const next = piece;
      this.#adding.add(convStreamId);
      const isDone = await navigator.locks.request(`draft ${convStreamId}`, () => this.#give(next));
      this.#adding.delete(convStreamId);
      if (isDone) {
        pieces.shift();
        continue;
      }
      await new Promise((resolve) => setTimeout(resolve, retryMs));
      retryMs = Math.min(retryMs * 2, LONGEST_RETRY_MS);
    }
    this.#pieces.delete(convStreamId);
  }

  /** Answers whether nothing is left to do for it. */
  async #give(piece: string): Promise<boolean> {
    const { texts, drafts, isShown } = this.#options;
    const isKept = await texts.isKept(piece);
    if (!isKept) return isKept === false;
    const place = placeOf(piece);
    const { words = "" } = texts.read(piece) as { readonly words?: string };
    const isSaved = await drafts.change(place, (draft) => ({
      ...draft,
      text: draft.text + words,
    }));
    if (!isSaved) return false;
    texts.keep(piece, {});
    await Promise.all([texts.flush(piece), isShown(place.convStreamId, words)]);
    return true;
  }
}
