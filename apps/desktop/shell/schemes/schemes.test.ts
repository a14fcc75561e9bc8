/*
 * Calls the handlers of the application's and the cards' addresses directly, with no window or
 * network. Most tests hand a few methods of a core to `serving`, which puts a handler over a new
 * folder and returns a function that asks it for a path. Where a core names a stream, the body
 * comes from its `readMedia`, piece by piece until it returns null, so what a test hands out is
 * used up by reading. Expected sizes and counts follow from the limits on dots, turns and steps in
 * the modules for pictures, and change with them.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { APP_ORIGIN, CARD_ORIGIN } from "@orvane/protocol/origins";
import { expect, test } from "vitest";
import type { ServedCore } from "../core/serve-core.ts";
import { openTestCore } from "../test-core.ts";
import { testFolder } from "../test-folder.ts";
import { appSchemeHandler } from "./app-scheme.ts";
import { cardSchemeHandler } from "./card-scheme.ts";
import type { DrawingRoom } from "./drawing-room.ts";
import { normalizeMediaPath, TrustedUrls } from "./trusted-urls.ts";

/**
 * Unless a test passes its own `drawOnce`, no smaller copy can be made: a picture that is too
 * large to be sent whole then ends as a 413.
 */
async function serving(
  media: Partial<ServedCore>,
  pageServer?: string,
  drawOnce: DrawingRoom["drawOnce"] = async () => undefined,
) {
  const folder = testFolder();
  const rendererDistDir = join(folder, "renderer");
  mkdirSync(rendererDistDir);
  writeFileSync(join(rendererDistDir, "index.html"), "<p>page");
  writeFileSync(join(rendererDistDir, "quick-ask.html"), "<p>panel");
  // It lies beside the served folder, one level up, where a path that climbs out would find it.
  writeFileSync(join(folder, "secret.txt"), "secret");
  const { fetchMedia } = await openTestCore(media);
  const answer = appSchemeHandler({
    rendererDistDir,
    trusted: new TrustedUrls(pageServer),
    fetchMedia,
    drawings: {
      drawOnce,
      // The markup comes back as the bytes of the picture, so that a test can read from the answer
      // what was to be drawn. Markup with "slow" in it fails unless the attempt is "1", and a
      // viewBox stands for a drawing without a size of its own.
      draw: async ({ markup, attempt }) => {
        const fillsRoom = markup.includes("viewBox");
        const isDrawn = !markup.includes("slow") || attempt === "1";
        return isDrawn
          ? { bytes: Buffer.from(markup), width: 40, height: 20, fillsRoom }
          : undefined;
      },
    },
  });
  return async (path: string, headers: Readonly<Record<string, string>> = {}) => {
    const url = APP_ORIGIN + path;
    const response = await answer({ url, method: "GET", headers: new Headers(headers) });
    // Tests can then look names up in any case. The pairs are copied because the list is readonly
    // and the constructor's type asks for pairs that can change.
    return { ...response, headers: new Headers(response.headers.map((pair) => [...pair])) };
  };
}

const text = async (body: unknown) => new Response(body as Uint8Array<ArrayBuffer>).text();

test("media streams chunk by chunk, and a dropped request closes the core's stream", async () => {
  const closed: string[] = [];
  let read = 0;
  const fetch = await serving({
    fetchMedia: async (_account, path, range, origin) => {
      expect([path, range, origin]).toEqual(["/_media/files/1?mode=x", "bytes=2-", "app://orvane"]);
      const contentRange = "bytes 2-9/10";
      return {
        status: 206,
        contentType: "video/mp4",
        contentRange,
        contentLength: 8,
        streamId: "s",
      };
    },
    // It never returns null, so this stream has no end of its own and only the cancelling below
    // can close it.
    readMedia: async () => {
      read += 1;
      return new Uint8Array([read]);
    },
    closeMedia: (id) => void closed.push(id),
  });
  const { status, headers, body } = await fetch("/_media/files/1?mode=x", { range: "bytes=2-" });
  expect([status, headers.get("content-range")]).toEqual([206, "bytes 2-9/10"]);
  const reader = (body as ReadableStream<Uint8Array>).getReader();
  expect((await reader.read()).value).toEqual(new Uint8Array([1]));
  // One read by the page has led to one read from the core: nothing was fetched ahead.
  expect(read).toBe(1);
  await reader.cancel();
  expect(closed).toEqual(["s"]);
});

test("the pages of a development server read media from their own origin, no others", async () => {
  const media = { fetchMedia: async () => ({ status: 200, contentType: "image/png" }) };
  const pageServer = "http://localhost:5173";
  const fetch = await serving(media, pageServer);
  const sharedWith = async (origin: string) => {
    const { status, headers } = await fetch("/_media/files/1", { origin });
    return [status, headers.get("access-control-allow-origin")];
  };
  expect(await sharedWith(pageServer)).toEqual([200, pageServer]);
  // The application's own pages are let in too, but need no header that shares the answer with
  // another origin.
  expect(await sharedWith(APP_ORIGIN)).toEqual([200, null]);
  expect(await sharedWith("https://example.com")).toEqual([403, null]);
});

// Each row has the type that the core names, the type that is sent, and whether the answer is
// sandboxed. Scripts turn into plain text. A list of types or one with a NUL becomes mere bytes.
// HTML, XSL and SVG keep their type, but only within a sandbox.
test.each([
  ["text/javascript; charset=utf-8", "text/plain; charset=utf-8", false],
  ["text/javascript1.5", "text/plain; charset=utf-8", false],
  ["text/jscript", "text/plain; charset=utf-8", false],
  ["text/plain, text/javascript", "application/octet-stream", true],
  ["image/png\0Content-Security-Policy: none", "application/octet-stream", true],
  ["application/wasm", "text/plain; charset=utf-8", false],
  ["text/html", "text/html", true],
  ["text/xsl", "text/xsl", true],
  ["image/svg+xml", "image/svg+xml", true],
  ["image/png", "image/png", false],
])("an attachment of type %s can't act as the application", async (type, sentType, sandboxed) => {
  const fetch = await serving({ fetchMedia: async () => ({ status: 200, contentType: type }) });
  const { headers } = await fetch("/_media/files/1");
  expect(headers.get("content-type")).toBe(sentType);
  // Without the header the chain gives undefined, which counts as not sandboxed.
  expect(headers.get("content-security-policy")?.startsWith("sandbox;") ?? false).toBe(sandboxed);
});

test("pages get pictures of drawings, and none of what can't be drawn in time", async () => {
  const slow = "<svg><g id='slow'/></svg>";
  const answerFor = async (drawing: string, query = "") => {
    // A new list for each request, as reading empties it. The second read gets null, which ends
    // the body.
    const chunks = [new TextEncoder().encode(drawing)];
    const fetch = await serving({
      fetchMedia: async () => ({
        status: 200,
        contentType: "IMAGE/svg+xml; charset=x",
        streamId: "s",
      }),
      readMedia: async () => chunks.shift() ?? null,
    });
    const { status, headers, body: sent } = await fetch(`/_media/files/1${query}`);
    return [status, headers.get("content-type"), await text(sent)];
  };
  // The width of 40 is the one that `draw` reports above. The picture itself is embedded in an SVG
  // as a data URL.
  expect(await answerFor("<svg><g/></svg>")).toEqual([
    200,
    "image/svg+xml",
    expect.stringMatching(
      /^<svg [^<>]*width="40"[^<>]*><image [^<>]*"data:image\/png;[^<>]*><\/svg>$/,
    ),
  ]);
  // Charts ask for all the room there is.
  const chart = '<svg viewBox="0 0 4 2"/>';
  // Here viewBox comes right after the namespace, with no width before it, because `draw` said
  // that the picture fills the room.
  expect(await answerFor(chart)).toContainEqual(
    expect.stringMatching(/^<svg xmlns="\S+" +viewBox/),
  );
  // One picture is for light pages, the other for dark ones.
  const [, , both] = await answerFor(
    "<svg><style>@media (Prefers-Color-Scheme:dark){a{}}@media (prefers-color-scheme: light){b{}}</style></svg>",
  );
  // Decoding each embedded picture gives back the markup that was drawn. Its conditions on the
  // colour scheme have become ones that always or never hold: "min-width: 0" is true of any width,
  // and "max-width: 0" of none that can be seen. The first picture thus has dark off and light on,
  // the second the reverse. The odd case and the missing space in the markup check that both
  // spellings are found.
  const drawn = String(both).matchAll(/base64,([^"]+)/g);
  expect(Array.from(drawn, ([, png = ""]) => atob(png).match(/(?<=@media ).*?(?=\{)/g))).toEqual([
    ["(max-width: 0)", "(min-width: 0)"],
    ["(min-width: 0)", "(max-width: 0)"],
  ]);
  expect(await answerFor(slow)).toEqual([422, "text/plain; charset=utf-8", expect.anything()]);
  // The number of the retry reaches `draw` as its attempt, so the same markup succeeds this time.
  expect(await answerFor(slow, "?retry=1")).toContain(200);
  // Its markup can be read.
  expect(await answerFor(slow, "?mode=text")).toEqual([200, "text/plain", slow]);
});

/**
 * Only the head is a real PNG: the signature and the start of the header chunk, then width and
 * height as big-endian numbers at 16 and 20. That chunk ends at byte 33, so `next` is where the
 * following one begins. The rest is filler that nobody decodes.
 */
const pngOf = (side: number, next = "") => {
  const png = Buffer.alloc(90_000, 7);
  png.write("89504e470d0a1a0a0000000d49484452", "hex");
  png.write(next, 33, "hex");
  png.writeUInt32BE(side, 16);
  png.writeUInt32BE(side, 20);
  return png;
};

test("windows that show a picture smaller than it is share one copy, which is kept", async () => {
  const copyPlace = { name: "oak.960" };
  const streams = new Map<string, Buffer>();
  const kept: unknown[][] = [];
  const orders: unknown[] = [];
  const small = new Uint8Array([0xff, 1]);
  const fetch = await serving(
    {
      fetchMedia: async (_account, path) => {
        const streamId = `${streams.size}`;
        streams.set(streamId, pngOf(path.includes("little") ? 1000 : 3000));
        // Only these two names at this width have a place for a copy. For other requests the width
        // in the address doesn't count.
        return {
          status: 200,
          contentType: "image/png",
          contentLength: 90_000,
          streamId,
          ...(/(?:oak|little).*w=960/.test(path) && { copyPlace }),
        };
      },
      readMedia: async (id) => {
        const bytes = streams.get(id);
        streams.delete(id);
        return bytes ?? null;
      },
      keepCopy: async (...copy) => void kept.push(copy),
    },
    undefined,
    async (order) => {
      orders.push(order);
      return { bytes: small, width: 960, height: 960, fillsRoom: false };
    },
  );
  const ask = async (path: string) => {
    const { headers, body } = await fetch(path, { accept: "image/*" });
    const bytes = await new Response(body as Uint8Array<ArrayBuffer>).arrayBuffer();
    return [headers.get("content-type"), headers.get("content-length"), bytes.byteLength];
  };
  // All three ask before a copy exists, so they share the one that is being made. The picture has
  // 3000 * 3000 = 9,000,000 dots, more than the 2 * 960 * 960 = 1,843,200 up to which it would be
  // sent as it is. The third doesn't wait for the copy, and gets an empty SVG of the same shape.
  const answers = await Promise.all(
    ["", "", "&place=first"].map((more) => ask(`/_media/files/oak?w=960${more}`)),
  );
  const copy = ["image/jpeg", null, 2];
  expect(answers).toEqual([copy, copy, ["image/svg+xml", null, expect.any(Number)]]);
  expect(orders).toEqual([{ original: pngOf(3000), mostWidth: 960 }]);
  // The copy is handed to the core apart from the answers, so it may arrive after them.
  await expect.poll(() => kept).toEqual([[copyPlace, small]]);
  // Nothing is gained by a copy of these, and who looks closely gets the picture itself.
  for (const path of ["little?w=960", "copied?w=960", "oak?w=2048", "oak"])
    expect(await ask(`/_media/files/${path}`)).toEqual(["image/png", "90000", 90_000]);
  expect(orders).toHaveLength(1);
});

test("of many photos, those that were asked for last are copied first", async () => {
  const drawn: number[] = [];
  const streams = new Map<string, Buffer>();
  const fetch = await serving(
    {
      fetchMedia: async (_account, path) => {
        // A match turns into its text when it is made a number, so the path
        // "/_media/files/3004?w=960" gives 3004.
        const side = Number(/\d{4}/.exec(path));
        streams.set(path, pngOf(side));
        return { status: 200, contentType: "image/png", streamId: path, copyPlace: { name: path } };
      },
      readMedia: async (id) => {
        const bytes = streams.get(id);
        streams.delete(id);
        return bytes ?? null;
      },
    },
    undefined,
    async (order) => {
      // An order carries no name, so the width in the header of the PNG tells which picture it is.
      const side = "original" in order ? Buffer.from(order.original).readUInt32BE(16) : 0;
      drawn.push(side);
      // Nobody hears of the first ones again.
      return side < 3004 ? new Promise(() => {}) : undefined;
    },
  );
  const ask = (side: number) => fetch(`/_media/files/${side}?w=960`, { accept: "image/*" });
  // While 3000 to 3003 are being copied, 3004, 3005 and 3006 wait in this order. Asking for 3004
  // again moves it to the end, which leaves 3005, 3006, 3004. Turns are given from the end, so
  // 3004 is drawn next, then 3006, then 3005.
  for (const side of [3000, 3001, 3002, 3003, 3004, 3005, 3006, 3004]) {
    void ask(side);
    // Lets each request get as far as the queue before the next one is made, as the order is what
    // counts. Waiting for the answers instead would never end.
    await new Promise(setImmediate);
  }
  await expect.poll(() => drawn).toEqual([3000, 3001, 3002, 3003, 3004, 3006, 3005]);
});

test("a page is given no picture that it would draw for ever", async () => {
  // Gives the status of a refusal, or else whether the bytes arrived unchanged.
  const answerFor = async (side: number, query: string, accept: string, next?: string) => {
    const png = pngOf(side, next);
    // The size is in two pieces.
    const chunks = [png.subarray(0, 18), png.subarray(18, 30_000), png.subarray(30_000)];
    const fetch = await serving({
      fetchMedia: async () => ({ status: 200, contentType: "image/png", streamId: "s" }),
      readMedia: async () => chunks.shift() ?? null,
    });
    const { status, body } = await fetch(`/_media/files/1${query}`, { accept });
    if (status !== 200) return status;
    const sent = await new Response(body as Uint8Array<ArrayBuffer>).arrayBuffer();
    return png.equals(Buffer.from(sent));
  };
  const drawn = "image/avif,image/*,*/*;q=0.8";
  // 5000 * 5000 is 25,000,000 dots, within 2 ** 25 = 33,554,432. 12,000 a side makes 144,000,000,
  // which is too many unless the original is asked for, where 2 ** 28 = 268,435,456 is the limit.
  // 23,000 a side makes 529,000,000 and exceeds that too.
  expect(await answerFor(5000, "", drawn)).toBe(true);
  expect(await answerFor(12_000, "", drawn)).toBe(413);
  expect(await answerFor(12_000, "?mode=original", drawn)).toBe(true);
  expect(await answerFor(23_000, "?mode=original", drawn)).toBe(413);
  // It has frames.
  const frames = "000000086163544c";
  // For moving pictures the limit is 2 ** 21 = 2,097,152 dots: 1400 a side makes 1,960,000 and
  // passes, while the 5000 that passed above is refused.
  expect(await answerFor(1400, "", drawn, frames)).toBe(true);
  expect(await answerFor(5000, "", drawn, frames)).toBe(413);
  // Whoever makes a smaller copy needs all of it.
  expect(await answerFor(23_000, "", "*/*")).toBe(true);
  // An empty body tells no size, which counts as infinitely many dots.
  const unknown = await serving({
    fetchMedia: async () => ({ status: 200, contentType: "image/png", streamId: "s" }),
    readMedia: async () => null,
  });
  expect((await unknown("/_media/files/1", { accept: drawn })).status).toBe(413);
});

// Each row has the head of a picture, the bytes of one step, and how many steps are let through.
test.each([
  ["JPEG", "ffd8ffc2000b080030004001011100", "ffda0008010100013f0000", 30],
  ["GIF", "47494638396101000100000000", "2c0000000001000100000202440100", 10_000],
  ["PNG", "89504e470d0a1a0a0000000d494844520000000100000001", "0000001a6663544c0000", 10_000],
])(
  "of the thousands of steps of a %s, a page gets the first ones",
  async (_name, start, step, most) => {
    const pictureOf = (steps: number) => Buffer.from(start + step.repeat(steps), "hex");
    const sentOf = async (picture: Buffer) => {
      // Most steps begin in one piece and go on in the next.
      const pieces = Array.from({ length: Math.ceil(picture.length / 97) }, (_, at) =>
        picture.subarray(at * 97, at * 97 + 97),
      ).values();
      const fetch = await serving({
        fetchMedia: async () => ({ status: 200, contentType: "image/any", streamId: "s" }),
        readMedia: async () => pieces.next().value ?? null,
      });
      const { body } = await fetch("/_media/files/1", { accept: "image/*" });
      return Buffer.from(await new Response(body as Uint8Array<ArrayBuffer>).arrayBuffer());
    };
    // Exactly as many steps as are allowed must pass without a changed byte.
    expect((await sentOf(pictureOf(most))).equals(pictureOf(most))).toBe(true);
    const sent = await sentOf(pictureOf(most + 100));
    expect(sent).toHaveLength(pictureOf(most + 100).length);
    const sign = Buffer.from(step, "hex").subarray(0, 8);
    // Later steps keep their length but have a byte of their mark replaced, so the last whole mark
    // belongs to the last allowed step. For the JPEG that is the 30th, which begins after the head
    // of 15 bytes and 29 steps of 11, at 334.
    expect(sent.lastIndexOf(sign)).toBe(pictureOf(most - 1).length);
  },
);

test("media is refused to foreign pages, and missing when the core fails", async () => {
  // This core fails at every request, so the 403 shows a refusal by origin, while the 404 shows
  // that a page known only by its referer was let through to the core.
  const fetch = await serving({ fetchMedia: () => Promise.reject(new Error("gone")) });
  expect((await fetch("/_media/files/1", { origin: CARD_ORIGIN })).status).toBe(403);
  expect((await fetch("/_media/files/1", { referer: `${APP_ORIGIN}/index.html` })).status).toBe(
    404,
  );
});

test("only files of the pages' build are served, and the page itself for its own paths", async () => {
  const fetch = await serving({});
  expect(await text((await fetch("/conv/group%3Ag")).body)).toBe("<p>page");
  expect(await text((await fetch("/::?surface=quick-ask")).body)).toBe("<p>panel");
  // "%2f" is part of a name to the URL parser, and a slash only once it is decoded. Just the text
  // is checked, so a refusal would do as well as the page.
  for (const path of ["/..%2fsecret.txt", "/%2e%2e/secret.txt", "//etc/passwd"])
    expect(await text((await fetch(path)).body), path).not.toContain("secret");
  // A page in place of a script would run as nonsense, and be kept as that script.
  expect((await fetch("/assets/gone-1a2b.js")).status).toBe(404);
});

// The query is kept, and the path of the API is turned into that of the media. A path with ".."
// gives null and is not resolved.
test.each([
  [`${APP_ORIGIN}/_media/files/a?mode=x`, "/_media/files/a?mode=x"],
  ["app://orvane/_media/files/a", "/_media/files/a"],
  ["/api/app/files/a", "/_media/files/a"],
  ["/_media/files/../a", null],
  ["https://other.example/_media/files/a", null],
  [undefined, null],
])("media address %s", (url, path) => expect(normalizeMediaPath(url)).toBe(path));

test("a card is a sandboxed page of its own; broken addresses are none", async () => {
  const asked: unknown[] = [];
  const answer = cardSchemeHandler(async (card) => {
    asked.push(card);
    return card.messageId === "m" ? "<!doctype html><p>card" : null;
  });
  const status = async (path: string) =>
    (await answer({ url: CARD_ORIGIN + path, method: "GET", headers: new Headers() })).status;
  expect(await status("/group%3Ag/m/2?theme=dark")).toBe(200);
  // Checked before the requests below, since "/g/other/0" is a well-formed address and asks for a
  // card as well. The parts arrive decoded, and the block as a number.
  expect(asked).toEqual([{ convStreamId: "group:g", messageId: "m", blockIdx: 2 }]);
  // The first is well formed but has no card. The others lack parts, have an escape that is cut
  // short, or a block that is no number.
  expect(await Promise.all(["/g/other/0", "/g", "/%E0%A4%A/m/0", "/g/m/x"].map(status))).toEqual([
    404, 400, 400, 400,
  ]);
});
