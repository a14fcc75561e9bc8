/** Markdown names pictures as in "![Our logo](our logo.png)": people name files with spaces. */
const picture = /!\[[^[\]\n]{0,500}\]\(<?([^<>()\n"]{1,300}?)>?(?:\s{1,9}"[^"\n]{0,300}")?\)/g;

export const picturesNamedIn = (markdown: string): readonly string[] => [
  ...new Set([...markdown.matchAll(picture)].map(([, address = ""]) => address.trim())),
];

/** Markdown knows no addresses with spaces unless they stand between angles. */
export const withPictureNames = (markdown: string): string =>
  markdown.replace(picture, (whole, address: string) =>
    /\s/.test(address.trim()) && !whole.includes("<")
      ? whole.replace(address, `<${address.trim()}>`)
      : whole,
  );
