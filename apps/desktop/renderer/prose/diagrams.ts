// Diagrams written as text. What an agent wrote is drawn in the library's strict
// mode, and the picture is sanitised before anything keeps or shows it. The
// library has one configuration for the page, so that setting it and drawing
// with it must be one step.

import { putLast } from "@orvane/protocol/put-last";
import type { MermaidConfig } from "mermaid";
import type { DiagramPlugin } from "streamdown";

type DiagramConfig = Parameters<DiagramPlugin["getMermaid"]>[0];

const CACHE_LIMIT = 200;
/** A drawing, or why there is none: it may have taken seconds to find out. */
const cache = new Map<string, string | Error>();

let library: Promise<Library> | undefined;
let queue: Promise<unknown> = Promise.resolve();

interface Library {
  draw(id: string, source: string, config: DiagramConfig): Promise<string>;
}

async function load(): Promise<Library> {
  const [{ default: mermaid }, { default: purifier }] = await Promise.all([
    import("mermaid"),
    import("dompurify"),
  ]);
  return {
    async draw(id, source, config) {
      mermaid.initialize({
        ...(config as MermaidConfig),
        startOnLoad: false,
        suppressErrorRendering: true,
        securityLevel: "strict",
        secure: ["secure", "securityLevel", "startOnLoad", "maxTextSize", "maxEdges"],
      });
      const { svg } = await mermaid.render(id, source);
      return purifier.sanitize(svg, { USE_PROFILES: { svg: true, svgFilters: true } });
    },
  };
}

/** Makes one drawing after the other; a failed one doesn't hold up the next. */
function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const result = queue.then(step);
  queue = result.catch(() => undefined);
  return result;
}

const keyOf = (source: string, config: DiagramConfig) =>
  `${JSON.stringify(config ?? null)}\0${source}`;

/** What was drawn with this configuration before shows without a wait. */
export function drawnBefore(source: string, config: DiagramConfig): string | undefined {
  const known = cache.get(keyOf(source, config));
  return typeof known === "string" ? known : undefined;
}

export const diagramRenderer: DiagramPlugin = {
  name: "mermaid",
  type: "diagram",
  language: "mermaid",
  getMermaid(given) {
    let config = given;
    return {
      initialize(next) {
        config = next;
        library ??= load();
      },
      async render(id, source) {
        const key = keyOf(source, config);
        const known = cache.get(key);
        if (known instanceof Error) throw known;
        if (known !== undefined) return { svg: known };
        library ??= load();
        const { draw } = await library;
        const drawnWith = config;
        try {
          // Of many that are alike, the first one tells for all.
          const svg = await inTurn(async () => {
            const drawn = cache.get(key);
            if (drawn instanceof Error) throw drawn;
            return drawn ?? draw(id, source, drawnWith);
          });
          putLast(cache, key, svg, CACHE_LIMIT);
          return { svg };
        } catch (error) {
          const reason = error instanceof Error ? error : new Error(String(error));
          putLast(cache, key, reason, CACHE_LIMIT);
          throw error;
        }
      },
    };
  },
};
