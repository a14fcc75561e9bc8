// A source in the very worker that goes on with what it reads.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { SourceCalls } from "./serve-source.ts";

export class SourceHere<Frame, Place, Piece, Limits extends ResourcePolicy = ResourcePolicy> {
  readonly frame: Promise<Frame>;
  readonly #calls: SourceCalls<Place, Limits>;
  readonly #onUsage: (usage: ResourceUsage) => void;
  #readings = 0;

  constructor(
    calls: SourceCalls<Place, Limits>,
    input: Parameters<SourceCalls<Place, Limits>["open"]>[0],
    onUsage: (usage: ResourceUsage) => void,
  ) {
    this.#calls = calls;
    this.#onUsage = onUsage;
    this.frame = this.#open(input);
  }

  async *readPieces(from: Place): AsyncGenerator<Piece> {
    const reading = ++this.#readings;
    for (;;) {
      const piece = this.#calls.readOn({ reading, from });
      if (!piece) return;
      this.#onUsage(piece.usage);
      // Records that never were text may share what they must not, and hold on to the whole file.
      yield JSON.parse(piece.record);
    }
  }

  async readPart(path: string, type: string): Promise<Blob> {
    return this.#calls.readPart({ path, type });
  }

  async #open(input: Parameters<SourceCalls<Place, Limits>["open"]>[0]): Promise<Frame> {
    const { record, usage } = await this.#calls.open(input);
    this.#onUsage(usage);
    return JSON.parse(record);
  }
}
