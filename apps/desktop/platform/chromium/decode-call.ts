import { ABSENT_TAG, BYTES_TAG, FILE_TAG } from "../call-tags.ts";
import type { HostFile } from "../host-file.ts";
import type { PageCallText } from "../page/relay-messages.ts";

/** A page's call with its byte buffers, absent values and files put back. */
export function decodeCall(text: string, files: readonly HostFile[]): PageCallText {
  const restore = (_key: string, value: unknown) => {
    if (typeof value !== "object" || value === null) return value;
    const tagged = value as Readonly<Record<string, unknown>>;
    if (typeof tagged[BYTES_TAG] === "string") {
      const bytes = Buffer.from(tagged[BYTES_TAG], "base64");
      return bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.byteLength);
    }
    if (typeof tagged[FILE_TAG] === "number") return files[tagged[FILE_TAG]];
    return value;
  };
  const call = JSON.parse(text, text.includes("\\u0000") ? restore : undefined) as PageCallText;
  // A reviver that answers undefined would remove the place from the list.
  const args = call.args.map((arg) => (isAbsent(arg) ? undefined : arg));
  return { ...call, args };
}

function isAbsent(value: unknown): boolean {
  return typeof value === "object" && value !== null && ABSENT_TAG in value;
}
