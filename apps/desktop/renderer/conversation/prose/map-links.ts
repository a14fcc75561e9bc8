// Agents that plan a trip in China link to a map service that shows little to
// anyone else. Its search links lead to the worldwide map instead.

const SEARCH_HOST: string = import.meta.env.VITE_CHINA_MAP_HOST ?? "";

export function rewriteMapSearchLink(address: string, searchHost = SEARCH_HOST): string {
  if (searchHost === "" || !URL.canParse(address.trim())) return address;
  const url = new URL(address.trim());
  const isSearch =
    /^https?:$/.test(url.protocol) &&
    url.hostname.toLowerCase() === searchHost.toLowerCase() &&
    url.pathname.replace(/\/+$/, "") === "/search";
  if (!isSearch) return address;
  const wanted = ["city", "keyword"]
    .map((name) => url.searchParams.get(name)?.trim())
    .filter(Boolean)
    .join(" ");
  return wanted === ""
    ? address
    : `https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(wanted)}`;
}
