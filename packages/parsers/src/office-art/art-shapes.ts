// The shapes of one drawing. Where a shape stands, what it says of its text and what it
// is linked to are records of the format around it; they are handed on as they are.

import { viewOf } from "../compound/byte-view.ts";
import { ArtProperties, artProperty } from "./art-properties.ts";
import { type ArtRecord, artRecords, artType } from "./art-records.ts";

export interface ArtRect {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface ArtShape {
  readonly id: number;
  /** The number of its outline among the presets; 0 for one of its own. */
  readonly kind: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
  readonly isDeleted: boolean;
  readonly isBackground: boolean;
  readonly isConnector: boolean;
  readonly properties: ArtProperties;
  /** The shape's place, in the coordinates of the group around it. */
  readonly childAnchor?: ArtRect;
  readonly clientAnchor?: ArtRecord;
  readonly clientData?: ArtRecord;
  readonly text?: ArtRecord;
  /** Only of a group: its members, and the coordinates that they are placed in. */
  readonly group?: { readonly space: ArtRect; readonly shapes: readonly ArtShape[] };
}

/**
 * Degrees with the clock. These shapes are mirrored after they have turned, newer ones before,
 * which is the other way round where only one side is mirrored.
 */
export function turnOfShape({
  flipH = false,
  flipV = false,
  properties,
}: Pick<ArtShape, "properties"> & Partial<Pick<ArtShape, "flipH" | "flipV">>): number {
  const turn = properties.fraction(artProperty.rotation) ?? 0;
  return flipH === flipV ? turn : -turn;
}

/** Groups within groups. A file that goes deeper is no drawing of a person. */
const MOST_DEPTH = 32;

/**
 * Reads the shapes in the record `drawing`. The page itself, which every drawing has as a
 * group around all shapes, is not among them.
 */
export function readArtShapes({ data }: ArtRecord): readonly ArtShape[] {
  return Array.from(artRecords(data)).flatMap((record) => {
    if (record.type === artType.shapeGroup) return readGroup(record, 0)?.group?.shapes ?? [];
    // A background lies beside the group.
    return readShape(record) ?? [];
  });
}

function readGroup({ data }: ArtRecord, depth: number): ArtShape | undefined {
  // The first one is the group itself.
  const [first, ...members] = artRecords(data);
  const own = first && readShape(first);
  if (!own) return undefined;
  const shapes = members.flatMap((member) => {
    const isGroup = member.type === artType.shapeGroup;
    if (isGroup && depth >= MOST_DEPTH) return [];
    const shape = isGroup ? readGroup(member, depth + 1) : readShape(member);
    return shape ?? [];
  });
  const space = own.group?.space ?? { left: 0, top: 0, right: 0, bottom: 0 };
  return { ...own, group: { space, shapes } };
}

/** Reads one `shape` record, as documents have for each picture within their text. */
export function readShape({ type, data }: ArtRecord): ArtShape | undefined {
  if (type !== artType.shape) return undefined;
  const records = new Map(Array.from(artRecords(data), (record) => [record.type, record]));
  const facts = records.get(artType.shapeFacts);
  if (!facts || facts.data.length < 8) return undefined;
  const view = viewOf(facts.data);
  const flags = view.getUint32(4, true);
  const space = readRect(records.get(artType.groupSpace));
  const text = records.get(artType.text);
  const properties = [artType.properties, artType.secondProperties, artType.thirdProperties];
  return {
    id: view.getUint32(0, true),
    kind: facts.instance,
    isDeleted: (flags & 0x8) !== 0,
    flipH: (flags & 0x40) !== 0,
    flipV: (flags & 0x80) !== 0,
    isConnector: (flags & 0x100) !== 0,
    isBackground: (flags & 0x400) !== 0,
    properties: new ArtProperties(properties.flatMap((kind) => records.get(kind) ?? [])),
    childAnchor: readRect(records.get(artType.childAnchor)),
    clientAnchor: records.get(artType.clientAnchor),
    clientData: records.get(artType.clientData),
    ...(text && { text }),
    ...(space && { group: { space, shapes: [] } }),
  };
}

function readRect(record: ArtRecord | undefined): ArtRect | undefined {
  if (!record || record.data.length < 16) return undefined;
  const view = viewOf(record.data);
  const [left = 0, top = 0, right = 0, bottom = 0] = [0, 4, 8, 12].map((at) =>
    view.getInt32(at, true),
  );
  return { left, top, right, bottom };
}
