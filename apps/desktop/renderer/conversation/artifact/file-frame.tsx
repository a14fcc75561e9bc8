// What every file has around it in the panel, whoever draws it: the reader's place, the field that
// looks for words, the zoom, and the keys for these. Whoever draws a text tells how it is searched.
// Documents and pages have all of this in views of their own, which hear the keys themselves.

import { putLast } from "@orvane/protocol/put-last";
import { zoomStepOf } from "@orvane/protocol/zoom-keys";
import { ChevronDown, ChevronUp, X } from "lucide-react";
import {
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useLatest } from "../../data/latest.ts";
import { focusZoneOf } from "../../design/focus.ts";
import { matchesShortcut } from "../../design/keys.ts";
import { useMenuKeys } from "../../design/panel-hotkey.ts";
import { say } from "../../design/spoken.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { LEAVES_BY_LINK } from "../../prose/headings.ts";
import { FindField, type SearchedViewer } from "../../sandbox/office/find-field.ts";
import { followPinch, zoomText } from "../../sandbox/text-zoom.ts";

/** "coming" while the file is on its way; undefined for what nobody can search. */
type Searched = SearchedViewer | "coming" | undefined;

interface FileFrameParts {
  /** The file's. */
  readonly address: string;
  search(searched: Searched): void;
}

const FileFrameContext = createContext<FileFrameParts | undefined>(undefined);

/** Where people were in the files that they have read since the window opened, and how near. */
const places = new Map<string, number>();
const MOST_PLACES = 300;

const isInPanel = () => focusZoneOf(document.activeElement) === "artifact";

const fieldButtons = [
  ["desktop.menu.find_previous", ChevronUp],
  ["desktop.menu.find_next", ChevronDown],
  ["common.components.close", X],
] as const;

interface FileFrameProps {
  readonly address: string;
  readonly children: ReactNode;
}

export function FileFrame({ address, children }: FileFrameProps) {
  const { t } = useI18n();
  const area = useRef<HTMLDivElement>(null);
  const form = useRef<HTMLFormElement>(null);
  const field = useRef<FindField>(null);
  const searched = useRef<Searched>(undefined);
  /** Ways back to where links were followed, the last one at the end. */
  const trail = useRef<(() => void)[]>([]);
  const frame = useMemo((): FileFrameParts => {
    const search = (next: Searched) => {
      searched.current = next;
      if (next) field.current?.search(next === "coming" ? undefined : next);
      // The rest of a file may follow its start in this moment.
      else queueMicrotask(() => searched.current || field.current?.close());
    };
    return { address, search };
  }, [address]);

  useLayoutEffect(() => {
    if (!area.current || !form.current) return undefined;
    const current = new FindField(form.current, area.current);
    field.current = current;
    return () => current.destroy();
  }, []);

  useMenuKeys(
    (event) => {
      if (!isInPanel()) return false;
      if (matchesShortcut(event, "findInConversation")) {
        if (searched.current) field.current?.open();
        return true;
      }
      if (matchesShortcut(event, "back")) {
        const goBack = trail.current.pop();
        goBack?.();
        return goBack !== undefined;
      }
      const isNext = matchesShortcut(event, "findNext");
      if (!isNext && !matchesShortcut(event, "findPrevious")) return false;
      if (form.current?.hidden === false) field.current?.step(isNext ? 1 : -1);
      return true;
    },
    { claims: true },
  );
  useEffect(() => {
    const remember = ({ target }: Event) => {
      const text = target instanceof Element ? target.closest("section[tabindex='0']") : null;
      const top = text?.scrollTop ?? 0;
      trail.current.push(() => text?.scrollTo({ top }));
    };
    const element = area.current;
    element?.addEventListener(LEAVES_BY_LINK, remember);
    return () => element?.removeEventListener(LEAVES_BY_LINK, remember);
  }, []);
  const zoom = useTextZoom(address, area, () => searched.current !== undefined);

  return (
    <div
      ref={area}
      // The field stands below the text, and covers no word of it.
      className="relative flex min-h-0 grow flex-col has-[>form:not([hidden])]:pb-12"
    >
      <div className="flex min-h-0 grow flex-col" style={zoom === 1 ? undefined : { zoom }}>
        <FileFrameContext value={frame}>{children}</FileFrameContext>
      </div>
      <form
        ref={form}
        // From here on, the field shows and hides it.
        hidden
        className="absolute bottom-1 left-1/2 flex max-w-[calc(100%-0.5rem)] -translate-x-1/2 items-center gap-0.5 rounded-full border bg-popover p-1 text-xs tabular-nums shadow-float"
      >
        <input
          type="text"
          autoComplete="off"
          spellCheck={false}
          title={t("settings.threads.preview_find")}
          aria-label={t("settings.threads.preview_find")}
          className="h-7 w-40 min-w-0 rounded-full bg-transparent px-3 text-foreground outline-none"
        />
        <output className="min-w-12 shrink-0 px-1 text-center text-muted-foreground" />
        {fieldButtons.map(([label, Icon]) => (
          <button
            key={label}
            type="button"
            title={t(label)}
            aria-label={t(label)}
            className="flex size-7 items-center justify-center rounded-full text-muted-foreground hover:bg-accent hover:text-foreground [&_svg]:size-4"
          >
            <Icon />
          </button>
        ))}
      </form>
    </div>
  );
}

/** Says how the file is searched that the caller draws. */
export function useSearched(searched: Searched): void {
  const frame = useContext(FileFrameContext);
  useEffect(() => {
    frame?.search(searched);
    return () => frame?.search(undefined);
  }, [frame, searched]);
}

/** What a person does to read on elsewhere. */
const moves = ["wheel", "pointerdown", "keydown", "touchstart"] as const;

/**
 * Brings the reader of a text back to where they left it, as soon as so much of it is there. A file
 * that is shown in several ways has a place in each.
 */
export function useScrollPlace(area: RefObject<HTMLElement | null>, way: string): void {
  const key = JSON.stringify([useContext(FileFrameContext)?.address, way]);
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return undefined;
    const arrival = new AbortController();
    const goal = places.get(key) ?? 0;
    const goThere = () => {
      if (arrival.signal.aborted) return;
      element.scrollTop = goal;
      if (element.scrollTop >= goal - 1) arrival.abort();
    };
    const growth = new ResizeObserver(goThere);
    for (const child of element.children) growth.observe(child);
    const { signal } = arrival;
    for (const move of moves)
      addEventListener(move, () => arrival.abort(), { signal, capture: true, passive: true });
    const keep = () => signal.aborted && putLast(places, key, element.scrollTop, MOST_PLACES);
    element.addEventListener("scroll", keep, { passive: true });
    goThere();
    return () => {
      arrival.abort();
      growth.disconnect();
      element.removeEventListener("scroll", keep);
    };
  }, [area, key]);
}

/** The zoom of a text that is drawn in the panel, by keys, wheel and two fingers. */
function useTextZoom(
  address: string,
  area: RefObject<HTMLElement | null>,
  isText: () => boolean,
): number {
  const key = JSON.stringify([address, "zoom"]);
  const [zoom, setZoom] = useState(() => places.get(key) ?? 1);
  const told = useRef(zoom);
  const isMeant = useLatest(isText);
  useEffect(() => {
    if (told.current === zoom) return undefined;
    told.current = zoom;
    putLast(places, key, zoom, MOST_PLACES);
    return say(`${Math.round(zoom * 100)}%`);
  }, [key, zoom]);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const change = (by: Parameters<typeof zoomText>[1]) => setZoom((known) => zoomText(known, by));
    const onKey = (event: KeyboardEvent) => {
      const step = isInPanel() && isMeant() ? zoomStepOf(event) : undefined;
      if (!step) return;
      event.preventDefault();
      change(step);
    };
    const onWheel = (event: WheelEvent) => {
      if (!(event.ctrlKey || event.metaKey)) return;
      // The browser would zoom the whole window, also over a file that is still on its way.
      event.preventDefault();
      if (isMeant()) change(event);
    };
    addEventListener("keydown", onKey, { signal });
    area.current?.addEventListener("wheel", onWheel, { signal, passive: false });
    if (area.current) followPinch(area.current, ({ ratio }) => isMeant() && change(ratio), signal);
    return () => listening.abort();
  }, [area, isMeant]);
  return zoom;
}
