// What the relay in a page and the host tell each other.

export type RelayReport =
  | { readonly kind: "call"; readonly text: string; readonly files: readonly number[] }
  | {
      readonly kind: "bounds";
      readonly bounds: {
        readonly x: number;
        readonly y: number;
        readonly width: number;
        readonly height: number;
      };
    }
  | { readonly kind: "focus"; readonly focused: boolean }
  | { readonly kind: "painted" }
  | { readonly kind: "chordRepeated" }
  | { readonly kind: "keyUp" };

export type HostOrder = {
  readonly kind: "watchChord";
  readonly code: string;
  readonly ctrl: boolean;
  readonly meta: boolean;
};

/** A page's call, inside the text of a "call" report. Without an id nobody waits for an answer. */
export interface PageCallText {
  readonly id?: number;
  readonly channel: string;
  readonly args: readonly unknown[];
}

export type HostDelivery =
  | { readonly kind: "answer"; readonly id: number; readonly value: unknown }
  | { readonly kind: "refusal"; readonly id: number; readonly message: string }
  | { readonly kind: "event"; readonly channel: string; readonly data: readonly unknown[] };
