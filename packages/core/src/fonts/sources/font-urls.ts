// Addresses of fonts and of the stylesheets that list them. They come from whoever embeds the
// viewers, and from stylesheets; only those that this file lets through are ever asked.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";

export const MOST_FACE_BYTES = 30 * 1024 * 1024;
const LONGEST_URL = 8192;

type Scheme = "https" | "http" | "blob" | "data";

export function checkFontUrl(
  value: unknown,
  label: string,
  schemes: readonly Scheme[],
  base?: string,
): string {
  if (typeof value !== "string" || value.trim() === "") {
    throw new TypeError(`${label} must be a non-empty URL string`);
  }
  const isData = schemes.includes("data") && /^\s*data:/i.test(value);
  if (isData) {
    const size = dataUrlPayloadSize(value);
    if (size === undefined) throw new TypeError(`${label} must be a data: URL with a body`);
    if (size > MOST_FACE_BYTES) throw fontSourceLimitError("face", MOST_FACE_BYTES, size);
    return value;
  }
  checkLength(value);
  if (!URL.canParse(value, base)) throw new TypeError(`${label} must be an absolute URL`);
  const { protocol, href } = new URL(value, base);
  if (!schemes.some((scheme) => `${scheme}:` === protocol)) {
    const allowed = schemes.map((scheme) => `${scheme}:`).join(" / ");
    throw new TypeError(`${label} must use ${allowed}`);
  }
  return checkLength(href);
}

function checkLength(url: string): string {
  if (url.length > LONGEST_URL) throw fontSourceLimitError("url", LONGEST_URL, url.length);
  return url;
}

/** The bytes are counted without decoding. An address that has no body has no size. */
export function dataUrlPayloadSize(text: string): number | undefined {
  const comma = text.indexOf(",");
  if (!/^\s*data:/i.test(text) || comma < 0) return undefined;
  const header = text.slice(0, comma);
  if (header.includes("#")) return undefined;
  checkLength(header);
  const fragment = text.indexOf("#", comma);
  const body = text.slice(comma + 1, fragment < 0 ? undefined : fragment).trimEnd();
  const escapes = body.match(/%[0-9a-f]{2}/gi)?.length ?? 0;
  if (!/;\s*base64\s*$/i.test(header)) return body.length - 2 * escapes;
  const letters = body.length - 2 * escapes;
  const padding = /={0,2}$/.exec(body)?.[0].length ?? 0;
  return Math.floor(((letters - (letters % 4 === 0 ? padding : 0)) * 3) / 4);
}

/** The query stands in the address as it is. */
export function expandFontUrlTemplate(template: string, family: string, query = ""): string {
  const encoded = encodeURIComponent(family.toWellFormed()).replaceAll("%20", "+");
  const url = template.replaceAll("{family}", () => encoded).replaceAll("{query}", () => query);
  return checkLength(new URL(checkLength(url)).href);
}
