// What device a sign-in belongs to, as far as its user agent tells.

export interface DeviceDescription {
  readonly browser: string | null;
  /**
   * A system such as "Windows" for a browser, but the device for the app itself, such as "Pixel 8"
   * or "Mac".
   */
  readonly platform: string | null;
  readonly mobile: boolean;
}

/** The order counts: later names also stand in the user agents of earlier ones. */
const browsers: readonly (readonly [RegExp, string])[] = [
  [/Edg\//, "Edge"],
  [/OPR\/|Opera/, "Opera"],
  [/Firefox\//, "Firefox"],
  [/CriOS\//, "Chrome"],
  [/Chrome\//, "Chrome"],
  [/Safari\//, "Safari"],
];
/**
 * Order counts here too: iPhones and iPads also say "like Mac OS X", and Android also says
 * "Linux".
 */
const platforms: readonly (readonly [RegExp, string])[] = [
  [/iPhone|iPad|iPod/, "iOS"],
  [/Android/, "Android"],
  [/Windows/, "Windows"],
  [/Mac OS X|Macintosh/, "macOS"],
  [/CrOS/, "ChromeOS"],
  [/Linux/, "Linux"],
];
const appSystems: readonly (readonly [RegExp, string])[] = [
  [/^i(?:Pad)?OS\b/i, "iOS"],
  [/^Android\b/i, "Android"],
  [/^mac ?OS\b/i, "macOS"],
];

function firstMatch(table: readonly (readonly [RegExp, string])[], text: string): string | null {
  return table.find(([pattern]) => pattern.test(text))?.[1] ?? null;
}

/**
 * A bare processor architecture names no device and gives null. Apple identifiers shrink to their
 * family: "iPhone15,2" becomes "iPhone", "MacBookPro18,3" becomes "Mac". Anything else is kept,
 * cut to 64 characters.
 */
function deviceModelLabel(model: string): string | null {
  if (!model || /^(?:arm64|x86_64|i386)$/.test(model)) return null;
  const family = /^(iPhone|iPad|iPod|Mac|Macmini|MacPro|(?:MacBook|iMac)\w*?)\d+,\d+$/.exec(model);
  if (!family) return model.slice(0, 64);
  return /^iP/.test(model) ? (family[1] ?? null) : "Mac";
}

/**
 * Takes the text between the brackets, system first and model second. "Linux; ada-desk" matches no
 * system, so the browser is plain "Orvane" and the platform "ada-desk".
 */
function parseAppUserAgent(inside: string): DeviceDescription {
  const [system = "", model = ""] = inside.split(";").map((piece) => piece.trim());
  const name = firstMatch(appSystems, system);
  const platform = deviceModelLabel(model);
  return {
    browser: name ? `Orvane ${name}` : "Orvane",
    platform,
    mobile: name === "Android" || platform === "iPhone" || platform === "iPod",
  };
}

export function parseUserAgent(userAgent: string | null): DeviceDescription {
  if (!userAgent) return { browser: null, platform: null, mobile: false };
  const inside = /^Orvane\/\S+ \(([^)]*)\)/.exec(userAgent)?.[1];
  // Compared with undefined because empty brackets still mean the app.
  if (inside !== undefined) return parseAppUserAgent(inside);
  // An iPad doesn't count as mobile, and Android does only if "Mobile" follows it.
  return {
    browser: firstMatch(browsers, userAgent),
    platform: firstMatch(platforms, userAgent),
    mobile: /iPhone|iPod|Android.*Mobile/.test(userAgent),
  };
}
