// What the names of office files end with: usual ones, those with macros (nothing in them
// is ever run here), templates, and slide shows. Left out are `dot` and `pot`, which are
// more often graphs and translations.

export type OfficeFormat = "docx" | "xlsx" | "pptx";

export const officeEndings: Readonly<Record<OfficeFormat, readonly string[]>> = {
  docx: ["docx", "doc", "docm", "dotx", "dotm"],
  xlsx: ["xlsx", "xls", "xlsm", "xltx", "xltm", "xlt"],
  pptx: ["pptx", "ppt", "pptm", "ppsx", "pps", "ppsm", "potx", "potm"],
};

const formats = new Map(
  Object.entries(officeEndings).flatMap(([format, endings]) =>
    endings.map((ending) => [ending, format as OfficeFormat] as const),
  ),
);

/** `ending` comes in lower case and without its dot. */
export function officeFormatOfEnding(ending: string): OfficeFormat | undefined {
  return formats.get(ending);
}
