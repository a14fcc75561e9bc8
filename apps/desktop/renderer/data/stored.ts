// Small settings of a page that outlive it. Where storage fails, the page works on
// with its defaults.

export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writeStored(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Full or forbidden: the choice lasts as long as the page.
  }
}

export function readStoredFlag(key: string): boolean {
  return readStored(key) === "1";
}

export function writeStoredFlag(key: string, value: boolean): void {
  writeStored(key, value ? "1" : "0");
}

export function removeStored(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // Nothing is kept then.
  }
}
