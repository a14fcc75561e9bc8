// A diagram in a message. While its source arrives it keeps a quiet place; what was drawn
// before shows at once, and what can't be drawn shows as it was written.

import { unfinished } from "@orvane/protocol/prose/parse";
import { Maximize2 } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { CodeBlock, CodeBlockCopyButton, type CustomRendererProps } from "streamdown";
import { Button } from "../design/button.tsx";
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from "../design/dialog.tsx";
import { useTheme } from "../design/theme.tsx";
import { useI18n } from "../i18n/provider.tsx";
import { diagramRenderer, drawnBefore } from "./diagrams.ts";

/** A diagram is drawn anew for another theme. */
const looks = { light: { theme: "default" }, dark: { theme: "dark" } } as const;

/**
 * The source stays with its result, so that a result left from an earlier text can be told from
 * one for the present text.
 */
interface Drawing {
  readonly source: string;
  /** None when it can't be drawn. */
  readonly picture: string | undefined;
}

/**
 * Shared by all diagrams of the page, since Mermaid uses the id within the SVG and two alike would
 * clash.
 */
let drawings = 0;

/** Until the new one is there, what was drawn last stays. */
function useDrawing(source: string, isWhole: boolean): Drawing | undefined {
  // The same theme gives the same object each time, so the effect below doesn't run again for it.
  const config = looks[useTheme().resolvedTheme];
  const [drawn, setDrawn] = useState<Drawing>();
  // A kept failure also comes back as undefined here. The effect then runs, and the renderer
  // throws the kept reason without drawing again.
  const known = isWhole ? drawnBefore(source, config) : undefined;
  useEffect(() => {
    if (!isWhole || known !== undefined) return undefined;
    let isWanted = true;
    const show = (picture?: string) => {
      if (isWanted) setDrawn({ source, picture });
    };
    drawings += 1;
    diagramRenderer
      .getMermaid(config)
      .render(`diagram-${drawings}`, source)
      .then(
        ({ svg }) => show(svg),
        () => show(),
      );
    // A drawing that has begun isn't called off: it still ends up in the cache, and only its
    // answer is dropped here. Otherwise a slow drawing of an old source could replace a newer one.
    return () => {
      isWanted = false;
    };
  }, [source, isWhole, config, known]);
  return known === undefined ? drawn : { source, picture: known };
}

export function Diagram({ code, meta }: CustomRendererProps) {
  const { t } = useI18n();
  // Line breaks at the end would else count as another source and cause another drawing.
  const source = code.trimEnd();
  const drawing = useDrawing(source, meta !== unfinished);
  // Only a failure of this very source shows the code. If "a" failed and the source is now "b",
  // the sources differ, and the next branch shows the waiting text until "b" is done.
  if (drawing?.source === source && drawing.picture === undefined)
    return (
      <figure>
        <CodeBlock code={code} language="mermaid" lineNumbers={false}>
          <CodeBlockCopyButton />
        </CodeBlock>
        <figcaption className="-mt-2 text-muted-foreground text-xs">
          {t("desktop.markdown.diagram_failed")}
        </figcaption>
      </figure>
    );
  if (!drawing?.picture)
    return (
      <Frame>
        <p className="flex h-48 items-center justify-center text-muted-foreground text-ui">
          {t("desktop.markdown.diagram_streaming")}
        </p>
      </Frame>
    );
  return <Picture svg={drawing.picture} />;
}

const Frame = ({ children }: { readonly children: ReactNode }) => (
  <figure data-diagram="" data-anchor-block="" dir="ltr">
    {children}
  </figure>
);

interface DrawnProps {
  readonly svg: string;
  readonly className?: string;
}

/**
 * The string goes into the page as markup, so pass only what came from the renderer or its cache.
 * Role and label make the drawing a single named image for screen readers.
 */
function Drawn({ svg, className }: DrawnProps) {
  const { t } = useI18n();
  return (
    <div
      role="img"
      aria-label={t("desktop.markdown.diagram")}
      className={className}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the renderer has sanitised it
      dangerouslySetInnerHTML={{ __html: svg }}
    />
  );
}

/**
 * The dialog holds a second copy that fills its room, for which its classes must override the
 * greatest width that Mermaid writes into the SVG.
 */
function Picture({ svg }: { readonly svg: string }) {
  const { t } = useI18n();
  const fullScreen = t("desktop.markdown.full_screen");
  return (
    <Frame>
      <Dialog>
        <DialogTrigger
          render={
            <Button
              variant="outline"
              size="icon-sm"
              className="absolute end-2 top-2 opacity-(--buttons,0)"
            />
          }
          aria-label={fullScreen}
          title={fullScreen}
        >
          <Maximize2 />
        </DialogTrigger>
        <DialogContent className="h-[calc(100vh-2rem)] max-w-none sm:max-w-none">
          <DialogTitle className="sr-only">{t("desktop.markdown.diagram")}</DialogTitle>
          <Drawn svg={svg} className="min-h-0 grow [&>svg]:size-full [&>svg]:max-w-none!" />
        </DialogContent>
      </Dialog>
      <Drawn svg={svg} />
    </Frame>
  );
}
