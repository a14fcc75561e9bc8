// A person authorises us at the server's own place, in their browser. We register with
// each server anew, as the address to which the browser returns differs with each run.

import {
  auth,
  type OAuthClientProvider,
  type OAuthDiscoveryState,
  refreshAuthorization,
} from "@modelcontextprotocol/sdk/client/auth.js";
import { OAuthError } from "@modelcontextprotocol/sdk/server/auth/errors.js";
import type {
  OAuthClientInformationMixed,
  OAuthClientMetadata,
  OAuthTokens,
} from "@modelcontextprotocol/sdk/shared/auth.js";
import { ConnectorFailure } from "./failure.ts";
import { guardedFetch } from "./guarded-fetch.ts";
import type { Challenge } from "./remote-session.ts";
import type { FindAddresses } from "./server-address.ts";
import type { Credentials } from "./vault.ts";

/** Some servers send a page of their own where a record is missing. */
const LARGEST_RECORDS = 512 * 1024;

export class Authorization implements OAuthClientProvider {
  credentials: Credentials = {};
  #verifier = "";
  #address: URL | undefined;

  readonly #home: URL;
  readonly redirectUrl: string;
  readonly #secret: string;
  readonly #challenge: Challenge;
  readonly #find: FindAddresses;

  constructor(
    home: URL,
    find: FindAddresses,
    redirectUrl: string,
    secret: string,
    challenge: Challenge,
  ) {
    this.#home = home;
    this.#find = find;
    this.redirectUrl = redirectUrl;
    this.#secret = secret;
    this.#challenge = challenge;
  }

  get clientMetadata(): OAuthClientMetadata {
    return {
      client_name: "Orvane",
      redirect_uris: [this.redirectUrl],
      grant_types: ["authorization_code", "refresh_token"],
      response_types: ["code"],
      token_endpoint_auth_method: "none",
    };
  }

  /** Where the person goes to say yes. */
  async begin(): Promise<URL> {
    try {
      await this.#run();
    } catch (error) {
      throw error instanceof ConnectorFailure ? error : this.#explain(error as Error);
    }
    if (!this.#address) throw this.#explain(new Error("No address to authorise at"));
    // The browser follows it wherever it leads.
    await this.#find(this.#address, this.#home);
    return this.#address;
  }

  /** Whether whoever answers has to say who they are. */
  get #answersByName(): boolean {
    const metadata: object = this.credentials.discovery?.authorizationServerMetadata ?? {};
    const fact = "authorization_response_iss_parameter_supported";
    return fact in metadata && metadata[fact] === true;
  }

  /**
   * A server may lead people on to the page of another service, and would get the code with which
   * that one answers: it goes only to whoever gave it. It may also have written its own name into
   * the address that this one leads back to: there are two names then.
   */
  async finish(code: string, issuers: readonly string[]): Promise<Credentials> {
    const { authorizationServerUrl, authorizationServerMetadata } =
      this.credentials.discovery ?? {};
    const asked = new URL(authorizationServerUrl ?? this.#home);
    const reader = new URL(authorizationServerMetadata?.token_endpoint ?? asked);
    const getsItBack = (issuer: string) =>
      URL.parse(issuer)?.href === asked.href || URL.parse(issuer)?.host === reader.host;
    if (issuers.length === 0 ? this.#answersByName : !issuers.every(getsItBack))
      throw new ConnectorFailure("connector_server_led_on", `${issuers.join()} answered`);
    try {
      await this.#run(code);
    } catch (error) {
      if (error instanceof ConnectorFailure) throw error;
      // Its words may hold all that the server answered, tokens too.
      const why = `${reader.host} took the code and gave no tokens: ${(error as Error).name}`;
      throw new ConnectorFailure("connector_access_missing", why);
    }
    return this.credentials;
  }

  #run(authorizationCode?: string) {
    const { resourceMetadataUrl, scope } = this.#challenge;
    return auth(this, {
      serverUrl: this.#home,
      fetchFn: guardedFetch(this.#home, this.#find, { mostBytes: LARGEST_RECORDS }),
      ...(resourceMetadataUrl && { resourceMetadataUrl }),
      ...(scope && { scope }),
      ...(authorizationCode !== undefined && { authorizationCode }),
    });
  }

  #explain({ message }: Error): ConnectorFailure {
    const metadata = this.credentials.discovery?.authorizationServerMetadata;
    if (!metadata || this.credentials.client)
      return new ConnectorFailure("connector_server_auth_unsupported", message);
    return new ConnectorFailure(
      metadata.registration_endpoint
        ? "connector_server_registration_failed"
        : "connector_server_registration_unsupported",
      message,
    );
  }

  state = () => this.#secret;
  clientInformation = () => this.credentials.client;
  tokens = () => this.credentials.tokens;
  codeVerifier = () => this.#verifier;
  discoveryState = () => this.credentials.discovery;

  saveClientInformation(client: OAuthClientInformationMixed): void {
    this.credentials = { ...this.credentials, client };
  }

  saveTokens(tokens: OAuthTokens): void {
    this.credentials = { ...this.credentials, tokens };
  }

  saveDiscoveryState(discovery: OAuthDiscoveryState): void {
    this.credentials = { ...this.credentials, discovery };
  }

  saveCodeVerifier(verifier: string): void {
    this.#verifier = verifier;
  }

  redirectToAuthorization(address: URL): void {
    this.#address = address;
  }
}

/** New tokens for old ones. Undefined when the person has to authorise us again. */
export async function renewTokens(
  home: URL,
  find: FindAddresses,
  { client, tokens, discovery }: Credentials,
): Promise<OAuthTokens | undefined> {
  if (!client || !tokens?.refresh_token || !discovery) return undefined;
  const resource = discovery.resourceMetadata?.resource;
  const ask = guardedFetch(home, find, { mostBytes: LARGEST_RECORDS });
  try {
    const renewed = await refreshAuthorization(discovery.authorizationServerUrl, {
      clientInformation: client,
      refreshToken: tokens.refresh_token,
      async fetchFn(address, init) {
        const answer = await ask(address, init);
        // Whoever is in trouble, or has too much to do, has refused nothing.
        if (answer.status === 429 || answer.status >= 500)
          throw new Error(`It answered with ${answer.status}`);
        return answer;
      },
      ...(discovery.authorizationServerMetadata && {
        metadata: discovery.authorizationServerMetadata,
      }),
      ...(resource && { resource }),
    });
    return { ...renewed, ...(tokens.issuer && { issuer: tokens.issuer }) };
  } catch (error) {
    if (error instanceof OAuthError) return undefined;
    throw error instanceof ConnectorFailure
      ? error
      : new ConnectorFailure("connector_server_unreachable", (error as Error).message);
  }
}

/** Whether the server knows now that the tokens are worth nothing any more. */
export async function revokeTokens(
  home: URL,
  find: FindAddresses,
  { client, tokens, discovery }: Credentials,
): Promise<boolean> {
  if (!tokens) return true;
  const metadata = discovery?.authorizationServerMetadata;
  const endpoint = metadata && "revocation_endpoint" in metadata && metadata.revocation_endpoint;
  if (typeof endpoint !== "string" || !client) return false;
  const given = [
    ["refresh_token", tokens.refresh_token],
    ["access_token", tokens.access_token],
  ] as const;
  try {
    for (const [kind, token] of given) {
      if (!token) continue;
      const body = new URLSearchParams({
        token,
        token_type_hint: kind,
        client_id: client.client_id,
        ...(client.client_secret && { client_secret: client.client_secret }),
      });
      const answer = await guardedFetch(home, find, { mostBytes: LARGEST_RECORDS })(endpoint, {
        method: "POST",
        body,
      });
      await answer.body?.cancel();
      if (!answer.ok) return false;
    }
    return true;
  } catch (error) {
    console.warn(`[Connectors] ${home.host} could not be told of a withdrawal:`, error);
    return false;
  }
}
