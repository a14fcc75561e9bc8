// The texts of EMF+ records. Some are set here, line by line, into the room that they have;
// of others the file tells the place of each letter.

import { type Affine, multiply, type Point, rotation, translation } from "../../canvas/affine.ts";
import type { DeviceContext } from "../device-context.ts";
import { changeMapping, meanScale } from "../mapping.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { LogicalFont } from "../text/logical-font.ts";
import {
  ALIGN_BASELINE,
  ALIGN_CENTER,
  ALIGN_RIGHT,
  drawText,
  preparedFontOf,
  textOptions,
} from "../text/painter.ts";
import { type PlusFont, type PlusFormat, type PlusRect, readRect } from "./plus-objects.ts";

export interface PlusLetters {
  readonly font: PlusFont;
  /** Of the em, in logical units. */
  readonly height: number;
  readonly color: string;
}

interface StringRecord {
  /** The numbers of objects. The brush may be a colour instead. */
  readonly brush: number;
  readonly format: number;
  readonly room: PlusRect;
  readonly text: string;
}

/**
 * The order of the reads is that of the fields in the record. The count of characters comes before
 * the room, the characters after it.
 */
export function readString(data: RecordCursor): StringRecord {
  const [brush, format, units] = [data.u32(), data.u32(), data.u32()];
  return { brush, format, room: readRect(data), text: data.text(units) };
}

interface DriverStringRecord {
  readonly brush: number;
  /** Empty where there are only numbers of glyphs. */
  readonly text: string;
  /** On the baseline: one for each character, or one for them all. */
  readonly places: readonly Point[];
  readonly transform: Affine | undefined;
}

const driverFlags = { characters: 1, advances: 4 } as const;

export function readDriverString(data: RecordCursor): DriverStringRecord {
  const [brush, flags, hasTransform, count] = [data.u32(), data.u32(), data.u32(), data.u32()];
  // Read even where these are numbers of glyphs, since the cursor has to get past them to the
  // places; they are dropped at the end.
  const text = data.text(count);
  // With this flag the record holds one place for the whole text instead of one for each
  // character.
  const placeCount = flags & driverFlags.advances ? 1 : count;
  const places = Array.from({ length: placeCount }, () => ({ x: data.f32(), y: data.f32() }));
  const transform = hasTransform ? data.transform() : undefined;
  return { brush, text: flags & driverFlags.characters ? text : "", places, transform };
}

/**
 * For strings without a format. The margin is a part of the em, kept free at either side.
 */
const usualFormat: PlusFormat = { flags: 0, across: 0, down: 0, margin: 1 / 6 };
const formatFlags = { rightToLeft: 0x0001, vertical: 0x0002, noWrap: 0x1000 } as const;
const fontStyles = { bold: 1, italic: 2, underline: 4, strikeout: 8 } as const;
/** The text begins, is centred or ends at its point, which lies at its top. */
const alignments = [0, ALIGN_CENTER, ALIGN_RIGHT];

export function drawString(
  dc: DeviceContext,
  string: PlusLetters &
    Pick<StringRecord, "text" | "room"> & { readonly format: PlusFormat | undefined },
): void {
  const { text, height, format = usualFormat } = string;
  const { flags, margin } = format;
  let { room } = string;
  // Vertical text is set as level text in a turned world. A room at (10, 20), 30 wide and 100
  // high, becomes one of 100 by 30 whose origin is its former top right corner, (40, 20): lines
  // run down, and each next one lies further left. The mapping is not put back here.
  if (flags & formatFlags.vertical) {
    const { x, y, width } = room;
    const { world } = dc.now.mapping;
    const turned = multiply(translation(x + width, y), rotation(Math.PI / 2));
    changeMapping(dc, { world: multiply(world, turned) });
    room = { x: 0, y: 0, width: room.height, height: room.width };
  }
  // Selecting the font also sets it and the colour in the state that drawText works with.
  const prepared = preparedFontOf(dc, selectFont(dc, string));
  if (!prepared) return;
  const scale = meanScale(dc);
  const widthOf = (part: string) => {
    // Measured at the size on the canvas and divided by the scale again, so that widths compare
    // with the room, which is in logical units.
    dc.ctx.font = prepared.cssFonts(height * scale).authored;
    return dc.ctx.measureText(part).width / scale;
  };
  const isWrapped = room.width > 0 && !(flags & formatFlags.noWrap);
  // With a height of 12 and a margin of 1/6, 2 units go at either side, and a room of 100 leaves
  // 96. A room without width does not wrap.
  const most = isWrapped ? room.width - 2 * margin * height : Infinity;
  const lines = text.split(/\r\n|\r|\n/).flatMap((line) => wrap(line, most, widthOf));
  const isRtl = (flags & formatFlags.rightToLeft) !== 0;
  // 0 is the start, 1 the centre and 2 the end; reading from right to left swaps 0 and 2.
  const across = isRtl ? 2 - format.across : format.across;
  // Points inwards from either side: for a margin of 2 units it is 2, 0 or -2.
  const inset = (1 - across) * margin * height;
  const lineHeight = (prepared.metrics.ascentEm + prepared.metrics.descentEm) * height;
  // Shares out the height that is left. Two lines of 10 in a room of 50 leave 30, so they begin 0,
  // 15 or 30 below its top. Text higher than the room gives a negative number, and sticks out
  // above unless it is set at the top.
  const top = room.y + ((room.height - lines.length * lineHeight) * format.down) / 2;
  dc.now.textAlign = alignments[across] ?? 0;
  for (const [index, line] of lines.entries()) {
    drawText(dc, "DRAWSTRING", {
      x: room.x + (room.width * across) / 2 + inset,
      y: top + index * lineHeight,
      text: line,
      options: isRtl ? textOptions.rtlReading : 0,
    });
  }
}

/**
 * Breaks only between words: one that is wider than the line gets a line to itself and sticks out.
 * An empty line comes back as one empty string, so it still takes up its height.
 */
function wrap(line: string, most: number, widthOf: (text: string) => number): string[] {
  if (most === Infinity) return [line];
  const lines: string[] = [];
  let current = "";
  let width = 0;
  for (const word of line.match(/\S+\s*|\s+/g) ?? []) {
    // Spaces after a word don't count when it is tried, but do once another follows. With room for
    // 45 and 25 in use, a word of 20 fits even if its space would reach 50.
    if (current !== "" && width + widthOf(word.trimEnd()) > most) {
      lines.push(current.trimEnd());
      current = "";
      width = 0;
    }
    current += word;
    width += widthOf(word);
  }
  return [...lines, current.trimEnd()];
}

export function drawDriverString(
  dc: DeviceContext,
  string: PlusLetters & Pick<DriverStringRecord, "text" | "places" | "transform">,
): void {
  const { text, places, transform } = string;
  if (text === "") {
    dc.unsupported.add("EMF+ text without characters");
    return;
  }
  // On the right, so it acts on the places before the world does.
  if (transform) changeMapping(dc, { world: multiply(dc.now.mapping.world, transform) });
  selectFont(dc, string);
  dc.now.textAlign = ALIGN_BASELINE;
  const draw = (part: string, { x, y }: Point, advances?: readonly number[]) =>
    drawText(dc, "DRAWDRIVERSTRING", {
      x,
      y,
      text: part,
      options: 0,
      ...(advances && { advances }),
    });
  // With one place for them all, the letters follow each other by their own widths.
  if (places.length < text.length) {
    if (places[0]) draw(text, places[0]);
    return;
  }
  // Neighbours on one line stay together, so that letters can join.
  for (let from = 0; from < places.length; ) {
    const { y } = places[from]!;
    let to = from + 1;
    // A run ends where the height changes or a letter would go back to the left.
    while (places[to]?.y === y && places[to]!.x >= places[to - 1]!.x) to++;
    const line = places.slice(from, to);
    // The way from each letter to the next: places at 10, 18 and 30 give 8, 12 and, for the last,
    // 0.
    const advances = line.map(({ x }, index) => (line[index + 1]?.x ?? x) - x);
    draw(text.slice(from, to), line[0]!, line.length > 1 ? advances : undefined);
    from = to;
  }
}

/** Making one ready takes long, and most texts of a file share theirs. */
const logicalFonts = new WeakMap<PlusFont, LogicalFont>();

function selectFont({ now }: DeviceContext, { font, height, color }: PlusLetters): LogicalFont {
  const { style, family: face } = font;
  let own = logicalFonts.get(font);
  // One logical font is kept for each font, that of the height used last; another height replaces
  // it. Negative heights measure the em and not the whole cell.
  if (own?.height !== -height) {
    own = {
      kind: "font",
      height: -height,
      width: 0,
      escapement: 0,
      weight: style & fontStyles.bold ? 700 : 400,
      italic: (style & fontStyles.italic) !== 0,
      underline: (style & fontStyles.underline) !== 0,
      strikeout: (style & fontStyles.strikeout) !== 0,
      charset: 0,
      pitchAndFamily: 0,
      face,
    };
    logicalFonts.set(font, own);
  }
  now.font = own;
  now.textColor = color;
  return own;
}
