/** A button of an icon alone, in a bar above what it acts on. */
export const headerButton =
  "flex size-8 shrink-0 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent hover:text-foreground aria-pressed:bg-accent data-popup-open:bg-accent [&_svg]:size-4.5";

/** The same, smaller, in what floats on a message. */
export const hoverButton =
  "flex size-7 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground data-popup-open:bg-accent [&_svg]:size-4";
