/** Somebody works. */
export function BusyDots() {
  // The staggered delays make the pulse run from left to right. The strength sits on an outer
  // element because the pulse animates the opacity of the inner one and would override it there.
  // Screen readers skip the dots, so their meaning must also be in text nearby.
  return (
    <span aria-hidden="true" className="inline-flex items-center gap-0.5">
      {[
        { delay: 0, strength: "opacity-100" },
        { delay: 150, strength: "opacity-60" },
        { delay: 300, strength: "opacity-35" },
      ].map(({ delay, strength }) => (
        <span key={delay} className={strength}>
          <span
            className="block size-1 animate-pulse rounded-full bg-primary motion-reduce:animate-none"
            style={{ animationDelay: `${delay}ms` }}
          />
        </span>
      ))}
    </span>
  );
}
