// Which addresses lead to this machine, its network or nowhere. Some IPv6 addresses
// only wrap an IPv4 one, which then decides.

/** Groups of an address, each with how many bits it has: four of 8, or eight of 16. */
type Groups = readonly number[];

const network = (text: string): readonly [Groups, number] => {
  const [address = "", prefix] = text.split("/");
  return [ipv4Groups(address) ?? ipv6Groups(address) ?? [], Number(prefix)];
};

const privateNetworks = [
  "0.0.0.0/8",
  "10.0.0.0/8",
  "100.64.0.0/10",
  "127.0.0.0/8",
  "169.254.0.0/16",
  "172.16.0.0/12",
  "192.0.0.0/24",
  "192.168.0.0/16",
  "198.18.0.0/15",
  "224.0.0.0/3",
  "::1/128",
  "64:ff9b:1::/48",
  "2001::/32",
  "2001:db8::/32",
  "100::/64",
  "fc00::/7",
  "fe80::/10",
  "fec0::/10",
  "ff00::/8",
].map(network);

const loopbackNetworks = ["127.0.0.0/8", "::1/128"].map(network);

/**
 * What is no address counts as private. `own` are the networks that this machine is in,
 * as "address/length": they may have public addresses.
 */
export function isPrivateAddress(text: string, own: readonly string[] = []): boolean {
  return isIn([...privateNetworks, ...own.map(network)], text) ?? true;
}

type Interfaces = Readonly<
  Record<
    string,
    | readonly { readonly address: string; readonly cidr: string | null; readonly family: string }[]
    | undefined
  >
>;

/** A tunnel may call the whole world its network. */
const SHORTEST_PREFIX = 8;

/**
 * The networks that a machine is in, as "address/length". Whoever has a public address
 * shares it with the machines around, above all in IPv6.
 */
export function ownNetworks(interfaces: Interfaces): string[] {
  return Object.values(interfaces).flatMap((addresses = []) =>
    addresses.map((one) => {
      const isNetwork = one.cidr !== null && Number(one.cidr.split("/")[1]) >= SHORTEST_PREFIX;
      return isNetwork ? one.cidr : alone(one);
    }),
  );
}

const alone = ({ address, family }: { readonly address: string; readonly family: string }) =>
  `${address}/${family === "IPv4" ? 32 : 128}`;

/** Leads to the machine that has these interfaces. */
export function isOwnAddress(text: string, interfaces: Interfaces): boolean {
  const own = Object.values(interfaces).flatMap((addresses = []) => addresses.map(alone));
  // Systems take the address of nobody for their own.
  return isIn([...loopbackNetworks, ...["0.0.0.0/8", ...own].map(network)], text) ?? false;
}

/** The host of an address leads to this very machine, wherever it is read. */
export function isLoopbackHost(host: string): boolean {
  return host === "localhost" || (isIn(loopbackNetworks, withoutBrackets(host)) ?? false);
}

/** In URLs, IPv6 addresses stand in brackets. */
export function withoutBrackets(host: string): string {
  return host.replace(/^\[|\]$/g, "");
}

function isIn(networks: readonly ReturnType<typeof network>[], text: string): boolean | undefined {
  const address = text.trim().toLowerCase().split("%", 1)[0] ?? "";
  const given = ipv4Groups(address) ?? ipv6Groups(address);
  const groups = given && (wrappedIpv4(given) ?? given);
  return groups && networks.some(([start, prefix]) => begins(groups, start, prefix));
}

function begins(groups: Groups, start: Groups, prefix: number): boolean {
  const width = start.length === 4 ? 8 : 16;
  return (
    groups.length === start.length &&
    start.every((group, index) => {
      const free = width - Math.min(width, Math.max(0, prefix - index * width));
      return group >> free === (groups[index] ?? 0) >> free;
    })
  );
}

function ipv4Groups(address: string): Groups | undefined {
  if (!/^\d{1,3}(?:\.\d{1,3}){3}$/.test(address)) return undefined;
  const groups = address.split(".").map(Number);
  return groups.every((group) => group <= 255) ? groups : undefined;
}

function ipv6Groups(address: string): Groups | undefined {
  if (!address.includes(":") || !URL.canParse(`http://[${address}]`)) return undefined;
  // The parser writes a dotted end as two groups.
  const { hostname } = new URL(`http://[${address}]`);
  const [head = "", tail] = hostname.slice(1, -1).split("::");
  const groups = (part = "") =>
    part === "" ? [] : part.split(":").map((group) => parseInt(group, 16));
  const [before, after] = [groups(head), groups(tail)];
  return [...before, ...Array(8 - before.length - after.length).fill(0), ...after];
}

function wrappedIpv4(groups: Groups): Groups | undefined {
  const [first = 0, second = 0, third = 0] = groups;
  if (groups.length === 4) return undefined;
  const before = groups
    .slice(0, 6)
    .map((group) => group.toString(16))
    .join(":");
  // The loopback address of the newer kind looks like a wrapped one, too.
  const isLoopback = before === "0:0:0:0:0:0" && groups[6] === 0 && groups[7] === 1;
  const wrapsAtEnd = /^0:0:0:0:(?:0:0|0:ffff|ffff:0)$|^64:ff9b:0:0:0:0$/.test(before);
  if (wrapsAtEnd && !isLoopback) return dotted(groups[6], groups[7]);
  return first === 0x2002 ? dotted(second, third) : undefined;
}

function dotted(high = 0, low = 0): Groups {
  return [high >> 8, high & 255, low >> 8, low & 255];
}
