// A viewer's texts and theme come with its address. The shell tells later ones by the
// fragment, so that readers keep their place.

/** Keeps the query of the address up to date. Calls back at once, and after each change. */
export function followAppearance(query: URLSearchParams, onChange: () => void): void {
  const follow = () => {
    for (const [name, value] of new URLSearchParams(location.hash.slice(1))) query.set(name, value);
    const { documentElement: root } = document;
    root.classList.toggle("dark", query.get("dark") === "1");
    root.lang = query.get("lang") ?? "";
    onChange();
  };
  follow();
  addEventListener("hashchange", follow);
}
