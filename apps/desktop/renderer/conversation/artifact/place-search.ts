// Steps through what was found in a text of which only the rows in sight are drawn.

import type { SearchedViewer } from "../../sandbox/office/find-field.ts";
import type { FoundPlaces } from "./text-requests.ts";
import { lastAtMost } from "./text-rows.ts";

export interface FoundText {
  readonly places: FoundPlaces;
  /** The one that the reader has stepped to; -1 before the first step. */
  readonly current: number;
}

interface PlaceSearchHooks {
  find(words: string): Promise<FoundPlaces>;
  /** The place in the text from which the reader sees it. */
  firstInSight(): number;
  /** Undefined when nothing is searched any more. */
  onChange(found: FoundText | undefined): void;
}

export class PlaceSearch implements SearchedViewer {
  readonly #hooks: PlaceSearchHooks;
  #found: FoundText | undefined;

  constructor(hooks: PlaceSearchHooks) {
    this.#hooks = hooks;
  }

  async findText(words: string): Promise<{ readonly length: number }> {
    if (words === "") {
      this.clearFind();
      return { length: 0 };
    }
    const places = await this.#hooks.find(words);
    this.#tell({ places, current: -1 });
    return places.starts;
  }

  findNext = () => this.#step(1);
  findPrev = () => this.#step(-1);

  clearFind(): void {
    this.#tell(undefined);
  }

  async #step(way: 1 | -1): Promise<{ readonly matchIndex: number } | undefined> {
    const { places, current } = this.#found ?? {};
    const count = places?.starts.length ?? 0;
    if (!places || current === undefined || count === 0) return undefined;
    const fromHere = lastAtMost(places.starts, this.#hooks.firstInSight() - 1) + 1;
    const next = current >= 0 ? current + way : way > 0 ? fromHere : fromHere - 1;
    const matchIndex = (next + count) % count;
    this.#tell({ places, current: matchIndex });
    return { matchIndex };
  }

  #tell(found: FoundText | undefined): void {
    this.#found = found;
    this.#hooks.onChange(found);
  }
}
