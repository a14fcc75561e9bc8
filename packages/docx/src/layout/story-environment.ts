// The environment of a page, as the text of its stories sees it.

import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import { linesInside } from "../prepare/line-direction.ts";
import type { FlowOptions } from "./story-flow.ts";

export class StoryEnvironments {
  /** One record for each page, so that what was laid out there is found again. */
  readonly #known = new WeakMap<LayoutEnvironment, LayoutEnvironment>();

  of(page: LayoutEnvironment, options: FlowOptions = {}): LayoutEnvironment {
    return insideFlow(this.#outsideBody(page), options);
  }

  #outsideBody(page: LayoutEnvironment): LayoutEnvironment {
    const known = this.#known.get(page);
    if (known) return known;
    const { closingPairRootSource: _body, ...own } = page;
    this.#known.set(page, own);
    return own;
  }
}

function insideFlow(
  environment: LayoutEnvironment,
  { note, lines }: FlowOptions,
): LayoutEnvironment {
  if (lines) return { ...environment, ...linesInside(lines) };
  if (!note) return environment;
  const { kind, id } = note;
  const { noteNumbers, noteNumbering } = environment;
  const key = `${kind}:${id}`;
  const number = noteNumbers.get(key);
  const format = noteNumbering?.formats?.get(key);
  return {
    ...environment,
    ...(number !== undefined && { noteReferenceNumber: number }),
    ...(noteNumbering &&
      format && { noteNumbering: { ...noteNumbering, [kind]: { format, start: 1 } } }),
  };
}
