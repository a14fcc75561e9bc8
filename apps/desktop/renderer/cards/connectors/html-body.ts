// Mail and documents come as HTML. A person who has to allow one reads it as text, and
// sees every address that it would open or load, also those that the text hides. The page's
// own parser reads it, so that nobody can write markup that a mail program sees otherwise.
// Such a document runs and loads nothing.

import { cutText } from "@orvane/protocol/cut-text";

const tagStart =
  /<\/?(?:p|div|br|li|ul|ol|h[1-6]|span|a|b|i|u|strong|em|blockquote|pre|code|hr|table|thead|tbody|tr|th|td|img|style|script|html|head|body|font|center|section|article|header|footer)\b/i;

/** Whether a text that nobody calls HTML is some all the same. */
export function looksLikeHtml(text: string): boolean {
  // Whoever writes tags as code means them to be read.
  const isInCode = (part: string, at: number) => at % 2 === 1 && tagStart.test(part);
  if (text.split("`").some(isInCode)) return false;
  const start = text.search(tagStart);
  return start >= 0 && text.lastIndexOf(">") > start;
}

export interface BodyLink {
  readonly kind: "link" | "image" | "form" | "style";
  readonly url: string;
  readonly text?: string;
}

export interface HtmlBody {
  readonly text: string;
  readonly links: readonly BodyLink[];
  /** There is more that could say something: only the source shows all of it. */
  readonly hidesWords: boolean;
}

/** The parser's work grows with the square of these. */
const MOST_OPEN_ELEMENTS = 2000;
const elementMark = /<(\/?)([a-z][a-z\d-]*)/gi;
const endsByItself = new Set(
  "area base br col embed hr img input link meta source track wbr p li td th tr dt dd option".split(
    " ",
  ),
);

/** No honest text leaves so many elements open. */
function isTooDeep(html: string): boolean {
  let open = 0;
  for (const [, closing, tag = ""] of html.matchAll(elementMark)) {
    if (endsByItself.has(tag.toLowerCase())) continue;
    open = Math.max(0, open + (closing ? -1 : 1));
    if (open > MOST_OPEN_ELEMENTS) return true;
  }
  return false;
}

export function readHtmlBody(html: string): HtmlBody {
  // What can't be read in time is shown with all its markup: that hides nothing.
  if (isTooDeep(html)) return { text: html, links: [], hidesWords: false };
  const { documentElement: root } = new DOMParser().parseFromString(html, "text/html");
  const reader = new BodyReader();
  reader.read(root);
  const hidesWords = reader.hidesWords || leavesOutWords(html, root);
  return { text: tidyText(reader.text), links: reader.links(), hidesWords };
}

/** Elements that stand where they can't are left out, and say nothing without attributes. */
const bareTag =
  /<\/?(?:html|head|body|form|table|caption|colgroup|col|tbody|thead|tfoot|tr|td|th)\s*\/?>/gi;
const usualDoctype =
  /^\s*<!doctype html(?: public "-\/\/W3C\/\/DTD X?HTML [\d.]{3,4}(?: Transitional| Strict)?\/\/EN"(?: "http:\/\/www\.w3\.org\/TR\/[a-z\d/-]{5,40}\.dtd")?)?\s*>/i;
const wordsOf = (text: string) => new Set(text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu));

/** The parser drops what makes no sense to it, such as the attributes of a closing tag. */
function leavesOutWords(html: string, root: Element): boolean {
  const source = html.replace(usualDoctype, "").replace(bareTag, " ");
  const kept = wordsOf(root.outerHTML);
  return [...wordsOf(withoutReferences(source))].some((word) => !kept.has(word));
}

const characterReference = /&#?\w{1,31};/g;

/** "&eacute;" and "&#233;" become the letter that they stand for, wherever they are. */
function withoutReferences(html: string): string {
  const references = [...new Set(html.match(characterReference))];
  const list = references.map((reference) => `<i>${reference}</i>`).join("");
  const { body } = new DOMParser().parseFromString(list, "text/html");
  const letters = new Map(
    [...body.children].map(({ textContent }, index) => [references[index], textContent]),
  );
  return html.replace(characterReference, (reference) => letters.get(reference) ?? reference);
}

/** No program shows these. What styles hide is shown here: its author may want it overlooked. */
const unseen = new Set("head style script template title".split(" "));
const blocks = new Set("p div tr h1 h2 h3 h4 h5 h6 blockquote section article".split(" "));
const mediaTags = new Set(
  "img image iframe frame video audio source track embed object input script link use".split(" "),
);
const mediaAttributes = new Set("src srcset poster data href xlink:href".split(" "));
const LINK_TEXT_LENGTH = 120;

/** A colour, a size or the name of a picture in the mail is as long. */
const SHORT = 24;
/** Agents write styles like these, which concern looks alone. */
const plainLooks = /^(?:\s*[a-z][a-z-]{1,30}\s*:[^:;/\\]{1,60}(?:;|$))*\s*$/i;
const lookAttributes = new Set(
  "align bgcolor border cellpadding cellspacing charset color colspan dir face height lang rel role rowspan size target type valign width".split(
    " ",
  ),
);
/** Others could be a sentence of their own. */
const emptyAttributes = new Set(
  "alt checked class controls disabled hidden href id noshade nowrap selected src style title value".split(
    " ",
  ),
);

class BodyReader {
  text = "";
  hidesWords = false;
  readonly #anchors: BodyLink[] = [];
  readonly #others: BodyLink[] = [];
  readonly #styles: BodyLink[] = [];

  read(element: Element, isSeen = true): void {
    const tag = element.localName;
    this.#readAddresses(element, tag);
    if (isMadeUp(element)) this.hidesWords = true;
    const isShown = isSeen && !unseen.has(tag);
    if (tag === "style") this.#readStyles(element.textContent);
    const before = isShown ? textBefore(element, tag) : "";
    this.text += before;
    for (const attribute of element.attributes)
      if (!isPlain(attribute, tag, before)) this.hidesWords = true;
    const inside = tag === "template" ? (element as HTMLTemplateElement).content : element;
    for (const child of inside.childNodes) {
      if (child.nodeType === Node.ELEMENT_NODE) this.read(child as Element, isShown);
      else if (child.nodeType === Node.TEXT_NODE && isShown) this.text += child.nodeValue;
      else if (child.nodeValue?.trim()) this.hidesWords = true;
    }
    if (isShown && tag === "li") this.text += "\n";
    if (isShown && blocks.has(tag)) this.text += "\n\n";
  }

  /** What people press comes first. */
  links(): readonly BodyLink[] {
    const links = new Map<string, BodyLink>();
    for (const link of [...this.#anchors, ...this.#others, ...this.#styles]) {
      const url = link.url.trim();
      const key = `${link.kind} ${url}`;
      if (url !== "" && !/^(?:#|cid:)/i.test(url) && !links.has(key))
        links.set(key, { ...link, url });
    }
    return [...links.values()];
  }

  #readAddresses(element: Element, tag: string): void {
    const href = element.getAttribute("href");
    if (tag === "a" && href !== null) {
      const text = element.textContent.slice(0, 2000).replace(/\s+/g, " ").trim();
      const isSaid = text !== "" && text !== href.trim();
      this.#anchors.push({
        kind: "link",
        url: href,
        ...(isSaid && { text: cutText(text, LINK_TEXT_LENGTH) }),
      });
    }
    for (const { name, value } of element.attributes) {
      if (name === "style") this.#readStyles(value);
      const [kind, urls] = loadedBy(tag, name, value) ?? [];
      for (const url of urls ?? []) if (kind) this.#others.push({ kind, url });
    }
  }

  #readStyles(css: string): void {
    for (const pattern of [cssUrl, cssImport])
      for (const [, double, single, bare] of withoutEscapes(css).matchAll(pattern))
        this.#styles.push({ kind: "style", url: double ?? single ?? bare ?? "" });
  }
}

/** Anything can be the name of an element. */
const isMadeUp = (element: Element) =>
  element instanceof HTMLUnknownElement ||
  !(element instanceof HTMLElement) ||
  element.localName.includes("-");

/** A browser knows the property, and its value. */
function isLook(declaration: string): boolean {
  const [name = "", value = ""] = declaration.split(":");
  return name.trim() === "" || CSS.supports(name.trim(), value.replace(/!\s*important\s*$/i, ""));
}

/** Says nothing that isn't shown, as text or among the addresses. */
function isPlain({ name, value }: Attr, tag: string, shown: string): boolean {
  if (value.trim() === "") return emptyAttributes.has(name) || lookAttributes.has(name);
  if (value === shown) return true;
  if (name === "style") return plainLooks.test(value) && value.split(";").every(isLook);
  if (loadedBy(tag, name, value)) return !/^\s*(?:#|cid:)/i.test(value) || value.length <= SHORT;
  return lookAttributes.has(name) && value.length <= SHORT;
}

function textBefore(element: Element, tag: string): string {
  switch (tag) {
    case "br":
      return "\n";
    case "li":
      return "\n• ";
    case "img":
      return element.getAttribute("alt") ?? "";
    case "input":
      return element.getAttribute("type") === "hidden"
        ? ""
        : (element.getAttribute("value") ?? element.getAttribute("placeholder") ?? "");
    default:
      return "";
  }
}

function tidyText(text: string): string {
  return text
    .replaceAll("\u00a0", " ")
    .split(/\r\n|[\r\n]/)
    .map((line) => {
      const start = line.trimStart();
      return start.startsWith("•") ? `• ${start.slice(1).trim()}` : line.trimEnd();
    })
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

// Longer addresses are cut: each search reads on for so much at the most.
const cssUrl = /url\(\s{0,99}(?:"([^"]{0,2000})|'([^']{0,2000})|([^\s)"']{1,2000}))/gi;
const cssImport = /@import\s{1,99}(?:"([^"]{0,2000})|'([^']{0,2000}))/gi;

/** Styles may write each letter as its number. */
function withoutEscapes(css: string): string {
  return css.replace(/\\(?:([\da-f]{1,6})\s?|([^\n]))/gi, (_, code?: string, letter = "") => {
    const number = Number.parseInt(code ?? "", 16);
    return number > 0 && number <= 0x10ffff ? String.fromCodePoint(number) : letter;
  });
}

type Loaded = readonly [BodyLink["kind"], readonly string[]];

function loadedBy(tag: string, name: string, value: string): Loaded | undefined {
  if (tag === "a" || tag === "area" || tag === "base") {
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
