// A viewer's theme comes with its address. The shell tells a later one by the fragment, so
// that readers keep their place.

export function followTheme(onChange?: () => void): void {
  const show = () => {
    const { hash, search } = location;
    const isDark = hash ? hash === "#dark" : new URLSearchParams(search).get("dark") === "1";
    document.documentElement.classList.toggle("dark", isDark);
  };
  show();
  addEventListener("hashchange", () => {
    show();
    onChange?.();
  });
}
