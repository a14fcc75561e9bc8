import { join } from "node:path";
import { invitationLink } from "@orvane/protocol/invitation";
import Database from "better-sqlite3";
import { addEntryCode } from "./entrance.ts";
import { readOptions, type ServiceOptions, usage, WrongOptions } from "./options.ts";
import { Service } from "./service.ts";

declare const __APP_VERSION__: string;

try {
  const options = readOptions(process.argv.slice(2));
  if (options.signInLink === undefined) await serve(options);
  else printLink(options, options.signInLink.trim().toLowerCase());
} catch (error) {
  if (error instanceof WrongOptions) {
    console.error(`${error.message}\n\n${usage}`);
    process.exitCode = 2;
  } else if ((error as NodeJS.ErrnoException).code === "STORE_IN_USE") {
    console.error((error as Error).message);
    process.exitCode = 1;
  } else {
    throw error;
  }
}

async function serve(options: ServiceOptions): Promise<void> {
  const stage = process.env.ORVANE_STAGE || "dev";
  const service = await Service.open({ ...options, stage, version: __APP_VERSION__ });
  console.log(`Orvane serves ${options.dataDir} at ${service.origin}`);
  if (service.entrance.isEmpty) {
    const link = invitationLink(service.origin, service.entrance.makeLink(null));
    console.log(`Nobody has an account yet. This link makes the first one, once:\n${link}`);
  }
  for (const signal of ["SIGINT", "SIGTERM"] as const)
    process.once(signal, () => service.close().then(() => process.exit(0)));
}

/** Beside the running service: the store takes one row more from us. */
function printLink({ dataDir, origin }: ServiceOptions, email: string): void {
  const database = new Database(join(dataDir, "core.db"), { fileMustExist: true });
  const store = {
    run: (sql: string, ...values: unknown[]) => database.prepare(sql).run(...values),
  };
  const code = addEntryCode(store, email);
  database.close();
  console.log(invitationLink(origin, code));
}
