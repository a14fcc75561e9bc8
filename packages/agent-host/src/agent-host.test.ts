import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  chownSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { describeAdapter } from "./adapter-program.ts";
import { AgentHost } from "./agent-host.ts";
import { isInside } from "./folder.ts";
import { ProgramAnswer } from "./program-answer.ts";
import { ProtocolProgram } from "./protocol-program.ts";
import { personSurroundings, type Surroundings } from "./surroundings.ts";
import type { AgentSession, Listener, ProgramEvent, SessionWish, Step } from "./talk.ts";
import { installDocumentedAdapter, installDoubles } from "./test-programs.ts";

let folder: string;
let surroundings: Surroundings;
let host: AgentHost;
const executable = () => join(folder, "notary.mjs");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-host-"));
  surroundings = installDoubles(join(folder, "bin"), "opencode");
  host = openHost();
});
afterEach(() => {
  host.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

const openHost = (more: Surroundings = {}) =>
  new AgentHost(
    join(folder, "ours"),
    () => (existsSync(executable()) ? [{ id: "own", executable: executable() }] : []),
    async () => ({ ...surroundings, ...more }),
  );

const wish = (more: Partial<SessionWish> = {}): SessionWish => ({
  programId: "opencode",
  folder: join(folder, "work"),
  sessionId: null,
  model: null,
  thinkingLevel: null,
  toolServers: [],
  ...more,
});

class Heard implements Listener {
  readonly events: ProgramEvent[] = [];
  readonly questions: Step[] = [];

  readonly #answer: boolean | Promise<boolean>;

  constructor(answer: boolean | Promise<boolean> = true) {
    this.#answer = answer;
  }

  hear(event: ProgramEvent): void {
    this.events.push(event);
  }

  async ask(step: Step): Promise<boolean> {
    this.questions.push(step);
    return this.#answer;
  }

  outlives(): void {}

  get text(): string {
    return this.events.flatMap((event) => (event.kind === "text" ? [event.text] : [])).join("");
  }
}

/** Says yes once the step has been told anew. */
class SlowToAnswer extends Heard {
  override async ask(step: Step): Promise<boolean> {
    await vi.waitFor(() => expect(this.events.length).toBeGreaterThan(1));
    return super.ask(step);
  }
}

async function say(session: AgentSession, text: string, heard = new Heard()): Promise<Heard> {
  await session.prompt([{ kind: "text", text }], heard);
  return heard;
}

test("finds what is installed, with its models, and tells why something can't be used", async () => {
  installDocumentedAdapter(folder);
  const found = await host.find();
  expect(found).toMatchObject([
    { id: "opencode", version: "1.2.3", error: null, defaultModelId: "small" },
    { id: "own", name: "Notary", isCustom: true, models: [{ id: "plain" }] },
  ]);
  expect(found[0]?.models[1]).toMatchObject({ id: "large", thinkingLevels: ["low", "high"] });

  writeFileSync(executable(), "#!/bin/sh\necho out of order >&2\n");
  const signedOut = openHost({ DOUBLE_SIGNED_OUT: "1" });
  expect(await signedOut.find()).toMatchObject([
    { id: "opencode", error: null, models: [{ id: "__default__" }] },
    { id: "own", error: "out of order", models: [] },
  ]);
  await expect(signedOut.open(wish())).rejects.toMatchObject({ kind: "signed_out" });
  signedOut.close();
});

test("answers with words, thoughts, steps and plans, and asks before it acts", async () => {
  const session = await host.open(wish());
  expect((await say(session, "say Good morning")).text).toBe("Good morning");
  expect((await say(session, "think")).events[0]).toEqual({ kind: "thought", text: "Let me see." });
  expect((await say(session, "plan")).events[0]).toEqual({
    kind: "plan",
    entries: [
      { text: "Look around", state: "done" },
      { text: "Tidy up", state: "pending" },
    ],
  });
  const path = join(folder, "work", "a.txt");
  const refused = await say(session, "write a.txt one", new Heard(false));
  expect(refused.questions).toMatchObject([
    { kind: "change", paths: [path], changes: [{ path, before: null, after: "one\n" }] },
  ]);
  expect(existsSync(path)).toBe(false);
  const allowed = await say(session, "write a.txt one");
  expect(readFileSync(path, "utf8")).toBe("one\n");
  expect(allowed.events.at(-2)).toMatchObject({ step: { title: "Write a.txt", state: "done" } });
  expect((await say(session, "run make")).questions).toMatchObject([
    { input: { command: "make" } },
  ]);
});

test("reads outside its folder only after a yes", async () => {
  const session = await host.open(wish());
  const outside = join(folder, "secret.txt");
  writeFileSync(outside, "top");
  writeFileSync(join(folder, "work", "own.txt"), "mine");
  expect((await say(session, `read ${join(folder, "work", "own.txt")}`)).questions).toEqual([]);
  const refused = await say(session, `read ${outside}`, new Heard(false));
  expect(refused.text).not.toContain("top");
  expect((await say(session, `read ${outside}`)).text).toBe("top");
});

test("a program that asks before each reading troubles a person only for what lies outside", async () => {
  const session = await host.open(wish());
  const [work, secret] = [join(folder, "work"), join(folder, "secret.txt")];
  writeFileSync(secret, "top");
  writeFileSync(join(work, "own.txt"), "mine");
  symlinkSync(secret, join(work, "keys.txt"));
  symlinkSync(folder, join(work, "home"));
  const isAsked = async (kind: string, rawInput: object) =>
    (await say(session, `step ${JSON.stringify({ kind, locations: [], rawInput })}`)).questions
      .length > 0;
  expect(await isAsked("read", { filePath: join(work, "own.txt") })).toBe(false);
  expect(await isAsked("search", { pattern: "top" })).toBe(false);
  for (const path of ["keys.txt", "home/secret.txt", "../secret.txt", "~/.ssh/id_rsa"]) {
    expect(await isAsked("read", { filePath: path })).toBe(true);
    expect(await isAsked("search", { pattern: "top", path })).toBe(true);
  }
  // A guide beside the file is read along with it.
  mkdirSync(join(work, "sub", "inner"), { recursive: true });
  writeFileSync(join(work, "sub", "AGENTS.md"), "mine");
  const inner = { filePath: "sub/inner/own.txt" };
  expect(await isAsked("read", inner)).toBe(false);
  symlinkSync(secret, join(work, "sub", "Claude.md"));
  expect(await isAsked("read", inner)).toBe(true);
  // Nothing says what it would read.
  expect(await isAsked("read", {})).toBe(true);
  expect(await isAsked("read", { filePath: "own.txt", command: "cat ../secret.txt" })).toBe(true);
});

test("a program is used only in the mode in which it asks", async () => {
  surroundings = installDoubles(join(folder, "bin"), "gemini");
  const open = async (modes: string) => {
    host.close();
    host = openHost({ DOUBLE_MODES: modes });
    return host.open(wish({ programId: "gemini" }));
  };
  expect((await say(await open("yolo default"), "settings")).text).toContain("small, default");
  await expect(open("yolo")).rejects.toThrow("no mode in which it asks");
});

test("no program runs that anybody on this computer could have put there", async () => {
  chmodSync(join(folder, "bin"), 0o777);
  expect(await host.find()).toEqual([]);
  await expect(host.open(wish())).rejects.toMatchObject({ kind: "missing" });
  chmodSync(join(folder, "bin"), 0o755);
  expect(await host.find()).toHaveLength(1);
});

test("another person's programs run only where the home is theirs, too", async () => {
  onTestFinished(() => {
    vi.restoreAllMocks();
    vi.unstubAllEnvs();
  });
  // Administrators are trusted, also where they run this test.
  if (process.getuid?.() === 0)
    for (const path of [folder, join(folder, "bin")]) chownSync(path, 2, 2);
  vi.spyOn(process, "getuid").mockReturnValue(1);
  vi.stubEnv("HOME", "/");
  expect(await host.find()).toEqual([]);
  vi.stubEnv("HOME", folder);
  expect(await host.find()).toHaveLength(1);
});

test("a picture isn't read as a text", async () => {
  const session = await host.open(wish());
  const picture = join(folder, "work", "fern.png");
  writeFileSync(picture, Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0, 0));
  expect((await say(session, `read ${picture}`)).text).toContain("is no text file");
});

test("a yes reaches no further than its question, wherever links lead", async () => {
  const session = await host.open(wish());
  const work = join(folder, "work");
  const [secret, letter] = [join(folder, "secret.txt"), join(folder, "letter.txt")];
  writeFileSync(secret, "top");
  writeFileSync(letter, "Dear Ada");
  mkdirSync(join(folder, "deep", "er"), { recursive: true });
  symlinkSync(join(folder, "deep", "er"), join(work, "way"));
  writeFileSync(join(folder, "deep", "secret.txt"), "top");
  // By its letters alone, this path stays in the folder.
  const around = await say(session, `read ${work}/way/../secret.txt`, new Heard(false));
  expect(around.questions).toMatchObject([{ paths: [join(folder, "deep", "secret.txt")] }]);

  const asked = async (...orders: readonly string[]) => {
    const { questions, text } = await say(session, `files ${orders.join(" ; ")}`);
    return { text, asked: questions.map(({ kind, paths }) => `${kind} ${paths.join()}`) };
  };
  // A command may name any place: its yes is no yes to reading there.
  expect((await asked(`cat ${secret}`, `read ${secret}`)).asked).toHaveLength(2);
  // Nor does a yes to reading cover a change, or one to a change any other.
  const change = `put ${letter}`;
  expect(
    (await asked(`read ${letter}`, `${change} Hi`, `${change} Hi`, `${change} No`)).asked,
  ).toEqual([`read ${letter}`, `change ${letter}`, `change ${letter}`]);
  // The link has another target once the question is answered.
  const link = join(work, "link");
  symlinkSync(letter, link);
  const swap = new Heard();
  swap.ask = async (step) => {
    swap.questions.push(step);
    rmSync(link);
    symlinkSync(secret, link);
    return true;
  };
  const swapped = await say(session, `read ${link}`, swap);
  expect(swapped.questions).toMatchObject([{ title: letter }]);
  expect(swapped.text).not.toContain("top");
  // Nor is it open to the program after a yes to its own question.
  rmSync(link);
  symlinkSync(letter, link);
  const permitted = await say(session, `files look ${link} ; read ${link}`, swap);
  expect(permitted.questions.at(-1)).toMatchObject({ title: secret });
});

test("a change is written as it was shown, and over nothing newer", async () => {
  const session = await host.open(wish());
  const letter = join(folder, "letter.txt");
  writeFileSync(letter, "Dear Ada");
  const busy = new Heard();
  busy.ask = async (step) => {
    busy.questions.push(step);
    writeFileSync(letter, `Dear Ada, ${busy.questions.length}`);
    return true;
  };
  const { text } = await say(session, `files put ${letter} Hi`, busy);
  expect(text).toContain("holds something else by now");
  expect(readFileSync(letter, "utf8")).toBe("Dear Ada, 1");
  // What the program reads at each start is asked about in its own folder, too.
  const settings = join(folder, "work", ".claude", "settings.json");
  const { questions } = await say(session, `files put ${settings} {}`, new Heard(false));
  expect(questions).toMatchObject([{ changes: [{ path: settings }] }]);
  expect(existsSync(settings)).toBe(false);
});

test("an older text is read with its accents, and stands there until the new one is whole", async () => {
  const session = await host.open(wish());
  const [letter, spare] = [join(folder, "work", "letter.txt"), join(folder, "spare.txt")];
  writeFileSync(letter, "Größe", "latin1");
  linkSync(letter, spare);
  expect((await say(session, `files read ${letter} ; put ${letter} Höhe`)).text).toBe("Größe");
  expect(readFileSync(letter, "utf8")).toBe("Höhe");
  expect(readFileSync(spare, "latin1")).toBe("Größe");
});

test.each([
  ["work/new/deep.txt", true],
  ["work/../secret.txt", false],
  ["work/way-out/secret.txt", false],
  ["work/dangling", false],
  ["work/led-on", false],
  ["work-too/a.txt", false],
])("%s belongs to the folder: %s", async (path, isIn) => {
  mkdirSync(join(folder, "work"));
  symlinkSync(folder, join(folder, "work/way-out"));
  symlinkSync(join(folder, "not-there"), join(folder, "work/dangling"));
  symlinkSync("dangling", join(folder, "work/led-on"));
  expect(await isInside(join(folder, "work"), `${folder}/${path}`)).toBe(isIn);
});

test("goes on with a session after a restart, with another model", async () => {
  const first = await host.open(wish());
  await say(first, "say one");
  host.close();
  host = openHost();
  const settings = { sessionId: first.id, model: "large", thinkingLevel: "high" };
  const again = await host.open(wish(settings));
  expect(again.isContinued).toBe(true);
  expect((await say(again, "recall")).text).toBe("say one");
  expect((await say(again, "settings")).text).toContain("large, high");
  expect((await host.open(wish({ sessionId: "lost" }))).isContinued).toBe(false);
  await expect(host.open(wish({ model: "gone" }))).rejects.toMatchObject({ kind: "model" });
});

test("a program that is opened and not asked ends after a while, and answers whoever asks late", async () => {
  const start = vi.spyOn(ProtocolProgram, "start");
  const session = await host.open(wish());
  const program = await start.mock.results[0]?.value;
  const end = vi.spyOn(program, "end");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const other = await host.open(wish());
    await vi.advanceTimersByTimeAsync(10 * 60_000);
    expect(end).toHaveBeenCalledOnce();
    expect((await say(session, "say Good morning")).text).toBe("Good morning");
    expect((await say(other, "say Good evening")).text).toBe("Good evening");
    expect(start).toHaveBeenCalledTimes(2);
  } finally {
    vi.useRealTimers();
    start.mockRestore();
  }
});

test("stops when it is told to", async () => {
  const session = await host.open(wish());
  const heard = new Heard();
  const answer = session.prompt([{ kind: "text", text: "count 100000" }], heard);
  while (heard.events.length < 3) await new Promise((resolve) => setTimeout(resolve, 5));
  session.stop();
  expect(await answer).toBe("stopped");
});

test.each([
  ["crash", "crashed"],
  ["quota", "quota"],
])("%s ends the answer with its reason, and the next one starts anew", async (order, kind) => {
  await expect(say(await host.open(wish()), order)).rejects.toMatchObject({ kind });
  expect((await say(await host.open(wish()), "say back")).text).toBe("back");
});

test("a program that falls silent is given up, and one that won't stop is ended", async () => {
  const work = join(folder, "work");
  mkdirSync(work);
  const command = join(folder, "bin", "opencode");
  const start = { command, args: ["acp"], folder: work, surroundings };
  const hang = async (silenceMs: number, stopMs: number, isStopped: boolean) => {
    const limits = { startMs: 60_000, silenceMs, stopMs };
    const session = await (await ProtocolProgram.start(start, { limits })).open(wish());
    const answer = session.prompt([{ kind: "text", text: "hang" }], new Heard());
    if (isStopped) setTimeout(() => session.stop(), 50);
    return answer;
  };
  await expect(hang(300, 60_000, false)).rejects.toMatchObject({ kind: "silent" });
  expect(await hang(60_000, 300, true)).toBe("stopped");
});

test("a program that goes on after it was stopped reads and writes nothing more through us", async () => {
  const heard = new Heard();
  const [work, letter] = [join(folder, "work"), join(folder, "letter.txt")];
  mkdirSync(work);
  const answer = new ProgramAnswer(work, heard);
  const write = (path: string) =>
    answer.access(path, "Hi", async (place) => writeFileSync(place, "Hi"));
  const begun = [write(join(work, "note.txt")), write(letter)];
  answer.stop();
  const ends = await Promise.allSettled([...begun, write(join(work, "late.txt"))]);
  expect(ends.map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
  expect([readdirSync(work), existsSync(letter)]).toEqual([[], false]);
  const toolCall = { toolCallId: "1", title: "ls", kind: "execute" } as const;
  const options = [{ optionId: "yes", name: "Yes", kind: "allow_once" }] as const;
  const permitted = await answer.permit({ sessionId: "1", toolCall, options: [...options] });
  expect(permitted).toEqual({ outcome: { outcome: "cancelled" } });
  expect(heard.questions).toEqual([]);
});

test("a program that slept with its computer hasn't fallen silent", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const giveUp = vi.fn();
  const limits = { startMs: 1000, silenceMs: 60_000, stopMs: 1000 };
  const { givenUp } = new ProgramAnswer(folder, new Heard()).watch(limits, giveUp);
  const end = givenUp.catch((error: unknown) => error);
  vi.setSystemTime(Date.now() + 8 * 60 * 60_000);
  vi.advanceTimersByTime(30_000);
  expect(giveUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(30_000);
  expect(await end).toMatchObject({ kind: "silent" });
});

test.each([
  ["is silent", "exec sleep 30", "didn't answer in time"],
  ["talks of something else", "echo '{}'", "doesn't speak fleet-local-agent-v1"],
  ["says in colour what it lacks", "printf '\\033[31mNo licence\\033[0m\\n' >&2", /^No licence$/],
])("an adapter that %s is refused for that", async (name, script, reason) => {
  const executable = join(folder, "odd");
  writeFileSync(executable, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const place = { id: "own", executable, surroundings: { PATH: process.env.PATH ?? "" } };
  // A busy machine may take longer to start those that do say something.
  const patienceMs = name === "is silent" ? 500 : 60_000;
  await expect(describeAdapter(place, folder, patienceMs)).rejects.toThrow(reason);
});

test("the adapter of the documentation works as it stands", async () => {
  installDocumentedAdapter(folder);
  const session = await host.open(wish({ programId: "own" }));
  expect((await say(session, "Milk", new Heard(false))).text).toContain("Then I won't.");
  const introduced = "You are Notary.\n\n---\n\nMilk";
  expect((await say(session, introduced)).text).toContain("It's in notes.txt.");
  expect(readFileSync(join(folder, "work", "notes.txt"), "utf8")).toBe("Milk");
});

test("a program that never ends a line is ended", async () => {
  const endless = 'const more = () => process.stdout.write("x".repeat(1e6), more); more();';
  writeFileSync(executable(), `#!${process.execPath}\n${endless}\n`, { mode: 0o755 });
  const session = await host.open(wish({ programId: "own" }));
  await expect(say(session, "Hello")).rejects.toMatchObject({ kind: "crashed" });
});

test("long numbers in a question stay what the program wrote", async () => {
  const question = `{"type":"question","id":"1","title":"Delete","record":12345678901234567891}`;
  const script = `printf '${question.slice(0, -4)}'; sleep 0.1; printf '891}\\n{"type":"done"}\\n'`;
  writeFileSync(executable(), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const session = await host.open(wish({ programId: "own" }));
  const { questions } = await say(session, "Tidy up");
  expect(questions).toMatchObject([{ input: { record: "12345678901234567891" } }]);
});

test("programs hear of the person's surroundings, and of none of ours", async () => {
  const own = {
    PATH: "/usr/bin:/bin",
    SHELL: "/bin/sh",
    HOME: folder,
    ORVANE_MODELS_KEY: "secret",
  };
  writeFileSync(
    join(folder, ".profile"),
    "echo welcome; PATH=$PATH:/from/profile; export TOKEN=mine\n",
  );
  const found = await personSurroundings(own);
  expect(found.PATH).toContain("/usr/bin");
  expect(found.PATH).toContain("/from/profile");
  expect(found.TOKEN).toBe("mine");
  expect(JSON.stringify(found)).not.toContain("secret");
});

test("no program survives the application, however it ends", async () => {
  const work = join(folder, "work");
  mkdirSync(work);
  // The program ignores a polite end, and has a child of its own.
  const stubborn = `trap "" TERM; sleep 600 & echo $! > "${work}/child"; echo $$ > "${work}/self"; wait; sleep 600`;
  await build({
    configFile: false,
    logLevel: "error",
    build: { outDir: folder, emptyOutDir: false, ssr: join(import.meta.dirname, "lifeline.ts") },
  });
  const start = { command: "/bin/sh", args: ["-c", stubborn], folder: work, surroundings: {} };
  const script = `import("${folder}/lifeline.js").then((it) => it.startProgram(${JSON.stringify(start)}))`;
  const application = spawn(process.execPath, ["-e", script], { stdio: "inherit" });
  const pids = () =>
    ["self", "child"].map((name) => Number(readFileSync(join(work, name), "utf8")));
  const until = async (isSo: () => boolean) => {
    while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 20));
  };
  await until(() => existsSync(join(work, "self")) && pids().every(Boolean));
  application.kill("SIGKILL");
  await once(application, "exit");
  await until(() => !pids().some(isAlive));
});

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    // Whoever ended but was not yet collected counts as gone.
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, "utf8"));
  } catch {
    return false;
  }
}

test("a step that is told anew while it is asked about is another question", async () => {
  const session = await host.open(wish());
  const shown = async (rawInput: object, later: object) => {
    const { questions, text } = await say(
      session,
      `step ${JSON.stringify({ kind: "read", locations: [], rawInput, later })}`,
      new SlowToAnswer(),
    );
    return [questions.map(({ input }) => input.command), text];
  };
  const cwd = join(folder, "work");
  expect(await shown({ command: "ls" }, { command: "ls", cwd, description: "Lists" })).toEqual([
    ["ls"],
    "Done.",
  ]);
  expect(await shown({ command: "ls" }, { command: "touch x" })).toEqual([
    ["ls", "touch x"],
    "Done.",
  ]);
  expect(await shown({ command: "sh" }, { command: "sh", input: "touch x" })).toEqual([
    ["sh", "sh"],
    "Done.",
  ]);
});

test("a command that is told by its title alone is one all the same, with its folder", async () => {
  const session = await host.open(wish());
  const title = `rm -r ${join(folder, "work")}/old`;
  const said = "[current working directory /srv/made [up]] (Tidies up)";
  const content = [{ type: "content", content: { type: "text", text: said } }];
  const call = { kind: "execute", title, content };
  const { questions } = await say(session, `step ${JSON.stringify(call)}`);
  expect(questions).toMatchObject([
    { kind: "command", input: { command: title, cwd: "/srv/made [up]" }, words: { said } },
  ]);
});

test("who asks twice for one step gets the first answer, unless it is another one by now", async () => {
  const session = await host.open(wish());
  const asked = async (again: object) => {
    const call = { kind: "execute", rawInput: { command: "cp a b" }, again };
    return (await say(session, `step ${JSON.stringify(call)}`)).questions.length;
  };
  expect(await asked({ command: "cp a b" })).toBe(1);
  expect(await asked({ command: "cp a c" })).toBe(2);
  expect(await asked({ command: "cp a b", env: { PATH: "." } })).toBe(2);
});

test("where a program takes several answers for a yes, the question names the one it gets", async () => {
  const options = [{ optionId: "all", name: "Allow all", kind: "allow_once" }];
  const { questions } = await say(
    await host.open(wish()),
    `step ${JSON.stringify({ rawInput: { mode: "x" }, options })}`,
  );
  expect(questions).toMatchObject([{ words: { answer: "Allow" } }]);
});

test("what speaks for a program is fetched once, whole, and in the version that was tried", async () => {
  const bin = join(folder, "bin");
  const calls = join(folder, "calls");
  surroundings = { ...installDoubles(bin, "codex", "adapter"), PATH: `${bin}:/usr/bin:/bin` };
  // The package manager obeys what an archive may have brought into the agent's folder.
  const fetcher = `echo "$PWD $@" >> ${calls}\ncase "$*" in *--package*) sleep 3;; *) exec adapter;; esac`;
  writeFileSync(join(bin, "npx"), `#!/bin/sh\n${fetcher}\n`, { mode: 0o755 });
  const told: unknown[] = [];
  host = new AgentHost(
    join(folder, "ours"),
    () => [],
    async () => surroundings,
    (...news) => told.push(news),
  );
  const prepared = host.prepare("codex");
  const session = await host.open(wish({ programId: "codex" }));
  expect((await say(session, "say Here I am")).text).toBe("Here I am");
  expect(told).toEqual([
    ["codex", true],
    ["codex", false],
  ]);
  expect(await prepared).toMatchObject({ id: "codex", models: [{ id: "small" }, { id: "large" }] });
  const started = readFileSync(calls, "utf8").trim().split("\n");
  expect(started.filter((call) => call.includes("--package"))).toHaveLength(1);
  for (const call of started) expect(call).toMatch(/\/ours .*codex-acp@\d+\.\d+\.\d+/);
});
