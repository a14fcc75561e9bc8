// An opened .pptx as the parse worker drives it. Records leave as UTF-8 JSON, which also
// drops members without a value. A slide that does not fit into the credit of its pull
// is kept, so that the same one comes with the next pull.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { callArchive, encodeRecord, insufficientCredit } from "../package/archive-call.ts";
import { OfficePackage } from "../package/office-package.ts";
import { type ArchiveLimits, packageLimits } from "../package/parser-limits.ts";
import { findWrittenSigns } from "../package/written-signs.ts";
import { readBootstrap } from "./deck-bootstrap.ts";
import { DeckFile } from "./deck-file.ts";
import { readEmbeddedFont } from "./embedded-fonts.ts";
import { writeMarkdown } from "./markdown.ts";
import { readSlide } from "./slide.ts";

export class PresentationArchive {
  private deck: DeckFile | undefined;
  private signs: ReadonlySet<number> | undefined;
  private pending: { readonly slideIndex: number; readonly bytes: Uint8Array } | undefined;

  constructor(bytes: Uint8Array, ...limits: ArchiveLimits) {
    this.deck = this.call("open", () => {
      const file = new OfficePackage(bytes, packageLimits(limits));
      return new DeckFile(file);
    });
  }

  presentation_bootstrap(): Uint8Array<ArrayBuffer> {
    return this.run("bootstrap", (deck) => encodeRecord(readBootstrap(deck)));
  }

  pull_slide(
    slideIndex: number,
    _operationId: number,
    _generation: number,
    credit: number,
  ): Uint8Array {
    return this.run("slide", (deck) => {
      if (this.pending?.slideIndex !== slideIndex) {
        this.pending = { slideIndex, bytes: encodeRecord(readSlide(deck, slideIndex)) };
      }
      const { bytes } = this.pending;
      if (bytes.length > credit) throw insufficientCredit(bytes.length, credit);
      // The caller may transfer the bytes; a repeated pull reads the slide once more.
      this.pending = undefined;
      return bytes;
    });
  }

  acknowledge_slide(_operationId: number, _generation: number): void {
    this.pending = undefined;
  }

  cancel_slide(): void {
    this.pending = undefined;
  }

  close_presentation_session(): void {
    this.pending = undefined;
  }

  assert_healthy(): void {
    this.opened();
  }

  extract_image(path: string): Uint8Array<ArrayBuffer> {
    return this.run("image", ({ file }) => file.read(path));
  }

  extract_media(path: string): Uint8Array<ArrayBuffer> {
    return this.run("media", ({ file }) => file.read(path));
  }

  /** By the identifier in the deck's list of embedded fonts. */
  extract_font(id: string): Uint8Array<ArrayBuffer> {
    return this.run("font", ({ file }) => readEmbeddedFont(file.read(id)));
  }

  /** East Asian characters that its text may have. */
  written_signs(): ReadonlySet<number> {
    this.signs ??= this.run("font", ({ file }) => findWrittenSigns(file));
    return this.signs;
  }

  slide_cursor_resource_usage(): Uint8Array<ArrayBuffer> {
    return this.resource_usage();
  }

  resource_usage(): Uint8Array<ArrayBuffer> {
    return encodeRecord(this.opened().file.usage);
  }

  to_markdown(): string {
    return this.run("markdown", (deck) => writeMarkdown(deck));
  }

  free(): void {
    this.deck = undefined;
    this.pending = undefined;
  }

  private opened(): DeckFile {
    if (!this.deck) throw new Error("The presentation is closed");
    return this.deck;
  }

  private run<Result>(operation: string, read: (deck: DeckFile) => Result): Result {
    const deck = this.opened();
    deck.file.beginOperation();
    return this.call(operation, () => read(deck));
  }

  private call<Result>(operation: string, run: () => Result): Result {
    const isOpening = operation === "open" || operation === "bootstrap";
    const usage = () => this.deck?.file.usage ?? noResourceUsage;
    return callArchive({ format: "pptx", operation, isOpening, usage }, run);
  }
}
