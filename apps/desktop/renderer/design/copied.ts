import { useEffect, useState } from "react";
import { useLatest } from "../data/latest.ts";
import { useI18n } from "../i18n/provider.tsx";
import { useToast } from "./toast.tsx";

const SHOWN_MS = 1500;

export interface CopiedText {
  readonly text: string;
  /** The same with its looks, for programs that know them. */
  readonly html?: string;
}

/** A text, or what writes something else and answers whether it did. */
export type Copyable = string | CopiedText | (() => Promise<boolean>);

/**
 * Copies, and says so for a moment. Where the clipboard refuses, people are told: with
 * `refused`, or in general words.
 */
export function useCopied(): {
  readonly copied: boolean;
  readonly copy: (what: Copyable, refused?: string) => Promise<boolean>;
  /** Takes the mark away when it would lie: something else stands there to be copied. */
  readonly clear: () => void;
} {
  const { t } = useI18n();
  const { error } = useToast();
  const [copiedAt, setCopiedAt] = useState(0);
  useEffect(() => {
    if (copiedAt === 0) return undefined;
    const timer = setTimeout(() => setCopiedAt(0), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [copiedAt]);
  const copy = useLatest(
    async (what: Copyable, refused: string = t("desktop.preview.copy_failed")) => {
      const done = await write(what).catch(() => false);
      setCopiedAt(done ? performance.now() : 0);
      if (!done) error(refused);
      return done;
    },
  );
  const clear = useLatest(() => setCopiedAt(0));
  return { copied: copiedAt > 0, copy, clear };
}

async function write(what: Copyable): Promise<boolean> {
  if (typeof what === "function") return what();
  const { text, html } = typeof what === "string" ? { text: what } : what;
  if (html === undefined) await navigator.clipboard.writeText(text);
  else
    await navigator.clipboard.write([new ClipboardItem({ "text/plain": text, "text/html": html })]);
  return true;
}
