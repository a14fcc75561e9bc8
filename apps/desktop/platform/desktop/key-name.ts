// What Linux desktops call the keys that our chords name.

const keyNames: Readonly<Record<string, string>> = {
  Space: "space",
  ",": "comma",
  ".": "period",
  "/": "slash",
  ";": "semicolon",
  "'": "apostrophe",
  "[": "bracketleft",
  "]": "bracketright",
  "\\": "backslash",
  "-": "minus",
  "=": "equal",
  "`": "grave",
};

const ourNames = new Map(Object.entries(keyNames).map(([ours, theirs]) => [theirs, ours]));

export const keyName = (key: string): string =>
  keyNames[key] ?? (/^[A-Z]$/.test(key) ? key.toLowerCase() : key);

/** What our chords call the key of that name. */
export const keyOfName = (name: string): string =>
  ourNames.get(name) ?? (name.length === 1 ? name.toUpperCase() : name);
