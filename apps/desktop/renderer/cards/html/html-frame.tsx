// A small page that an agent wrote, with its scripts, in a frame that reaches neither
// the application nor the network.

import { FRAME_ENDED, FRAME_INTERRUPTS } from "@orvane/protocol/bridge";
import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { clampHeight } from "@orvane/protocol/cards/spec/validate";
import { featurePolicy, sandboxOf } from "@orvane/protocol/guest-rights";
import { useEffect, useRef, useState } from "react";
import { Button } from "../../design/button.tsx";
import { useTheme } from "../../design/theme.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useThreadsText } from "../node-env.ts";
import { uiHtmlDocument } from "./html-document.ts";

/**
 * Pixels, for a page that has neither a height in its node nor a report of its own yet.
 */
const DEFAULT_HEIGHT = 240;

/** The shell's pages and our own documents say it in two ways. */
function reportedHeight(data: unknown): number | undefined {
  // Message data may be of any shape, and null also has the type "object", so both checks must
  // pass before the fields are taken out.
  if (typeof data !== "object" || data === null) return undefined;
  const { type, height, orvaneUiHeight } = data as Readonly<Record<string, unknown>>;
  // A message without the shell's type is read by orvaneUiHeight, the field that the script in
  // uiHtmlDocument posts.
  const value = type === "orvane-ui-card-height" ? height : orvaneUiHeight;
  // Number.isFinite converts nothing: "300", NaN and a missing field all give undefined, so the
  // cast holds and the last good height stays.
  return Number.isFinite(value) ? clampHeight(value as number) : undefined;
}

interface UiHtmlFrameProps {
  readonly node: UiNodeOf<"html">;
  readonly streaming: boolean;
  /** Where the shell serves the page. */
  readonly src?: string | undefined;
}

export function UiHtmlFrame({ node, streaming, src }: UiHtmlFrameProps) {
  const text = useThreadsText();
  const { t } = useI18n();
  const dark = useTheme().resolvedTheme === "dark";
  const frame = useRef<HTMLIFrameElement>(null);
  const [measured, setMeasured] = useState<number>();
  const [ended, setEnded] = useState<string>();

  // This runs after each render, since the iframe comes and goes with streaming and ended. Bound
  // once at mount, it would miss a frame that appears later.
  useEffect(() => {
    const current = frame.current;
    const end = ({ type }: Event) => setEnded(type);
    current?.addEventListener(FRAME_ENDED, end);
    current?.addEventListener(FRAME_INTERRUPTS, end);
    return () => {
      current?.removeEventListener(FRAME_ENDED, end);
      current?.removeEventListener(FRAME_INTERRUPTS, end);
    };
  });

  useEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      // Any window may post here, so only this iframe's own window counts. The null check keeps a
      // message without a source from matching a frame whose contentWindow is null.
      const height =
        source !== null && source === frame.current?.contentWindow
          ? reportedHeight(data)
          : undefined;
      if (height !== undefined) setMeasured(height);
    };
    addEventListener("message", hear);
    return () => removeEventListener("message", hear);
  }, []);

  if (streaming) {
    return (
      <div className="flex h-24 items-center justify-center rounded-lg border border-dashed text-muted-foreground">
        {text("ui_html_building")}
      </div>
    );
  }
  // With the notice shown the iframe is unmounted, so clearing ended mounts a new one and the page
  // starts afresh. The measured height is kept for it.
  if (ended) {
    return (
      <div className="flex flex-col items-center gap-3 rounded-lg border border-dashed p-6 text-center text-muted-foreground">
        <p className="max-w-xs">
          {t(ended === FRAME_INTERRUPTS ? "desktop.guest.interrupts" : "desktop.card.stopped")}
        </p>
        <Button size="sm" variant="outline" onClick={() => setEnded(undefined)}>
          {t("desktop.artifact.rerun")}
        </Button>
      </div>
    );
  }
  // A src that already has a query gets "&theme=dark", another "?theme=dark". Without a src the
  // theme goes into uiHtmlDocument instead.
  const address = src && dark ? `${src}${src.includes("?") ? "&" : "?"}theme=dark` : src;
  return (
    <iframe
      ref={frame}
      title={node.title || text("ui_html_title")}
      sandbox={sandboxOf("card")}
      allow={featurePolicy(document)}
      referrerPolicy="no-referrer"
      {...(address ? { src: address } : { srcDoc: uiHtmlDocument(node.html, dark) })}
      className="block w-full rounded-lg border-0"
      style={{ height: node.height ?? measured ?? DEFAULT_HEIGHT }}
    />
  );
}
