/** The look of a place whose content is still on its way. */
export const sheen =
  "animate-sheen rounded-md bg-[length:200%_100%] bg-[linear-gradient(100deg,var(--muted)_40%,var(--accent)_50%,var(--muted)_60%)] motion-reduce:animate-none";
