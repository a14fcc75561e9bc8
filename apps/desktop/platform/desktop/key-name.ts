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

export const keyName = (key: string): string =>
  keyNames[key] ?? (/^[A-Z]$/.test(key) ? key.toLowerCase() : key);
