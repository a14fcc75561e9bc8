// Colours that a format code can name: eight words, and the 56 places of the
// spreadsheet format's default palette.

const names = new Map([
  ["black", "#000000"],
  ["blue", "#0000FF"],
  ["cyan", "#00FFFF"],
  ["green", "#008000"],
  ["magenta", "#FF00FF"],
  ["red", "#FF0000"],
  ["white", "#FFFFFF"],
  ["yellow", "#FFFF00"],
]);

const palette =
  "000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF 800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF 000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333".split(
    " ",
  );

/** A colour, "none" for a palette place that does not exist, undefined for other bracket texts. */
export function sectionColor(bracket: string): string | "none" | undefined {
  const word = bracket.toLowerCase();
  const named = names.get(word);
  if (named) return named;
  const place = /^color(\d{1,2})$/.exec(word)?.[1];
  if (place === undefined) return undefined;
  const color = palette[Number(place) - 1];
  return color ? `#${color}` : "none";
}
