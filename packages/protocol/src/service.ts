// The service that this build belongs to. A build for another one names its address in
// ORVANE_SERVICE_ORIGIN.

declare const __SERVICE_ORIGIN__: string | undefined;

export const SERVICE_ORIGIN =
  (typeof __SERVICE_ORIGIN__ === "string" && __SERVICE_ORIGIN__) || "https://orvane.app";

const host = SERVICE_ORIGIN.replace(/^https?:\/\//, "");

/** Its links lead into the application. */
export const SERVICE_HOSTS: readonly string[] = [host, `www.${host}`];
