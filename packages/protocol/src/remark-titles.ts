// Agents tell programs of what sort a quoted remark is: "> [!NOTE]". People read a title there.

const sort = /^\[!([A-Z])([A-Z]{2,12})\]/;

/** "Note" for what begins with "[!NOTE]". */
export function remarkTitle(remark: string): string | undefined {
  const [, first, rest = ""] = sort.exec(remark) ?? [];
  return first && first + rest.toLowerCase();
}

export const withRemarkTitles = (markdown: string): string =>
  markdown.replace(
    /^(> ?)(\[![A-Z]{3,13}\])/gm,
    (_all, quote: string, remark: string) => `${quote}**${remarkTitle(remark)}**`,
  );
