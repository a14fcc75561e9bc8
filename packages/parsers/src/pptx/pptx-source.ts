// A .pptx as its viewer reads it: the facts of the deck, and then its slides in order.

import { everySign } from "@orvane/core/fonts/document-font";
import type { SignSet } from "@orvane/core/fonts/tables/lean-font";
import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import type { OfficeParts } from "../package/office-package.ts";
import { findWrittenSigns } from "../package/written-signs.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { readBootstrap } from "./deck-bootstrap.ts";
import { DeckFile } from "./deck-file.ts";
import { readEmbeddedFont } from "./embedded-fonts.ts";
import { readSlide } from "./slide.ts";

export class PptxSource implements DocumentSource<DeckBootstrap, number, Slide> {
  readonly #deck: DeckFile;
  #signs: ReadonlySet<number> | undefined;

  readonly file: OfficeParts;

  constructor(file: OfficeParts) {
    this.file = file;
    this.#deck = new DeckFile(file);
  }

  get slideCount(): number {
    return this.#deck.slides.length;
  }

  readFrame(): DeckBootstrap {
    return readBootstrap(this.#deck);
  }

  *readPieces(firstSlide: number): Generator<Slide> {
    for (let index = firstSlide; index < this.#deck.slides.length; index++) {
      // A slide may cost as much as a whole operation.
      this.file.beginOperation();
      yield readSlide(this.#deck, index);
    }
  }

  readFont(part: string): Uint8Array<ArrayBuffer> {
    return readEmbeddedFont(this.file.read(part));
  }

  writtenSigns(): SignSet {
    // Older decks have no texts that could be looked through without reading their slides.
    if ([...this.file.partNames].length === 0) return everySign;
    this.#signs ??= findWrittenSigns(this.file);
    return this.#signs;
  }
}
