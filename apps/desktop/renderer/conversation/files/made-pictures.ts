// Pictures that the page makes of files, each once for its address. What can't be drawn stays so;
// what couldn't be fetched may be there the next time.

/** `make` answers undefined for what can't be drawn, and fails for what can't be had. */
export function pictureByAddress(
  make: (url: string) => Promise<Blob | undefined>,
): (url: string) => Promise<string | undefined> {
  const made = new Map<string, Promise<string | undefined>>();
  return (url) => {
    const known = made.get(url);
    if (known) return known;
    const address = make(url)
      .then((picture) => picture && URL.createObjectURL(picture))
      .catch(() => {
        made.delete(url);
        return undefined;
      });
    made.set(url, address);
    return address;
  };
}
