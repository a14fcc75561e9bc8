// Files in the arguments of a tool are addresses. The workspace's own open in the
// application; of others the person sees from which host they come, and whether their
// address still holds.

import { FILES_PATH } from "@orvane/protocol/origins";
import { SERVICE_HOSTS } from "@orvane/protocol/service";
import { snakeKey } from "@orvane/protocol/tool-words";
import { unescaped } from "@orvane/protocol/unescaped";
import { isOwnHost } from "../../data/web-origin.ts";
import { fileExtension } from "../../design/files/names.ts";

export interface FileLink {
  readonly name: string;
  readonly ext: string;
  readonly originalUrl: string;
  /**
   * For the workspace's own files a path under FILES_PATH that carries a name; for others the
   * address as it was given.
   */
  readonly previewUrl: string;
  /** One of the workspace's own files. */
  readonly isInternal: boolean;
  readonly expired: boolean;
  /** Only of a host that isn't ours. */
  readonly host: string | null;
}

const fileKeys = new Set(
  "attachment attachments file files file_url file_urls media_url media_urls".split(" "),
);

/** Undefined when the argument isn't files alone, and must be shown as it is. */
export function fileLinksOfArgument(
  key: string,
  value: unknown,
  now = Date.now(),
): FileLink[] | undefined {
  const isFileKey = fileKeys.has(snakeKey(key));
  const items: readonly unknown[] = Array.isArray(value) ? value : [value];
  const links = items.flatMap((item) => linkOfItem(item, isFileKey, now) ?? []);
  // Each item has to give a link. Of a link and a note only one is left, which isn't two, and the
  // whole argument goes back to be shown as a value. An empty list gives undefined too.
  return items.length > 0 && links.length === items.length ? links : undefined;
}

function linkOfItem(item: unknown, isFileKey: boolean, now: number): FileLink | undefined {
  // Under a file key, a web address or a path under FILES_PATH is enough. Under another name the
  // address itself has to look like a file, or ordinary links would become attachments.
  if (typeof item === "string")
    return isFileKey || looksLikeFileUrl(item) ? parseFileLink(item, now) : undefined;
  if (!isFileKey || typeof item !== "object" || item === null) return undefined;
  const {
    url,
    file_url: fileUrl,
    name,
    filename,
    ...more
  } = item as Readonly<Record<string, unknown>>;
  // A chip shows one address and one name: whoever says more is shown as it is.
  const others = [url && fileUrl, name && filename, ...Object.values(more)];
  // A size of 1024 beside the address is let pass, a note in words is not. The first two entries
  // are filled only when both spellings are given.
  if (others.some((value) => value && !["number", "boolean"].includes(typeof value)))
    return undefined;
  const text = (...values: readonly unknown[]) =>
    values.find((value): value is string => typeof value === "string") ?? "";
  return parseFileLink(text(url, fileUrl), now, text(name, filename));
}

const isUrlLike = (text: string) => /^https?:\/\/\S+$/i.test(text) || text.startsWith(FILES_PATH);

const uploads = /(?:^|\/)(uploads\/(?:ws|group|dm)\/.+)/;

function looksLikeFileUrl(value: string): boolean {
  const text = value.trim();
  if (!isUrlLike(text)) return false;
  if (text.startsWith(FILES_PATH)) return true;
  if (!URL.canParse(text)) return false;
  const { pathname, searchParams } = new URL(text);
  return (
    valuesOf(searchParams, "response-content-disposition").length > 0 ||
    /(?:^|\/)uploads\/(?:ws|group|dm)\//i.test(unescaped(pathname))
  );
}

export function parseFileLink(
  value: string,
  now = Date.now(),
  fallbackName = "",
): FileLink | undefined {
  const text = value.trim();
  // Gives paths without a host something to be parsed against. It shows in no result, since
  // originalUrl keeps the text and host stays null for a path.
  const base = "https://files.invalid";
  if (!isUrlLike(text) || !URL.canParse(text, base)) return undefined;
  const { pathname, searchParams, host } = new URL(text, base);

  const lastSegment = unescaped(pathname.split("/").filter(Boolean).at(-1) ?? "").trim();
  const [disposition = ""] = valuesOf(
    searchParams,
    "response-content-disposition",
    "content-disposition",
  );
  const candidates = [
    fileNameFromDisposition(disposition),
    fallbackName.trim(),
    searchParams.get("name")?.trim(),
    lastSegment,
  ];
  // The first name that isn't empty is used, and of it only what follows the last slash or
  // backslash: "a/b/report.pdf" becomes "report.pdf".
  const name = candidates.find(Boolean)?.split(/[\\/]/).at(-1) || "attachment";
  const link = {
    name,
    ext: fileExtension(name) || fileExtension(lastSegment),
    originalUrl: text,
    expired: false,
    host: null,
  };
  const withName = (address: string) =>
    `${address}${address.includes("?") ? "&" : "?"}name=${encodeURIComponent(name)}`;

  // Both are asked because parsing resolves "..": a text may begin with FILES_PATH and still lead
  // out of it.
  if (text.startsWith(FILES_PATH) && pathname.startsWith(FILES_PATH)) {
    const previewUrl = searchParams.has("name") ? text : withName(text);
    return { ...link, previewUrl, isInternal: true };
  }
  const isTrusted = isTrustedFileUrl(text);
  const upload = isTrusted ? uploads.exec(unescaped(pathname))?.[1]?.split("/") : undefined;
  // An upload on our own hosts is opened through FILES_PATH instead. A ".." among its parts keeps
  // it with the outside addresses, as it could lead out of the uploads.
  if (upload && !upload.includes("..")) {
    const path = upload.filter(Boolean).map(encodeURIComponent).join("/");
    return { ...link, previewUrl: withName(FILES_PATH + path), isInternal: true };
  }
  const expiry = presignedUrlExpiry(searchParams);
  return {
    ...link,
    previewUrl: text,
    isInternal: false,
    expired: expiry !== undefined && now >= expiry,
    host: isTrusted || !/^https?:/i.test(text) ? null : host,
  };
}

/** The address is on a host of ours, over a safe connection, and with nobody's name in it. */
function isTrustedFileUrl(value: string): boolean {
  const text = value.trim();
  // A path with one slash stays on the present host; with two, a browser takes what follows for
  // another host.
  if (/^\/(?!\/)/.test(text)) return true;
  if (!URL.canParse(text)) return false;
  const { protocol, host, hostname, username, password } = new URL(text);
  if (username || password) return false;
  const isService = SERVICE_HOSTS.some(
    (domain) => hostname === domain || hostname.endsWith(`.${domain}`),
  );
  // Without https only a host that isOwnHost knows passes, and not if it is a service host as
  // well.
  return protocol === "https:" ? isService || isOwnHost(host) : isOwnHost(host) && !isService;
}

/** When the address stops working, for those that say so. */
function presignedUrlExpiry(query: URLSearchParams): number | undefined {
  const date = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/i.exec(
    valuesOf(query, "x-amz-date").at(-1) ?? "",
  );
  const seconds = valuesOf(query, "x-amz-expires").at(-1);
  if (!date || !seconds || !(Number(seconds) >= 0) || !Number.isFinite(Number(seconds)))
    return undefined;
  // Date.UTC counts months from 0, hence the minus one. A signature made at 12:00 UTC with 3600
  // seconds to live gives 13:00 UTC.
  const [year = 0, month = 1, ...rest] = date.slice(1).map(Number);
  return Date.UTC(year, month - 1, ...rest) + Number(seconds) * 1000;
}

function valuesOf(query: URLSearchParams, ...names: readonly string[]): string[] {
  // The names to look for have to be given in lower case, as only those of the query are lowered.
  return [...query].flatMap(([name, value]) =>
    names.includes(name.toLowerCase()) ? [value.trim()] : [],
  );
}

function fileNameFromDisposition(disposition: string): string | undefined {
  // The extended form wins where both are given. The plain pattern below doesn't match it, since a
  // star stands before its equals sign.
  const extended = /filename\*\s*=\s*(?:UTF-8)?''([^;\s]+)/i.exec(disposition)?.[1];
  const named = unescaped(extended?.replace(/^["']|["']$/g, "") ?? "").trim();
  if (named) return named;
  const [, double, single, bare] =
    /filename\s*=\s*(?:"([^"]*)"|'([^']*)'|([^;\s]+))/i.exec(disposition) ?? [];
  return unescaped(double ?? single ?? bare ?? "").trim() || undefined;
}
