const longNumber = /(?<![\d.eE])-?\d{16,}(?![\d.eE])/g;

/** Long ids would become those of something else. As texts they keep their digits. */
export function withExactNumbers(json: string): string {
  let isText = false;
  let at = 0;
  return json.replace(longNumber, (number, start: number) => {
    if (String(Number(number)) === number) return number;
    // A pattern that takes whole texts fails on those with millions of lines.
    for (; at < start; at += 1) {
      if (json[at] === "\\") at += 1;
      else if (json[at] === '"') isText = !isText;
    }
    return isText ? number : `"${number}"`;
  });
}
