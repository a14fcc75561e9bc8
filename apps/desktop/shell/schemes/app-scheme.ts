// The workbench's own files, and under "/_media/" what the core holds or fetches.

import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { decodeDrawing } from "@orvane/core/image/read-drawing";
import { APP_ORIGIN, ARTIFACT_SITE, CARD_ORIGIN } from "@orvane/protocol/origins";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import type { CoreHost, MediaFetchResult } from "../core/core-host.ts";
import { pictureBytes } from "../files/outside-files.ts";
import type { DrawingRoom, DrawnPicture } from "./drawing-room.ts";
import { DrawnPictures, isWhole } from "./drawn-pictures.ts";
import {
  type HeaderList,
  headersOfMade,
  rangeHeaders,
  SECURITY_HEADERS,
  textResponse,
} from "./responses.ts";
import type { TrustedUrls } from "./trusted-urls.ts";

export const MAP_EMBED = "https://www.google.com/maps/embed/";

const own = `'self' ${APP_ORIGIN}`;
const APP_PAGE_CSP = [
  `default-src ${own}`,
  `script-src ${own}`,
  `style-src ${own} 'unsafe-inline'`,
  `img-src ${own} data: blob:`,
  `media-src ${own} blob:`,
  `font-src ${own} data:`,
  `connect-src ${own} data: blob:`,
  `frame-src ${CARD_ORIGIN} https://*.${ARTIFACT_SITE} ${MAP_EMBED}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join("; ");

const MEDIA_SANDBOX_CSP = "sandbox; default-src 'none'; style-src 'unsafe-inline'";

const APP_MIME_TYPES = new Map([
  [".html", "text/html; charset=utf-8"],
  [".js", "text/javascript; charset=utf-8"],
  [".mjs", "text/javascript; charset=utf-8"],
  [".css", "text/css; charset=utf-8"],
  [".json", "application/json; charset=utf-8"],
  [".svg", "image/svg+xml"],
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".webp", "image/webp"],
  [".gif", "image/gif"],
  [".woff2", "font/woff2"],
  [".woff", "font/woff"],
  [".ttf", "font/ttf"],
  [".mp3", "audio/mpeg"],
  [".m4a", "audio/mp4"],
  [".wav", "audio/wav"],
  [".ogg", "audio/ogg"],
  [".mp4", "video/mp4"],
  [".webm", "video/webm"],
  [".pdf", "application/pdf"],
]);

function mimeTypeOf(path: string): string {
  return APP_MIME_TYPES.get(extname(path).toLowerCase()) ?? "application/octet-stream";
}

export interface AppSchemeParts {
  readonly rendererDistDir: string;
  readonly trusted: TrustedUrls;
  readonly fetchMedia: CoreHost["fetchMedia"];
  readonly drawings: Pick<DrawingRoom, "draw" | "drawOnce">;
}

export function appSchemeHandler(
  parts: AppSchemeParts,
): (request: HostRequest) => Promise<HostResponse> {
  const pictures = new DrawnPictures(parts.drawings);
  return async (request) => {
    const address = new URL(request.url);
    return address.pathname.startsWith("/_media/")
      ? mediaResponse(parts, pictures, request, address)
      : pageFileResponse(parts.rendererDistDir, address);
  };
}

async function mediaResponse(
  { trusted, fetchMedia, drawings }: AppSchemeParts,
  pictures: DrawnPictures,
  { headers }: HostRequest,
  address: URL,
): Promise<HostResponse> {
  const { pathname, search } = address;
  if (!trusted.isTrustedMediaRequest(headers)) {
    const sender = `origin=${headers.get("origin")} referer=${headers.get("referer")}`;
    console.warn(`[Orvane Main] media refused: ${sender}`);
    return textResponse(403, "Forbidden origin");
  }
  const range = headers.get("range");
  const media = await fetchMedia({ mediaPath: pathname + search, range, origin: "app://orvane" });
  if (!media) return textResponse(404, "Media not found");
  const shared = headersForOtherOrigin(headers.get("origin"));
  const { status, body } = media;
  const sent = [...mediaResponseHeaders(media), ...shared];
  const isDrawing = sent.some(([name, type]) => name === "Content-Type" && isSvg.test(type));
  if (!isDrawing) {
    // Only pictures that are about to be drawn are asked for like this.
    const isDrawn = status === 200 && /^image\//.test(headers.get("accept") ?? "");
    return isDrawn ? pictures.respond(sent, media, address) : { status, headers: sent, body };
  }
  const others = sent.filter(([name]) => name !== "Content-Type");
  // Nobody draws what is sent as text.
  const plain: HeaderList = [["Content-Type", "text/plain"], ...others];
  if (status !== 200 || /[?&]mode=text\b/.test(search)) return { status, headers: plain, body };
  const bytes = await pictureBytes({ contentType: media.contentType, body });
  return drawingResponse(drawings, others, bytes, search);
}

const isSvg = /^\s*image\/svg\+xml\s*(?:;|$)/i;

/** Fills a message. A person who opens it may come closer. */
const DRAWING_SIDE = 1024;
const WHOLE_DRAWING_SIDE = 2048;

/** Strangers can make drawings that keep the window busy for ever: it gets a picture of them. */
async function drawingResponse(
  drawings: AppSchemeParts["drawings"],
  headers: HeaderList,
  bytes: Uint8Array,
  search: string,
): Promise<HostResponse> {
  const side = isWhole(search) ? WHOLE_DRAWING_SIDE : DRAWING_SIDE;
  const draw = async (markup: string) => {
    const picture = await drawings.draw({
      markup,
      targetWidthPx: side,
      targetHeightPx: side,
      maxRetainedPixels: side ** 2,
      attempt: new URLSearchParams(search).get("retry") ?? undefined,
    });
    if (!picture) throw new Error("The drawing is damaged, or takes too long");
    return picture;
  };
  try {
    const markup = decodeDrawing(bytes);
    const looks = asksForScheme.test(markup)
      ? [inScheme(markup, "light"), inScheme(markup, "dark")]
      : [markup];
    const pictures = await Promise.all(looks.map(draw));
    const body = new TextEncoder().encode(inItsSize(pictures));
    return { status: 200, headers: headersOfMade("image/svg+xml", headers), body };
  } catch (error) {
    return textResponse(422, String(error));
  }
}

const asksForScheme = /\(\s*prefers-color-scheme\s*:\s*(?:light|dark)\s*\)/i;

/** Whoever draws it doesn't know the colours of the page where it will stand. */
function inScheme(markup: string, scheme: "light" | "dark"): string {
  return markup.replace(new RegExp(asksForScheme, "gi"), (query) =>
    query.toLowerCase().includes(scheme) ? "(min-width: 0)" : "(max-width: 0)",
  );
}

/** The second of two is for dark pages. */
const ONE_OF_TWO =
  "<style>image+image{display:none}@media (prefers-color-scheme:dark){image{display:none}image+image{display:inline}}</style>";

/** Where it stands, a page gives it the place that it would give to the drawing. */
function inItsSize(pictures: readonly DrawnPicture[]): string {
  const [{ width, height, fillsRoom } = { width: 0, height: 0, fillsRoom: false }] = pictures;
  const size = `width="${width}" height="${height}"`;
  const own = fillsRoom ? "" : size;
  const images = pictures.map(
    ({ bytes }) =>
      `<image ${size} href="data:image/png;base64,${Buffer.from(bytes).toString("base64")}"/>`,
  );
  const style = images.length > 1 ? ONE_OF_TWO : "";
  return `<svg xmlns="http://www.w3.org/2000/svg" ${own} viewBox="0 0 ${width} ${height}">${style}${images.join("")}</svg>`;
}

/** A page server in development has an origin of its own, and its pages read media, too. */
function headersForOtherOrigin(sender: string | null): HeaderList {
  if (!sender || sender === APP_ORIGIN) return [];
  return [
    ["Access-Control-Allow-Origin", sender],
    ["Access-Control-Expose-Headers", "*"],
  ];
}

function mediaResponseHeaders(media: MediaFetchResult): [string, string][] {
  // Whoever sent the file named its type. Of several, browsers would follow the last.
  const named = /^\s*([\w.+-]+\/[\w.+-]+)\s*(?:;[^,\0\r\n]*)?$/.exec(media.contentType)?.[1];
  const type = named?.toLowerCase() ?? "application/octet-stream";
  // Attachments come from the pages' own origin: as script, style or module one of
  // them could run as the application itself.
  const runnable = /(?:java|ecma|live|j)script[\d.]*$|^text\/css$|wasm$/.test(type);
  // Browsers show more types as documents than anybody can list.
  const isInert =
    runnable || (/^(?:image|audio|video)\/|^text\/plain$/.test(type) && !type.endsWith("+xml"));
  const sentType = runnable ? "text/plain; charset=utf-8" : named ? media.contentType : type;
  return [
    ["Content-Type", sentType],
    ...(isInert ? [] : [["Content-Security-Policy", MEDIA_SANDBOX_CSP] as [string, string]]),
    ...SECURITY_HEADERS.map(([name, value]): [string, string] => [name, value]),
    ...rangeHeaders(media).map(([name, value]): [string, string] => [name, value]),
  ];
}

async function pageFileResponse(
  folder: string,
  { pathname, searchParams }: URL,
): Promise<HostResponse> {
  // Windows ask for theirs by names that no file has.
  const isPanel = searchParams.get("surface") === "quick-ask";
  const page = join(folder, isPanel ? "quick-ask.html" : "index.html");
  const wanted = resolve(folder, pathname.replace(/^\/+/, "") || "index.html");
  if (!wanted.startsWith(resolve(folder) + sep)) return textResponse(403, "Forbidden");
  const isFile = await stat(wanted).then(
    (found) => found.isFile(),
    () => false,
  );
  // A script that isn't there must fail as one: a page in its place would run as nonsense.
  if (!isFile && pathname.startsWith("/assets/")) return textResponse(404, "Not found");
  const path = isFile ? wanted : page;
  const body = await readFile(path).catch(() => undefined);
  if (!body) return textResponse(404, "Renderer bundle missing");
  return {
    status: 200,
    headers: [
      ["Content-Type", mimeTypeOf(path)],
      ["Content-Security-Policy", APP_PAGE_CSP],
      ...SECURITY_HEADERS,
    ],
    body,
  };
}
