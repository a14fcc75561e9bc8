// Text that goes on from one box in another. The first box of a row has all of it written
// down; each one shows what those before it had no room for.

import type { Block } from "@orvane/core/models/word-document";
import type { ShapeText } from "@orvane/core/models/word-drawings";

type Room = NonNullable<ShapeText["earlierRooms"]>[number];

export interface LinkedTexts {
  /** Parts name their boxes without regard to one another. */
  readonly part: string;
  /** Texts that run through several boxes, by the name under which the next box asks for them. */
  readonly begun: Map<string, LinkedText>;
}

interface LinkedText {
  readonly name: string;
  readonly content: readonly Block[];
  /** The sizes of the boxes so far. */
  readonly rooms: readonly Room[];
}

export interface BoxLinks {
  readonly from: string | undefined;
  readonly to: string | undefined;
}

/** Word processors allow as many, since all of them hold the whole text. */
const MOST_BOXES = 32;

export function linkText<Text extends ShapeText>(
  text: Text,
  { widthPt, heightPt }: Room,
  { part, begun: texts }: LinkedTexts,
  { from, to }: BoxLinks,
): Text {
  const begun = from === undefined ? undefined : texts.get(from);
  const { name, content, rooms } = begun ?? {
    name: `${part}${to}`,
    content: text.textBoxContent ?? [],
    rooms: [],
  };
  // Each box is followed by a single one.
  if (from !== undefined) texts.delete(from);
  if ((!begun && to === undefined) || rooms.length >= MOST_BOXES) return text;
  const { textInsetL = 0, textInsetR = 0, textInsetT = 0, textInsetB = 0 } = text;
  const room = {
    widthPt: Math.max(1, widthPt - textInsetL - textInsetR),
    heightPt: Math.max(1, heightPt - textInsetT - textInsetB),
  };
  if (to !== undefined) texts.set(to, { name, content, rooms: [...rooms, room] });
  return { ...text, textBoxContent: [...content], earlierRooms: rooms, linkedText: name };
}
