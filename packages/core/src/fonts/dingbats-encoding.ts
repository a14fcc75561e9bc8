// The signs of "Monotype Sorts" and "ZapfDingbats", which are the same ones. Unicode
// took them over in their order, except for those that it had already.

const inOrder = [
  { from: 0x21, to: 0x7e, first: 0x2701 },
  { from: 0x80, to: 0x8d, first: 0x2768 },
  { from: 0xa1, to: 0xa7, first: 0x2761 },
  { from: 0xac, to: 0xb5, first: 0x2460 },
  { from: 0xb6, to: 0xd4, first: 0x2776 },
  { from: 0xd8, to: 0xef, first: 0x2798 },
  { from: 0xf1, to: 0xfe, first: 0x27b1 },
];

export const dingbats: ReadonlyMap<number, string> = new Map([
  ...inOrder.flatMap(({ from, to, first }) =>
    Array.from({ length: to - from + 1 }, (_, at): [number, string] => [
      from + at,
      String.fromCodePoint(first + at),
    ]),
  ),
  [0x20, " "],
  [0x25, "☎"],
  [0x2a, "☛"],
  [0x2b, "☞"],
  [0x48, "★"],
  [0x6c, "●"],
  [0x6e, "■"],
  [0x73, "▲"],
  [0x74, "▼"],
  [0x75, "◆"],
  [0x77, "◗"],
  [0xa8, "♣"],
  [0xa9, "♦"],
  [0xaa, "♥"],
  [0xab, "♠"],
  [0xd5, "→"],
  [0xd6, "↔"],
  [0xd7, "↕"],
]);
