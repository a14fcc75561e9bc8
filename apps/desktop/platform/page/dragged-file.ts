// A file that is dragged out of the page, to a folder or into another program. The browser lets
// only files go that lie on the disk, and that it may read: the host chooses one for each drag.

import { DRAGS_FILE } from "@orvane/protocol/bridge";

export class DraggedFile {
  #offered: { readonly name: string; readonly input: HTMLInputElement } | undefined;

  constructor() {
    addEventListener("dragstart", (event) => this.#start(event), { capture: true });
  }

  /** The host puts the file into the field that it is given here. */
  offer(name: string): HTMLInputElement {
    // The file of the last drag is there until it comes again.
    if (this.#offered?.name === name) return this.#offered.input;
    const input = document.createElement("input");
    input.type = "file";
    this.#offered = { name, input };
    return input;
  }

  #start(event: DragEvent): void {
    // Selected text is dragged by itself, also where it lies in something that holds a file.
    if (!(event.target instanceof Element) || !event.dataTransfer) return;
    const name = event.target.getAttribute(DRAGS_FILE);
    if (name === null) return;
    const file = this.#offered?.name === name ? this.#offered.input.files?.[0] : undefined;
    if (!file) {
      event.preventDefault();
      return;
    }
    event.dataTransfer.items.add(file);
    event.dataTransfer.effectAllowed = "copy";
  }
}
