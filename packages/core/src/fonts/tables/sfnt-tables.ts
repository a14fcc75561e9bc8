// The parts of a font file. Fonts come from documents and from the network: a table that
// does not lie in its file is left out.

export interface SfntTable {
  readonly offset: number;
  readonly length: number;
}

export type SfntTables = ReadonlyMap<string, SfntTable>;

/** The table directory; of a collection, that of its first face. */
export function readSfntTables(view: DataView): SfntTables | undefined {
  const isCollection = readTag(view, 0) === "ttcf";
  const start = isCollection ? view.getUint32(12) : 0;
  const version = view.getUint32(start);
  if (version !== 0x00010000 && !["OTTO", "true"].includes(readTag(view, start))) return undefined;
  const tables = new Map<string, SfntTable>();
  const count = view.getUint16(start + 4);
  for (let index = 0; index < count; index++) {
    const record = start + 12 + index * 16;
    const table = { offset: view.getUint32(record + 8), length: view.getUint32(record + 12) };
    if (table.offset + table.length <= view.byteLength) tables.set(readTag(view, record), table);
  }
  return tables;
}

export function readTag(view: DataView, offset: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(offset + index)));
}
