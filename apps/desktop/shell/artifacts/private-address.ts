// Which addresses lead to this machine, its network or nowhere. Some IPv6 addresses
// only wrap an IPv4 one, which then decides.

import { BlockList, isIP } from "node:net";

const privateRanges = new BlockList();
for (const [network, prefix] of [
  ["0.0.0.0", 8],
  ["10.0.0.0", 8],
  ["100.64.0.0", 10],
  ["127.0.0.0", 8],
  ["169.254.0.0", 16],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
  ["198.18.0.0", 15],
  ["224.0.0.0", 3],
] as const) {
  privateRanges.addSubnet(network, prefix, "ipv4");
}
for (const [network, prefix] of [
  ["64:ff9b:1::", 48],
  ["2001::", 32],
  ["2001:db8::", 32],
  ["100::", 64],
  ["fc00::", 7],
  ["fe80::", 10],
  ["fec0::", 10],
  ["ff00::", 8],
] as const) {
  privateRanges.addSubnet(network, prefix, "ipv6");
}

/**
 * Text that is no IP address counts as private, so a caller who refuses private addresses refuses
 * it too.
 */
export function isPrivateAddress(text: string): boolean {
  // A zone such as "%eth0" has to go first, since the URL parser in ipv6Groups throws on it.
  const address = text.trim().toLowerCase().split("%", 1)[0] ?? "";
  const family = isIP(address);
  if (family === 0) return true;
  if (family === 4) return privateRanges.check(address, "ipv4");
  const wrapped = wrappedIpv4(ipv6Groups(address));
  return wrapped ? privateRanges.check(wrapped, "ipv4") : privateRanges.check(address, "ipv6");
}

function ipv6Groups(address: string): number[] {
  // The parser writes a dotted end as two groups.
  const { hostname } = new URL(`http://[${address}]`);
  // Without "::" there is no tail, and the head holds all eight groups.
  const [head = "", tail] = hostname.slice(1, -1).split("::");
  const groups = (part = "") =>
    part === "" ? [] : part.split(":").map((group) => parseInt(group, 16));
  const [before, after] = [groups(head), groups(tail)];
  // The zeros that "::" left out come back: "::1" has no groups before and one after, so seven
  // zeros precede the 1.
  return [...before, ...Array(8 - before.length - after.length).fill(0), ...after];
}

function wrappedIpv4(groups: readonly number[]): string | undefined {
  const [first = 0, second = 0, third = 0] = groups;
  const before = groups
    .slice(0, 6)
    .map((group) => group.toString(16))
    .join(":");
  const wrapsAtEnd = /^0:0:0:0:(?:0:0|0:ffff|ffff:0)$|^64:ff9b:0:0:0:0$/.test(before);
  if (wrapsAtEnd) return dotted(groups[6], groups[7]);
  // Here the IPv4 address follows the first group: 2002:7f00:1:: holds 0x7f00 and 0x0001, thus
  // 127.0.0.1.
  return first === 0x2002 ? dotted(second, third) : undefined;
}

function dotted(high = 0, low = 0): string {
  // Each group carries two bytes: 0x7f00 gives 127 and 0.
  return [high >> 8, high & 255, low >> 8, low & 255].join(".");
}
