// Small compound files for tests. Streams are filled up with zeros to the size from which on
// they have sectors of their own, or stay empty; "a/b" is the stream b in the storage a.

import { joinBytes } from "@orvane/core/join-bytes";

const sectorSize = 512;
const leastOwnSize = 4096;
const end = 0xfffffffe;
const free = 0xffffffff;
const fatMark = 0xfffffffd;

/**
 * The result is laid out as header, table of chains, directory and streams. Sectors are numbered
 * from behind the header, so `chain` has to hand out numbers in this same order: first to the
 * directory, then to the streams as they come. Any other order would let the chains point at the
 * wrong bytes.
 */
export function compoundFile(streams: Readonly<Record<string, Uint8Array>>): Uint8Array {
  const contents = Object.entries(streams).map(([name, bytes]) => {
    const least = bytes.length === 0 ? 0 : leastOwnSize;
    // 5 bytes grow to 4096, which is 8 sectors, and 5000 bytes to 5120, which is 10. Empty streams
    // stay empty and get no sector.
    const size = Math.max(least, Math.ceil(bytes.length / sectorSize) * sectorSize);
    return { name, bytes: joinBytes([bytes, new Uint8Array(size - bytes.length)]) };
  });
  const ownerOf = (name: string) => name.split("/").slice(0, -1).join("/");
  const storages = [...new Set(contents.map(({ name }) => ownerOf(name)))].filter(Boolean);
  const names = [...contents.map(({ name }) => name), ...storages];
  // An entry takes 128 bytes, so four fit into a sector, and the root needs one too: 4 names make
  // 5 entries and thus 2 sectors.
  const directorySectors = Math.ceil((names.length + 1) / 4);
  const dataSectors = contents.reduce((sum, { bytes }) => sum + bytes.length / sectorSize, 0);
  const perSector = sectorSize / 4;
  // The table has to mark its own sectors as well. Of the 128 numbers in each of them one goes to
  // itself, which leaves 127 for others.
  const fatSectors = Math.ceil((directorySectors + dataSectors + 1) / (perSector - 1));
  const chains = new Uint32Array(fatSectors * perSector).fill(free);
  chains.fill(fatMark, 0, fatSectors);
  let next = fatSectors;
  // Takes the next free sectors and links them in a row. With `next` at 1, three sectors give 1→2,
  // 2→3, 3→end; the result is 1 and `next` becomes 4.
  const chain = (sectors: number) => {
    if (sectors === 0) return end;
    const start = next;
    for (; next < start + sectors - 1; next++) chains[next] = next + 1;
    chains[next++] = end;
    return start;
  };

  const header = new Uint8Array(sectorSize);
  const fields = new DataView(header.buffer);
  header.set([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]);
  for (const [at, value] of [
    ...[
      [24, 0x3e],
      [26, 3],
      [28, 0xfffe],
      [30, 9],
      [32, 6],
      [56, leastOwnSize],
    ],
  ] as const) {
    fields.setUint16(at, value, true);
  }
  fields.setUint32(44, fatSectors, true);
  fields.setUint32(48, chain(directorySectors), true);
  // Neither a table for small streams nor further lists of table sectors exist.
  // `readFatSectorList` refuses a file whose number at 68 is not such a mark.
  for (const at of [60, 68]) fields.setUint32(at, end, true);
  for (let slot = 0; slot < 109; slot++) {
    fields.setUint32(76 + slot * 4, slot < fatSectors ? slot : free, true);
  }
  const directory = new Uint8Array(directorySectors * sectorSize);
  const entries = new DataView(directory.buffer);
  const write = (place: number, name: string, type: number, links: readonly number[]) => {
    const at = place * 128;
    for (const [index, letter] of [...name].entries()) {
      entries.setUint16(at + index * 2, letter.charCodeAt(0), true);
    }
    // The length is in bytes and includes the two closing zeros, which the reader takes off again.
    entries.setUint16(at + 64, name.length * 2 + 2, true);
    entries.setUint8(at + 66, type);
    entries.setUint8(at + 67, 1);
    for (const [index, link] of links.entries()) entries.setUint32(at + 68 + index * 4, link, true);
  };
  /** Members of a storage are chained in the order of their names here. */
  const owners = names.map(ownerOf);
  // Gives the number of an entry, one more than the place among the names because the root is
  // entry 0. With an entry's own number as `from`, the search starts right behind it and so finds
  // its next sibling.
  const firstOf = (owner: string, from = 0) => {
    const found = owners.indexOf(owner, from);
    return found < 0 ? free : found + 1;
  };
  write(0, "Root Entry", 5, [free, free, firstOf("")]);
  entries.setUint32(116, end, true);
  for (const [index, { name, bytes }] of contents.entries()) {
    const place = index + 1;
    const label = name.slice(name.lastIndexOf("/") + 1);
    write(place, label, 2, [free, firstOf(ownerOf(name), place), free]);
    entries.setUint32(place * 128 + 116, chain(bytes.length / sectorSize), true);
    entries.setUint32(place * 128 + 120, bytes.length, true);
  }
  for (const [index, name] of storages.entries()) {
    const place = contents.length + index + 1;
    write(place, name, 1, [free, firstOf("", place), firstOf(name)]);
  }
  const fat = new Uint8Array(chains.buffer);
  return joinBytes([header, fat, directory, ...contents.map(({ bytes }) => bytes)]);
}
