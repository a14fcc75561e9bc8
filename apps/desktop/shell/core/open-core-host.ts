import type { CoreHost, CoreHostOptions } from "./core-host.ts";
import { createFallbackCore } from "./fallback-core.ts";
import { createNativeCore } from "./native-core.ts";

export interface CoreChoice {
  /** Where the core module was found. */
  readonly modulePath: string | null;
  readonly developmentCoreWanted: boolean;
}

/** Fails only in a packaged build; a development build goes on with the small core. */
export async function openCoreHost(
  options: CoreHostOptions,
  choice: CoreChoice,
): Promise<CoreHost> {
  if (options.packaged) return createNativeCore(options, choice.modulePath);
  if (choice.developmentCoreWanted) return createFallbackCore(options);
  try {
    return await createNativeCore(options, choice.modulePath);
  } catch (error) {
    console.warn("[Main] the native module failed to load; the development core is used:", error);
    return createFallbackCore(options);
  }
}
