// An invitation as people pass it on: a link that names its service, or the code alone.

export interface Invitation {
  readonly code: string;
  /** Absent when only the code was given. */
  readonly origin?: string;
}

const CODE = /^[\w-]{3,32}$/;

export function readInvitation(text: string): Invitation | undefined {
  const given = text.trim();
  if (CODE.test(given)) return { code: given };
  if (!URL.canParse(given)) return undefined;
  const [, code = ""] = /^\/app\/join\/([^/]+)\/?$/.exec(new URL(given).pathname) ?? [];
  const origin = serviceOrigin(given);
  return origin !== undefined && CODE.test(code) ? { code, origin } : undefined;
}

/** What is said to others is only safe over TLS. */
export function serviceOrigin(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, hostname, origin } = new URL(address);
  const isHere = /^(?:127\.[\d.]+|\[::1\]|localhost)$/.test(hostname);
  return protocol === "https:" || (protocol === "http:" && isHere) ? origin : undefined;
}

export const invitationLink = (origin: string, code: string) => `${origin}/app/join/${code}`;
