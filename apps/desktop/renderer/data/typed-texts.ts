// What people have typed into forms, and chosen in cards, without saving it. The core keeps it with
// all else that they wrote, and deletes it with what it belongs to. A page has read all of it before
// it shows anything, so that a form is drawn with its words at once.

import type { DomainEvent } from "@orvane/protocol/core-events";
import type { TypedText } from "@orvane/protocol/records/typed-texts";
import { Signal } from "@orvane/protocol/signal";
import { useRef, useState, useSyncExternalStore } from "react";
import { useCoreTransport, useScopeKey } from "./core-provider.tsx";
import { type CoreTransport, onePerTransport } from "./transport.ts";
import { type Unsaved, unsavedOf } from "./unsaved.ts";

const keyOf = (account: string, place: string) => `typed ${account} ${place}`;

class TypedTexts {
  readonly #kept = new Map<string, string>();
  isRead = false;
  readonly whenRead: Promise<void>;
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;

  readonly #transport: CoreTransport;
  readonly #unsaved: Unsaved;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    this.#unsaved = unsavedOf(transport);
    this.whenRead = this.#readAll().then(() => {
      this.isRead = true;
      this.#news.fire();
    });
  }

  async #readAll(): Promise<void> {
    const heard = new Set<string>();
    const hear = (event: DomainEvent) => {
      if (event.kind !== "typed_changed") return;
      heard.add(keyOf(event.payload.account_key, event.payload.place));
      this.#note(event.payload);
    };
    const { result } = await this.#transport.subscribeAndQuery(["typed"], "typed.get", {}, hear);
    if (!result.ok) return;
    for (const typed of result.data as readonly TypedText[])
      if (!heard.has(keyOf(typed.account_key, typed.place))) this.#note(typed);
  }

  #note({ account_key: account, place, texts }: TypedText): void {
    if (texts === "") this.#kept.delete(keyOf(account, place));
    else this.#kept.set(keyOf(account, place), texts);
    this.#news.fire();
  }

  async #save(typed: TypedText): Promise<boolean> {
    const result = await this.#transport.command("typed.keep", typed);
    if (result.ok) this.#note(typed);
    return result.ok || result.error.category !== "internal";
  }

  read(account: string, place: string): object {
    const key = keyOf(account, place);
    return (this.#unsaved.read(key) as object | undefined) ?? parse(this.#kept.get(key) ?? null);
  }

  /** Those that the core has whose name begins so, in the order of their names. */
  places(account: string, beginning: string): readonly string[] {
    const start = keyOf(account, beginning);
    const found = [...this.#kept.keys()].filter((key) => key.startsWith(start)).sort();
    return found.map((key) => key.slice(keyOf(account, "").length));
  }

  flush(account: string, place: string): Promise<void> {
    return this.#unsaved.flush(keyOf(account, place));
  }

  /** An empty record leaves nothing. */
  keep(account: string, place: string, value: object): void {
    this.#unsaved.keep(keyOf(account, place), value, (latest) => {
      const texts = JSON.stringify(latest);
      return this.#save({ account_key: account, place, texts: texts === "{}" ? "" : texts });
    });
    this.#news.fire();
  }
}

function parse(text: string | null): object {
  try {
    const value: unknown = JSON.parse(text ?? "{}");
    return typeof value === "object" && value !== null ? value : {};
  } catch {
    return {};
  }
}

export const typedTextsOf = onePerTransport((transport) => new TypedTexts(transport));

/** False until forms can be drawn. */
export function useTypedRead(): boolean {
  const typed = typedTextsOf(useCoreTransport());
  return useSyncExternalStore(typed.subscribe, () => typed.isRead);
}

/** The fields of a form in which somebody has typed. */
export type Typed<Name extends string = string> = { readonly [Field in Name]?: string };

export interface OwnTexts {
  readonly read: (place: string) => object;
  readonly keep: (place: string, value: object) => void;
  /** Resolves when the core has answered. */
  readonly flush: (place: string) => Promise<void>;
}

/** Those of the account that the page shows. */
export function useTypedTexts(): OwnTexts {
  const texts = typedTextsOf(useCoreTransport());
  const account = useScopeKey();
  return {
    read: (place) => texts.read(account, place),
    keep: (place, value) => texts.keep(account, place, value),
    flush: (place) => texts.flush(account, place),
  };
}

/** The places of these words that the core has, also as they come, and as somebody deletes them. */
export function useTypedPlaces(beginning: string): readonly string[] {
  const texts = typedTextsOf(useCoreTransport());
  const account = useScopeKey();
  const isLeft = (place: string) => Object.keys(texts.read(account, place)).length > 0;
  const found = useSyncExternalStore(texts.subscribe, () =>
    texts.places(account, beginning).filter(isLeft).join("\n"),
  );
  return found === "" ? [] : found.split("\n");
}

/** Reads what somebody has begun in a place and not saved. */
export function useReadTyped(): (place: string) => Typed {
  const { read } = useTypedTexts();
  return (place) => {
    const fields = Object.entries(read(place)).filter(([, text]) => typeof text === "string");
    return Object.fromEntries(fields);
  };
}

export interface TypedFields<Name extends string> {
  readonly typed: Typed<Name>;
  /** The text as it is by now, drawn or not. */
  readonly latest: () => Typed<Name>;
  readonly type: (change: Typed<Name>) => void;
  /** Once it is saved, or thrown away on purpose. */
  readonly forget: () => void;
}

/**
 * What is typed in a form. It is there again after leaving the form, and the application. Words
 * stay with their place when the form goes on to another one.
 */
export function useTyped<Name extends string>(place: string): TypedFields<Name> {
  const texts = useTypedTexts();
  const read = useReadTyped();
  const [drawn, setDrawn] = useState(() => ({ place, typed: read(place) as Typed<Name> }));
  const now = useRef(drawn);
  if (now.current.place !== place) now.current = { place, typed: read(place) as Typed<Name> };
  const latest = () =>
    now.current.place === place ? now.current.typed : (read(place) as Typed<Name>);
  const keep = (typed: Typed<Name>) => {
    texts.keep(place, typed);
    if (now.current.place !== place) return;
    now.current = { place, typed };
    setDrawn(now.current);
  };
  return {
    typed: now.current.typed,
    latest,
    type: (change) => keep({ ...latest(), ...change }),
    forget: () => keep({}),
  };
}
