// Reads a file of text away from the page, which receives the text in pieces, and then
// where things stand in it.

import { plainOutput } from "@orvane/protocol/terminal-text";
import { decodeTextBytes } from "@orvane/protocol/text-bytes";
import { findPlaces } from "../../sandbox/found-places.ts";
import { readDelimitedText } from "./delimited.ts";
import { NumberList } from "./number-list.ts";
import {
  type FoundPlaces,
  PIECE_LENGTH,
  type TextAnswer,
  type TextRequest,
} from "./text-requests.ts";
import { cutIntoRows } from "./text-rows.ts";

/**
 * Kept between requests: "decode" fills it, and the other kinds read what it left. The asker has
 * to wait for the answer to a decode, since a request that comes while the file is being read
 * still meets the earlier text.
 */
let text = "";

async function answer(request: TextRequest): Promise<TextAnswer> {
  switch (request.kind) {
    case "decode":
      text = decodeTextBytes(
        new Uint8Array(await request.file.arrayBuffer()),
        request.locale,
        request.isStart,
      );
      // Logs have the colours that a terminal was to show.
      if (text.includes("\u001b[")) text = plainOutput(text);
      // The pieces go out before the answer, so the undefined that follows them marks the end. A
      // text of two and a half times PIECE_LENGTH makes three messages, the last one half full.
      for (let at = 0; at < text.length; at += PIECE_LENGTH)
        postMessage(text.slice(at, at + PIECE_LENGTH));
      return undefined;
    case "rows":
      return cutIntoRows(text, request.mostColumns);
    case "table":
      return readDelimitedText(text, request.delimiter);
    case "find":
      return find(request.words);
  }
}

function find(words: string): FoundPlaces {
  const starts = new NumberList();
  const ends = new NumberList();
  findPlaces(text, words, (start, end) => {
    starts.push(start);
    ends.push(end);
  });
  return { starts: starts.toArray(), ends: ends.toArray() };
}

function send(result: TextAnswer): void {
  // An undefined answer yields no parts. Arrays give up their buffers, which are moved and not
  // copied, so they can't be used here afterwards.
  const parts = Object.values(result ?? {});
  const transfer = parts.flatMap((part) => (ArrayBuffer.isView(part) ? [part.buffer] : []));
  postMessage(result, { transfer });
}

addEventListener("message", ({ data }: MessageEvent<TextRequest>) => {
  answer(data).then(send).catch(reportError);
});
