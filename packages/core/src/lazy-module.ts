// A module that is fetched when it is first needed. Callers that come while it is
// on its way share one load; a failed load is forgotten, so that the next try counts. Its error has
// a code: no file is damaged because the code for it can't be had.

import { asError, OoxmlError } from "./errors/coded-errors.ts";

export interface LazyLoader<Module> {
  /** Undefined until a load has succeeded. */
  readonly loaded: Module | undefined;
  load(): Promise<Module>;
}

/** For those who can't wait. Whoever reads a file has loaded what it needs before. */
export function loadedModule<Module>({ loaded }: Pick<LazyLoader<Module>, "loaded">): Module {
  if (!loaded) throw new Error("The file was read before all code for it was there");
  return loaded;
}

export function createLazyLoader<Module>(load: () => Promise<Module>): LazyLoader<Module> {
  let loaded: Module | undefined;
  let loading: Promise<Module> | undefined;
  return {
    get loaded() {
      return loaded;
    },
    load() {
      loading ??= load().then(
        (module) => {
          loaded = module;
          return module;
        },
        (error) => {
          loading = undefined;
          const { message } = asError(error);
          throw new OoxmlError("missing-code", `The code for it could not be had: ${message}`);
        },
      );
      return loading;
    },
  };
}
