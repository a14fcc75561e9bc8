import { networkInterfaces } from "node:os";

/** A tunnel may call the whole world its network. */
const SHORTEST_PREFIX = 8;

/**
 * The networks that this machine is in, as "address/length". Whoever has a public address
 * shares it with the machines around, above all in IPv6.
 */
export function ownNetworks(interfaces = networkInterfaces()): string[] {
  return Object.values(interfaces).flatMap((addresses = []) =>
    addresses.map(({ address, cidr, family }) => {
      const isNetwork = cidr !== null && Number(cidr.split("/")[1]) >= SHORTEST_PREFIX;
      return isNetwork ? cidr : `${address}/${family === "IPv4" ? 32 : 128}`;
    }),
  );
}
