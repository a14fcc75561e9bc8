// What names and addresses of files tell. An address may carry the file's name in
// its query.

import { FILES_PATH, MEDIA_FILES_PREFIX } from "@orvane/protocol/origins";
import { sizedImageUrl, toMediaUrl } from "../../data/media-url.ts";

export interface FileFacts {
  readonly name: string;
  readonly url: string;
  readonly mimeType?: string | undefined;
}

/** The letters after the last point of a name, which may ask: "Why?.pdf". Empty without any. */
export function fileExtension(name: string): string {
  return (/\.([a-z\d]{1,8})$/i.exec(name)?.[1] ?? "").toLowerCase();
}

export function addressExtension(url: string): string {
  return fileExtension(url.split("?", 1)[0] ?? "");
}

/** The endings come from the name, the address, and the name within the address. */
export function candidateExtensions({ name, url }: Pick<FileFacts, "name" | "url">): string[] {
  const query = url.includes("?") ? url.slice(url.indexOf("?") + 1) : "";
  const named = new URLSearchParams(query).get("name") ?? "";
  return [fileExtension(name), addressExtension(url), fileExtension(named)];
}

/** The name to keep the file under: other applications go by its ending. */
export function fileNameWithExtension(file: Pick<FileFacts, "name" | "url">): string {
  const [own, ...others] = candidateExtensions(file);
  const found = others.find(Boolean);
  return own || !found ? file.name : `${file.name.replace(/(?<!\.)\.+$/, "")}.${found}`;
}

/** Some files of code are known by their whole name. */
export function codeNamed(name: string): "dockerfile" | "makefile" | undefined {
  if (/^dockerfile(?:\.|$)/i.test(name)) return "dockerfile";
  return /^(?:gnu)?makefile$/i.test(name) ? "makefile" : undefined;
}

export function isMarkdownName(name: string): boolean {
  return ["md", "markdown"].includes(fileExtension(name));
}

export function isHtmlName(name: string): boolean {
  return ["html", "htm"].includes(fileExtension(name));
}

export function isSvgFile({ url, name, mimeType }: FileFacts): boolean {
  return mimeType === "image/svg+xml" || (fileExtension(name) || addressExtension(url)) === "svg";
}

function withQuery(url: string, name: string, value: string): string {
  return `${url}${url.includes("?") ? "&" : "?"}${name}=${value}`;
}

export function withMediaMode(url: string, mode: string): string {
  return withQuery(url, "mode", mode);
}

/** Freshly staged pictures have addresses of the page's own, which take no query. */
export function withRetry(url: string, count: number): string {
  return count === 0 || url.startsWith("blob:") ? url : withQuery(url, "retry", String(count));
}

/** Wavefront models are drawn as they are, others as the service prepares them. */
export function modelViewUrl(url: string): string {
  return addressExtension(url) === "obj" ? url : withMediaMode(url, "model3d");
}

/** The smallest stored copy that fills so many pixels, or the whole picture. */
export function resolveImageSrc(src: string, pixels?: number): string {
  if (pixels === undefined) return toMediaUrl(src);
  const path = src.startsWith(MEDIA_FILES_PREFIX)
    ? FILES_PATH + src.slice(MEDIA_FILES_PREFIX.length)
    : src;
  return toMediaUrl(sizedImageUrl(path, pixels));
}

/** Keeps both ends of a long name, and its ending. Counts whole characters. */
export function middleEllipsis(name: string, max = 28): string {
  const letters = Array.from(name);
  if (letters.length <= max) return name;
  const dot = letters.lastIndexOf(".");
  const ending = letters.slice(dot);
  if (dot > 0 && ending.length <= 9) {
    const budget = Math.max(8, max - ending.length - 1);
    const head = Math.ceil(budget * 0.65);
    const tail = Math.max(2, budget - head);
    if (dot > head + tail) {
      const end = [...letters.slice(dot - tail, dot), ...ending];
      return `${letters.slice(0, head).join("")}…${end.join("")}`;
    }
  }
  const head = Math.ceil((max - 1) * 0.65);
  const tail = Math.max(3, max - 1 - head);
  return `${letters.slice(0, head).join("")}…${letters.slice(-tail).join("")}`;
}
