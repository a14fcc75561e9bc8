// Mail and documents come as HTML. A person who has to allow one reads it as text, and
// sees every address that it would open or load, also those that the text hides.

export const HTML_TAG_PATTERN =
  /<\/?(?:p|div|br|li|ul|ol|h[1-6]|span|a|b|i|u|strong|em|blockquote|pre|code|hr|table|thead|tbody|tr|th|td|img|style|script|html|head|body|font|center|section|article|header|footer)\b[^>]*>/i;

const entity = /&(?:nbsp|amp|lt|gt|quot|apos|#\d+|#x[\da-f]+);/i;

const namedEntities: readonly (readonly [RegExp, string])[] = [
  [/&nbsp;/gi, " "],
  [/&quot;/gi, '"'],
  [/&(?:#39|apos);/gi, "'"],
  [/&lt;/gi, "<"],
  [/&gt;/gi, ">"],
];

export function decodeHtmlEntities(text: string): string {
  const character = (reference: string, code: number) =>
    code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : reference;
  return (
    namedEntities
      .reduce((decoded, [pattern, meaning]) => decoded.replace(pattern, meaning), text)
      .replace(/&#(\d+);/g, (found, digits: string) => character(found, Number(digits)))
      .replace(/&#x([\da-f]+);/gi, (found, digits: string) =>
        character(found, Number.parseInt(digits, 16)),
      )
      // Last, so that an escaped reference stays what it says.
      .replace(/&amp;/gi, "&")
  );
}

export function htmlToPlainText(text: string, isHtml: boolean): string {
  const source = text.replace(/\r\n?/g, "\n");
  if (!isHtml && !HTML_TAG_PATTERN.test(source))
    return (entity.test(source) ? decodeHtmlEntities(source) : source).trim();
  const plain = source
    .replace(/<!--[\s\S]*?-->/g, "")
    .replace(/<(?:style|script|head)\b[^>]*>[\s\S]*?<\/(?:style|script|head)\s*>/gi, "")
    .replace(/<br\s*\/?>/gi, "\n")
    .replace(/<li\b[^>]*>\s*/gi, "\n• ")
    .replace(/<\/li\s*>/gi, "\n")
    .replace(/<\/(?:p|div|tr|h[1-6]|blockquote|section|article)\s*>/gi, "\n\n")
    .replace(/<\/?[a-z][a-z\d-]*(?:\s[^<>]*)?\/?>/gi, "");
  return decodeHtmlEntities(plain)
    .replaceAll("\u00a0", " ")
    .replace(/[ \t]+\n/g, "\n")
    .replace(/\n[ \t]+•/g, "\n•")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

export interface BodyLink {
  readonly kind: "link" | "image" | "form" | "style";
  readonly url: string;
  readonly text?: string;
}

const mediaTags = new Set(
  "img image iframe frame video audio source track embed object input script link use".split(" "),
);
const mediaAttributes = new Set("src srcset poster data href xlink:href".split(" "));

const openingTag = /<([a-z][a-z\d-]*)((?:\s(?:[^>"']|"[^"]*"|'[^']*')*)?)>/gi;
const attribute = /([a-z][a-z\d:-]*)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/gi;
const cssUrl = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^\s)"']+))\s*\)/gi;
const cssImport = /@import\s+(?:"([^"]*)"|'([^']*)')/gi;

const LINK_TEXT_LENGTH = 120;
/** Enough of a link's content for its text, however late its end comes. */
const LINK_CONTENT_LENGTH = 2000;

export function extractBodyLinks(html: string): BodyLink[] {
  const links = new Map<string, BodyLink>();
  const add = (kind: BodyLink["kind"], address: string, text = "") => {
    const url = decodeHtmlEntities(address.trim()).trim();
    const key = `${kind} ${url}`;
    if (url === "" || /^(?:#|cid:)/i.test(url) || links.has(key)) return;
    links.set(key, { kind, url, ...(text && { text }) });
  };

  const tags = [...html.matchAll(openingTag)].map((match) => ({
    tag: (match[1] ?? "").toLowerCase(),
    attributes: attributesIn(match[2] ?? ""),
    end: match.index + match[0].length,
  }));
  for (const { tag, attributes, end } of tags) {
    const href = attributes.find(([name]) => name === "href")?.[1];
    if (tag === "a" && href !== undefined) add("link", href, linkText(html, end, href));
  }
  for (const { tag, attributes } of tags) {
    for (const [name, value] of attributes) {
      const [kind, urls] = loadedBy(tag, name, value) ?? [];
      for (const url of urls ?? []) if (kind) add(kind, url);
    }
  }
  for (const pattern of [cssUrl, cssImport])
    for (const [, double, single, bare] of html.matchAll(pattern))
      add("style", double ?? single ?? bare ?? "");
  return [...links.values()];
}

/** What a link says, unless that is its address. */
function linkText(html: string, start: number, href: string): string {
  const content = html.slice(start, start + LINK_CONTENT_LENGTH).split(/<\/a\s*>/i, 1)[0] ?? "";
  const text = content
    .replace(/<[^>]*>/g, "")
    .replace(/\s+/g, " ")
    .trim();
  return text === href.trim() ? "" : decodeHtmlEntities(text).slice(0, LINK_TEXT_LENGTH);
}

function attributesIn(text: string): (readonly [string, string])[] {
  return [...text.matchAll(attribute)].map(
    ([, name = "", double, single, bare]) =>
      [name.toLowerCase(), double ?? single ?? bare ?? ""] as const,
  );
}

type Loaded = readonly [BodyLink["kind"], readonly string[]];

function loadedBy(tag: string, name: string, value: string): Loaded | undefined {
  if (tag === "a" || tag === "area") {
    if (name === "href") return ["link", [value]];
    if (name === "ping") return ["link", value.split(/\s+/)];
  }
  if (mediaTags.has(tag) && mediaAttributes.has(name))
    return ["image", name === "srcset" ? srcsetUrls(value) : [value]];
  if (name === "background") return ["image", [value]];
  return name === "action" || name === "formaction" ? ["form", [value]] : undefined;
}

function srcsetUrls(value: string): string[] {
  return value
    .split(/,(?=\s|https?:|\/)/i)
    .flatMap((candidate) => candidate.trim().split(/\s+/, 1))
    .filter((url) => url !== "");
}
