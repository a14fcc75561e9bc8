/** The product's mark: a ring of people with one bright spot. Decorative. */
export function AppLogo({ size = 32 }: { readonly size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 44 44" aria-hidden="true" className="shrink-0">
      <rect width="44" height="44" rx="12" fill="var(--color-primary)" />
      <circle
        cx="22"
        cy="22"
        r="10"
        fill="none"
        stroke="var(--color-primary-foreground)"
        strokeWidth="4"
      />
      <circle cx="32" cy="12" r="4" fill="#fdd03c" />
    </svg>
  );
}
