import { existsSync } from "node:fs";
import { join } from "node:path";
import { nameTimeZone } from "@orvane/local-core/computer-zone";
import { outliveErrors } from "@orvane/local-core/outlive-errors";
import { outliveTerminal } from "@orvane/local-core/outlive-terminal";
import { addEntryCode } from "@orvane/local-core/sign-in/entry-codes";
import { invitationLink } from "@orvane/protocol/invitation";
import Database from "better-sqlite3";
import { closeByEmail } from "./closing.ts";
import { readOptions, type ServiceOptions, usage, WrongOptions } from "./options.ts";
import { Service } from "./service.ts";
import { reasonOf } from "./start-failures.ts";

declare const __APP_VERSION__: string;

outliveTerminal();
nameTimeZone();
// Nobody else on this computer reads what the service writes.
process.umask(0o077);

const args = process.argv.slice(2);
if (args.some((argument) => argument === "--help" || argument === "-h")) console.log(usage);
else await run(args);

async function run(given: readonly string[]): Promise<void> {
  let options: ServiceOptions | undefined;
  try {
    options = readOptions(given);
    const { signInLink, closeAccount, dataDir } = options;
    if (signInLink !== undefined) printLink(options, signInLink.trim().toLowerCase());
    else if (closeAccount !== undefined)
      console.log(await closeByEmail(dataDir, storeOf(options), closeAccount.trim().toLowerCase()));
    else await serve(options);
  } catch (error) {
    if (error instanceof WrongOptions) {
      console.error(`${error.message}\n\n${usage}`);
      process.exit(2);
    }
    const reason = options && reasonOf(error, options);
    if (!reason) throw error;
    console.error(reason);
    // What had opened before the failure would keep the process alive.
    process.exit(1);
  }
}

async function serve(options: ServiceOptions): Promise<void> {
  const stage = process.env.ORVANE_STAGE || "dev";
  const service = await Service.open({ ...options, stage, version: __APP_VERSION__ });
  outliveErrors();
  console.log(`Orvane serves ${options.dataDir} at ${service.origin}`);
  if (service.entrance.isEmpty) {
    const link = invitationLink(service.origin, service.entrance.makeLink(null));
    console.log(`Nobody has an account yet. This link makes the first one, once:\n${link}`);
  }
  for (const signal of ["SIGINT", "SIGTERM"] as const)
    process.once(signal, () => service.close().then(() => process.exit(0)));
}

function storeOf({ dataDir }: ServiceOptions): string {
  const path = join(dataDir, "core.db");
  if (!existsSync(path)) throw new WrongOptions(`No service has kept anything in ${dataDir} yet`);
  return path;
}

/** The service may be running: the store takes one row more from us. */
function printLink(options: ServiceOptions, email: string): void {
  const { origin } = options;
  const database = new Database(storeOf(options));
  const store = {
    run: (sql: string, ...values: unknown[]) => database.prepare(sql).run(...values),
  };
  const code = addEntryCode(store, email);
  database.close();
  console.log(invitationLink(origin, code));
}
