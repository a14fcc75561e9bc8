import type { CoreHost, CoreHostOptions } from "./core-host.ts";
import { createFallbackCore } from "./fallback-core.ts";
import { createNativeCore } from "./native-core.ts";

export interface CoreChoice {
  /** Where the core module was found. */
  readonly modulePath: string | null;
  readonly developmentCoreWanted: boolean;
}

/**
 * A development build without the module goes on with the small core. One that has
 * it never does: whoever can't reach their data must not find an empty application.
 */
export async function openCoreHost(
  options: CoreHostOptions,
  { modulePath, developmentCoreWanted }: CoreChoice,
): Promise<CoreHost> {
  const isSmall = !options.packaged && (developmentCoreWanted || modulePath === null);
  if (!isSmall) return createNativeCore(options, modulePath);
  if (!developmentCoreWanted)
    console.warn("[Main] there is no native module; the development core is used");
  return createFallbackCore(options);
}
