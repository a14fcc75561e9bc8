// Sets of letters by the numbers that fonts of older formats give them.

const labels: ReadonlyMap<number, string> = new Map([
  [77, "macintosh"],
  [128, "shift_jis"],
  [129, "euc-kr"],
  [134, "gbk"],
  [136, "big5"],
  [161, "windows-1253"],
  [162, "windows-1254"],
  [163, "windows-1258"],
  [177, "windows-1255"],
  [178, "windows-1256"],
  [186, "windows-1257"],
  [204, "windows-1251"],
  [222, "windows-874"],
  [238, "windows-1250"],
]);

/** As text decoders know it. Nothing for sets that depend on the computer, or are no letters. */
export function charsetLabel(charset: number): string | undefined {
  return labels.get(charset);
}
