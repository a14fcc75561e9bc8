// What an artifact view's own host serves: the artifact itself, or a viewer of ours
// and the document that it shows. Everything else that the view asks for goes out
// over a checked address, or not at all.

import { readFile } from "node:fs/promises";
import { extname, resolve, sep } from "node:path";
import { decodeDrawing } from "@orvane/core/image/read-drawing";
import {
  type ArtifactViewContent,
  FILE_FORMAT_HEADER,
  FILE_NAME_HEADER,
} from "@orvane/protocol/bridge";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import type { CoreHost } from "../core/core-host.ts";
import { artifactMediaResponse } from "../schemes/artifact-media.ts";
import type { DrawingRoom } from "../schemes/drawing-room.ts";
import type { HeaderList } from "../schemes/responses.ts";
import { fetchElsewhere } from "./fetch-elsewhere.ts";
import { pdfContentDisposition, pdfFileName } from "./pdf-name.ts";

const MIB = 1024 * 1024;

/**
 * All is forbidden that is not named here. Scripts may be inline or come over https, but forms
 * cannot be sent and the base address cannot be changed.
 */
const HTML_ARTIFACT_CSP =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' https: data: blob:; style-src 'unsafe-inline' https: data: blob:; img-src https: data: blob:; media-src https: data: blob:; font-src https: data: blob:; connect-src https: wss: data: blob:; worker-src blob: data:; child-src https: blob: data:; frame-src https: blob: data:; form-action 'none'; base-uri 'none'";
/**
 * Scripts have no entry, so they fall back to default-src and come from the view's own host alone.
 */
const MODEL_VIEWER_CSP =
  "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; connect-src 'self' data: blob:; worker-src 'self' blob:; form-action 'none'; base-uri 'none'";
/**
 * Compiling WebAssembly needs 'wasm-unsafe-eval'; ordinary eval stays forbidden.
 */
const OFFICE_VIEWER_CSP =
  "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; media-src 'self' data: blob:; font-src 'self' data: blob:; connect-src 'self' data: blob:; worker-src 'self' blob:; form-action 'none'; base-uri 'none'";

/**
 * Also the list of what may be read from the folder: #viewerFile answers 404 for any other
 * extension.
 */
const VIEWER_MIME_TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
};

export interface ViewSiteParts {
  readonly rendererDistDir: string;
  readonly fetchMedia: CoreHost["fetchMedia"];
  readonly drawings: Pick<DrawingRoom, "drawOnce">;
  /** The origin of a development page server. */
  readonly pageServer: string | undefined;
}

export class ViewSite {
  readonly #parts: ViewSiteParts;

  constructor(parts: ViewSiteParts) {
    this.#parts = parts;
  }

  /**
   * The host decides alone: the view's own is answered from here, each other one goes through
   * fetchElsewhere.
   */
  async answer(
    request: HostRequest,
    host: string,
    content: ArtifactViewContent,
  ): Promise<HostResponse> {
    if (new URL(request.url).hostname === host) return this.#serve(request, content);
    return fetchElsewhere(request);
  }

  #serve(request: HostRequest, content: ArtifactViewContent): HostResponse | Promise<HostResponse> {
    const { pathname } = new URL(request.url);
    // The cast holds because only the PDF, model and office cases call this, and those carry a
    // media address or bytes. The limit is given in MiB.
    const document = (contentType: string, mib: number, headers: HeaderList) =>
      this.#document(request, content as DocumentSource, contentType, mib * MIB, headers);
    switch (content.kind) {
      case "empty":
        return notFound;
      case "html": {
        // The page is one document without files of its own, so other paths on its host find
        // nothing.
        if (pathname !== "/") return notFound;
        const policy = policyHeader(HTML_ARTIFACT_CSP);
        return found("text/html; charset=utf-8", new TextEncoder().encode(content.html), policy);
      }
      case "pdf": {
        if (pathname !== "/") return notFound;
        // If neither the content nor its address has a name, nameIn gives an empty text and
        // pdfFileName turns it into "document.pdf".
        const name = pdfContentDisposition(pdfFileName(content.name ?? nameIn(content.mediaUrl)));
        return document("application/pdf", 100, [["Content-Disposition", name]]);
      }
      case "model3d": {
        const policy = viewerPolicy(MODEL_VIEWER_CSP, request.url);
        // One path is the document, the others are files of the viewer that shows it.
        if (pathname !== "/model") return this.#viewerFile(request.url, policy);
        return document("application/octet-stream", 50, policy);
      }
      case "office": {
        if (pathname === "/drawing") return this.#drawing(request);
        const policy = viewerPolicy(OFFICE_VIEWER_CSP, request.url);
        if (pathname !== "/document") return this.#viewerFile(request.url, policy);
        // A header cannot carry every letter, so the name is encoded. Half of a surrogate pair
        // would make encodeURIComponent throw, hence toWellFormed first.
        const name = encodeURIComponent((content.name ?? "").toWellFormed());
        const headers: HeaderList = [
          ...policy,
          [FILE_NAME_HEADER, name],
          [FILE_FORMAT_HEADER, content.format],
        ];
        return document("application/octet-stream", 50, headers);
      }
    }
  }

  #document(
    request: HostRequest,
    { mediaUrl, bytes }: DocumentSource,
    contentType: string,
    limit: number,
    headers: HeaderList,
  ): HostResponse | Promise<HostResponse> {
    // An address goes before bytes if both are there. The request is passed along with it, as is
    // the limit; with neither source the answer is 404.
    if (mediaUrl !== undefined) {
      const wanted = { mediaUrl, contentType, limit, headers };
      return artifactMediaResponse(this.#parts.fetchMedia, request, wanted);
    }
    return bytes ? found(contentType, new Uint8Array(bytes), headers) : notFound;
  }

  /** A picture of a drawing that the document holds. */
  async #drawing({ url, body }: HostRequest): Promise<HostResponse> {
    const { searchParams } = new URL(url);
    // A parameter that is missing becomes 0, and one that is no number becomes NaN.
    const numberOf = (name: string) => Number(searchParams.get(name));
    // Without a body nothing is drawn, and that ends in 404 just like a drawing that yields no
    // picture.
    const picture =
      body &&
      (await this.#parts.drawings.drawOnce({
        markup: decodeDrawing(body),
        targetWidthPx: numberOf("width"),
        targetHeightPx: numberOf("height"),
        maxRetainedPixels: numberOf("most"),
      }));
    return picture ? found("image/png", picture.bytes, []) : notFound;
  }

  /** What the page needs in which drawings of strangers become pictures. */
  drawingFile(url: string): Promise<HostResponse> {
    return this.#viewerFile(url, viewerPolicy(OFFICE_VIEWER_CSP, url));
  }

  async #viewerFile(url: string, policy: HeaderList): Promise<HostResponse> {
    const { pathname, search } = new URL(url);
    const { rendererDistDir, pageServer } = this.#parts;
    // In development the files come from the page server. Its status and type are kept, but its
    // other headers are dropped, so the policy is the same as for files from the folder.
    if (pageServer) {
      const served = await fetch(pageServer + pathname + search);
      const type = served.headers.get("content-type") ?? "text/plain";
      return {
        ...found(type, new Uint8Array(await served.arrayBuffer()), policy),
        status: served.status,
      };
    }
    // The dot makes the path relative; with its leading slash alone, resolve would start at the
    // root of the disk and forget the folder.
    const path = resolve(rendererDistDir, `.${pathname}`);
    const type = VIEWER_MIME_TYPES[extname(path)];
    // The separator matters: without it, a folder "dist-old" beside "dist" would pass as part of
    // it.
    if (!type || !path.startsWith(resolve(rendererDistDir) + sep)) return notFound;
    // A file that is missing or cannot be read is answered with 404, not with an error.
    const file = await readFile(path).catch(() => undefined);
    return file ? found(type, file, policy) : notFound;
  }
}

interface DocumentSource {
  readonly mediaUrl?: string;
  readonly bytes?: ArrayBuffer;
}

const notFound: HostResponse = { status: 404, headers: [], body: null };

/**
 * Builds each successful answer. The type is binding, since browsers may not guess another, and
 * nothing is stored, so a view that loads again asks again.
 */
function found(contentType: string, body: Uint8Array, headers: HeaderList): HostResponse {
  return {
    status: 200,
    headers: [
      ["Content-Type", contentType],
      ["X-Content-Type-Options", "nosniff"],
      ["Cache-Control", "no-store"],
      ...headers,
    ],
    body,
  };
}

function policyHeader(policy: string): HeaderList {
  return [["Content-Security-Policy", policy]];
}

/**
 * A worker has the policy of its program. That is large, and a large answer comes from an address
 * of its own, which 'self' would mean: programs name their site instead.
 */
function viewerPolicy(policy: string, url: string): HeaderList {
  const { origin, pathname } = new URL(url);
  // In an answer for a path that ends in ".js", each 'self' gives way to the origin of the
  // request; other files keep the policy as written.
  return policyHeader(pathname.endsWith(".js") ? policy.replaceAll("'self'", origin) : policy);
}

/** The name that a media address carries for its file. */
export function nameIn(mediaUrl = ""): string {
  // An address that ends in "?name=a%20b.pdf" gives "a b.pdf". Without a query, or without a name
  // in it, the result is an empty text.
  return new URLSearchParams(mediaUrl.split("?")[1]).get("name") ?? "";
}
