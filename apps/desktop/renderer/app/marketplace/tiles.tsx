// The grid that the marketplace shows its agents in.

import { type ComponentProps, type ReactNode, useId } from "react";
import { LoadFailure } from "../../design/load-failure.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";

/**
 * Supplies what the marketplace's lists are drawn with: the grid, its tiles, and what stands in
 * their place while loading, after a failure or when there is nothing. The real grid and the
 * skeleton share these classes, and a skeleton card is as high as the least height of a tile, so
 * the layout moves little when the answer arrives.
 */
const grid = "grid grid-cols-[repeat(auto-fill,minmax(min(220px,100%),1fr))] gap-3";

/**
 * Fits as many columns of at least 220px as the width allows. At 700px with gaps of 12px that is
 * three, each about 225px wide. Below 220px the inner min() lets the single column shrink instead
 * of overflowing.
 */
export function TileGrid({ children }: { readonly children: ReactNode }) {
  return <ul className={grid}>{children}</ul>;
}

interface TileProps {
  readonly face: ReactNode;
  readonly name: string;
  /** Small things below the name. */
  readonly notes?: ReactNode;
  readonly description: string;
  readonly onOpen: () => void;
}

/**
 * The empty button lies over the whole tile, which makes all of it clickable without nesting the
 * content in a button. It depends on the relative position of the li, and being last it covers
 * face and notes, so a control placed in those would get no clicks.
 */
export function Tile({ face, name, notes, description, onOpen }: TileProps) {
  const text = useNamespacedT("agent-marketplace");
  // Many tiles share a page, so each needs its own id to tie its button to its description.
  const descriptionId = useId();
  return (
    <li className="relative flex min-h-[98px] flex-col gap-2 rounded-xl border bg-card p-3 transition-colors duration-fast hover:border-input hover:bg-accent/40">
      <div className="flex items-center gap-2.5">
        {face}
        <div className="flex min-w-0 flex-col items-start">
          <span className="max-w-full truncate font-medium text-sm leading-4.5">{name}</span>
          {notes && (
            <span className="flex flex-wrap items-center gap-x-1.5 [&>*]:whitespace-nowrap">
              {notes}
            </span>
          )}
        </div>
      </div>
      <p id={descriptionId} className="line-clamp-2 text-muted-foreground">
        {description}
      </p>
      <button
        type="button"
        aria-label={text("view_detail", { name })}
        aria-describedby={descriptionId}
        onClick={onOpen}
        className="absolute inset-0 rounded-xl"
      />
    </li>
  );
}

/**
 * The numbers 0 to 7 serve as keys, which is enough for a list that does not change.
 */
const places = Array.from({ length: 8 }, (_, place) => place);

/**
 * Screen readers get the one hidden text of the status, as the eight cards are hidden from them.
 */
export function CardGridSkeleton() {
  const text = useNamespacedT("agent-marketplace");
  return (
    <div role="status">
      <span className="sr-only">{text("loading")}</span>
      <div aria-hidden="true" className={grid}>
        {places.map((place) => (
          <Skeleton key={place} className="h-[98px] rounded-xl" />
        ))}
      </div>
    </div>
  );
}

/**
 * Takes its type from LoadFailure, so the two accept the same queries.
 */
export function NotLoaded({ query }: Pick<ComponentProps<typeof LoadFailure>, "query">) {
  const text = useNamespacedT("agent-marketplace");
  return (
    <LoadFailure query={query} failed={text("load_failed")} className="justify-center py-16" />
  );
}

export function NothingToShow({ searched }: { readonly searched: boolean }) {
  const text = useNamespacedT("agent-marketplace");
  return (
    <p className="py-16 text-center text-muted-foreground">
      {text(searched ? "no_results" : "empty")}
    </p>
  );
}
