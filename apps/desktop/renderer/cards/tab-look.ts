/**
 * Class names for a tab whose active look follows its `data-active` attribute.
 */
export const tabLook =
  "shrink-0 border-transparent border-b-2 px-3 py-1.5 text-left text-muted-foreground outline-none hover:text-foreground focus-visible:bg-muted data-active:border-primary data-active:font-medium data-active:text-foreground";
