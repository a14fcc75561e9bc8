// The page's end of the road to the shell. Calls and answers go as events, which are there at once:
// on a port, they would wait behind what is drawn next, and be lost with a page that ends meanwhile.
// Their name stays in this closure, as do the ways to send them: the page's own scripts run later.

import { ABSENT_TAG, BYTES_TAG, FILE_TAG } from "../call-tags.ts";
import type { BridgeHost } from "../host.ts";
import { putLongTexts } from "../long-texts.ts";
import type { CallParts, DeliveryPart, HostDelivery, PageCallText } from "./relay-messages.ts";

const BRIDGE_KEY = "ORVANE_BRIDGE_KEY";

const LONG_TEXT = 1_000_000;

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: Error) => void;
}

function operatingSystem(): BridgeHost["os"] {
  const { platform } = navigator;
  return /mac/i.test(platform) ? "macos" : /win/i.test(platform) ? "windows" : "linux";
}

export function connectBridgeHost(): BridgeHost {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, (...data: unknown[]) => void>();
  let lastId = 0;

  const receive = (delivery: HostDelivery) => {
    if (delivery.kind === "event") {
      listeners.get(delivery.channel)?.(...delivery.data);
      return;
    }
    const call = waiting.get(delivery.id);
    waiting.delete(delivery.id);
    if (delivery.kind === "answer") call?.resolve(delivery.value);
    else call?.reject(new Error(delivery.message));
  };

  // Reading a long text takes its time: what the page does with it gets a turn of its own,
  // and whatever comes meanwhile waits behind it.
  const read: HostDelivery[] = [];
  const turn = new MessageChannel();
  const handOn = () => {
    for (const delivery of read.splice(0)) receive(delivery);
  };
  turn.port1.onmessage = handOn;

  const dispatch = dispatchEvent.bind(window);
  const Message = MessageEvent;
  const send = (call: CallParts) =>
    void dispatch(new Message(`${BRIDGE_KEY} call`, { data: call }));

  let parts: string[] = [];
  let longTexts: string[] = [];
  addEventListener(`${BRIDGE_KEY} answer`, (event) => {
    const { part, ends } = (event as MessageEvent<DeliveryPart>).data;
    parts.push(part);
    if (!ends) return;
    // Texts that were only added up are put together where somebody first reads them.
    const text = parts.join("");
    parts = [];
    if (ends === "text") {
      longTexts.push(text);
      return;
    }
    read.push(putLongTexts(JSON.parse(text), longTexts) as HostDelivery);
    const isLong = text.length > LONG_TEXT || longTexts.length > 0;
    longTexts = [];
    if (isLong) turn.port2.postMessage(null);
    else if (read.length === 1) handOn();
  });

  return {
    os: operatingSystem(),
    request(channel, ...args) {
      lastId += 1;
      const id = lastId;
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject });
        send(encodeCall({ id, channel, args }));
      });
    },
    post: (channel, ...args) => send(encodeCall({ channel, args })),
    listen: (channel, callback) => void listeners.set(channel, callback),
  };
}

function encodeCall(call: PageCallText): CallParts {
  const files: File[] = [];
  const text = JSON.stringify(call, function (this: unknown, _key, value: unknown) {
    if (value === undefined && Array.isArray(this)) return { [ABSENT_TAG]: true };
    if (value instanceof File) return { [FILE_TAG]: files.push(value) - 1 };
    if (value instanceof ArrayBuffer) return { [BYTES_TAG]: toBase64(new Uint8Array(value)) };
    if (ArrayBuffer.isView(value)) {
      return {
        [BYTES_TAG]: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)),
      };
    }
    return value;
  });
  return { text, files };
}

function toBase64(bytes: Uint8Array): string {
  let binary = "";
  for (let at = 0; at < bytes.length; at += 0x8000) {
    binary += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  }
  return btoa(binary);
}
