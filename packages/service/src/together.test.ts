// Applications with folders of their own, and a service between them.

import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { mostOfAll } from "@orvane/local-core/house-rules";
import { TestCore, withoutPrograms } from "@orvane/local-core/test-core";
import { startTestModelServer } from "@orvane/model-servers/test-model-server";
import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import { LEFT_WORDS, type LeftWords } from "@orvane/protocol/records/left-words";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { BadLine } from "./bad-line.ts";
import { TestService } from "./test-service.ts";

/**
 * Made anew before each test. A test that closes the service opens it again in the same object, so
 * the address in the applications' links stays valid.
 */
let house: TestService;
/**
 * Whatever application is started has to be in this list, also one that a test makes without
 * begin, for the clean-up goes by it alone.
 */
const applications: TestCore[] = [];
beforeEach(async () => {
  house = await TestService.open();
});
afterEach(async () => {
  // The splice empties the list while handing over its contents, so the next test begins with
  // none. The applications go before the service that they are connected to.
  for (const application of applications.splice(0)) await application.discard();
  await house.discard();
});

/** Pastes the link, and does what the browser asks for. */
async function enter(application: TestCore, name: string, link: string): Promise<void> {
  const address = await application.addressFor(() =>
    application.run("auth.startBrowserSignIn", { inviteCode: link }),
  );
  const body = new URLSearchParams({ name, email: `${name.toLowerCase()}@x.y` });
  // A function and not a promise, since every new attempt needs a request of its own. Only a
  // request that fails is repeated: a page with an error status counts as an answer.
  const send = () => withoutPrograms(() => fetch(address, { method: "POST", body }));
  // Like a browser, it tries again where a service that was closed had kept the connection.
  const done = await vi.waitFor(send, 10_000);
  // Compared as a pair, so that a failure shows the text of the page along with the status.
  expect([done.status, await done.text()]).toEqual([200, expect.stringContaining(name)]);
}

/**
 * The default link is made at each call, so everybody who begins without a code gets a fresh one.
 * For a further computer of the same person, a test passes a link made for their address.
 */
async function begin(
  name: string,
  code = house.service.entrance.makeLink(null),
  appearance: object = { locale: "en" },
) {
  const application = new TestCore();
  applications.push(application);
  // Comes before the entry, so the service meets an application whose language is already chosen,
  // or left open. The tests about languages depend on this order.
  await application.run("settings.setAppearance", appearance);
  await enter(application, name, `${house.origin}/app/join/${code}`);
  return application;
}

const shellOf = (application: TestCore) => application.get("workspace.getShell");

/**
 * The invitation names the group, so whoever uses it lands in the workspace and in "Launch"
 * together. Ten uses let several people come by one code.
 */
async function shareGroup(ann: TestCore) {
  const workspaceId = (await shellOf(ann)).active_workspace_id;
  const group = await ann.group("Launch");
  const invite = await ann.invite(workspaceId, { max_uses: 10, group_id: group.id });
  return { workspaceId, convStreamId: `group:${group.id}`, code: invite.code };
}

/**
 * Ben comes by Ann's code, so both are members of the group in place before the test begins.
 */
async function meet() {
  const ann = await begin("Ann");
  const { code, ...place } = await shareGroup(ann);
  return { ann, ben: await begin("Ben", code), place };
}

/**
 * Closing the service is not enough: an application that has not noticed yet would still take
 * itself for connected. Only the applications named here are waited for, and the parameter hides
 * the list of the same name above.
 */
async function cutOff(...applications: readonly TestCore[]): Promise<void> {
  await house.service.close();
  for (const one of applications) await one.until(async () => !(await shellOf(one)).online);
}

/** All that was sent has arrived. */
const settled = (application: TestCore, place: object) =>
  application.until(async () => (await contents(application, place)).waiting.length === 0);

/**
 * Opens the conversation as a window would, which has effects of its own: several tests call it
 * just so that the application has the conversation at hand later. System events are left out, and
 * what waits is written as content and status, such as "Hello sending".
 */
const contents = async (application: TestCore, place: object) => {
  const { messages, outbox } = await application.get<GroupSnapshot>("conv.open", place);
  const said = messages.filter(({ system_event }) => !system_event).map(({ content }) => content);
  return { said, waiting: outbox.map(({ content, status }) => `${content} ${status}`) };
};

// The message of three million characters has to fail at the call itself and leave nothing in the
// outbox, or "Shorter" would not be alone there.
test("what is too long is told at once, and a long recording comes as a file does", async () => {
  const ann = await begin("Ann");
  const place = await shareGroup(ann);
  await expect(
    ann.send(place.workspaceId, place.convStreamId, "x".repeat(3_000_000)),
  ).rejects.toThrow("message_too_long");
  await ann.send(place.workspaceId, place.convStreamId, "Shorter");
  await settled(ann, place);
  expect(await contents(ann, place)).toEqual({ said: ["Shorter"], waiting: [] });

  // These are the models of the service and not of the application, so the mocked answer proves
  // that the recording came all the way.
  const { models } = house.service.core;
  vi.spyOn(models, "hears", "get").mockReturnValue(true);
  const usage = { input: 0, output: 0 };
  const hear = vi
    .spyOn(models, "writeDown")
    .mockImplementation(async ({ audio }) => ({ text: `${audio.size}`, price: null, usage }));
  // As base64 these become 4,000 and 4,000,000 characters. The larger one is longer than the
  // message that was refused above, and still has to arrive in its full size.
  for (const bytes of [3000, 3_000_000]) {
    const data = Buffer.alloc(bytes).toString("base64");
    const spoken = { ...place, streamId: "s", mimeType: "audio/webm", data, language: "en" };
    const answer = await ann.run("speech.transcribeFile", { ...spoken, durationMs: 1000 });
    expect(answer).toMatchObject({ draft: { text: `${bytes}` } });
  }
  hear.mockRestore();
});

// The task is created once and then looked at from two time zones. Its next run has to move with
// the person, so that their own clock shows the same hour.
test("nine o'clock is nine where the person is, not where the service runs", async () => {
  const ann = await begin("Ann");
  const workspaceId = (await shellOf(ann)).active_workspace_id;
  const convStreamId = await ann.session(workspaceId, "Orvane");
  const task = async () => (await ann.call("GET", "/api/app/scheduled-tasks")).tasks[0];
  // Waits until the task has taken over the zone, and then reads its next run on a clock of that
  // zone. While there is no task, the missing zone counts as equal and the wait ends at once.
  const clockIn = async (timeZone: string) => {
    await ann.run("settings.setTimeZone", { timeZone });
    await ann.until(async () => ((await task())?.time_zone ?? timeZone) === timeZone);
    const next = new Date((await task())?.next_run_at ?? 0);
    return next.toLocaleTimeString("en-GB", { timeZone, timeStyle: "short" });
  };
  // No task exists yet, so this only sets the zone in which "9:00" is to be understood. Its result
  // means nothing and is dropped.
  await clockIn("Asia/Tokyo");
  await ann.remind(
    workspaceId,
    convStreamId,
    "Remind me every day at 9:00 to rest",
    house.service.core,
  );
  await ann.until(async () => (await task()) !== undefined);
  expect(await clockIn("Asia/Tokyo")).toBe("09:00");
  // Nine in Tokyo is midnight in UTC, and nine in Lima is 14:00 in UTC. A task that kept its
  // moment and changed only the name of its zone would fail here.
  expect(await clockIn("America/Lima")).toBe("09:00");
});

// Two workspaces of one person show that the language of the moment of creation counts: the first
// is made in Japanese, the second after a change to Spanish.
test("a workspace and its answers begin in the language of whoever creates it", async () => {
  const ann = await begin("Ann", undefined, { locale: "ja" });
  const { active_workspace_id: first, workspaces } = await shellOf(ann);
  expect(workspaces.map(({ name }) => name)).toEqual(["Ann さんのチーム"]);
  const taglineIn = async (workspaceId: string) => {
    const { agents } = await ann.get("agents.get", { workspaceId });
    return agents.find(({ callsign }) => callsign === "Orvane")?.tagline;
  };
  expect(await taglineIn(first)).toBe("何がどこにあるか、すべて知っています");

  await ann.run("settings.setAppearance", { locale: "es" });
  const { store } = house.service.core;
  // The change travels to the service by itself, so the test waits until the account there has it.
  // A workspace created earlier could still begin in Japanese.
  await ann.until(() => store.value("SELECT locale FROM accounts") === "es");
  const { workspace } = await ann.call("POST", "/api/app/workspaces", { name: "Taller" });
  expect(await taglineIn(workspace.id)).toBe("Sabe dónde está todo");
  const convStreamId = await ann.session(workspace.id, "Orvane");
  await ann.send(workspace.id, convStreamId, "Kwartz");
  // The whole conversation is searched as text, so the test does not depend on where in the
  // records the answer stands.
  const answer = async () =>
    JSON.stringify(await ann.get("conv.open", { workspaceId: workspace.id, convStreamId }));
  await ann.until(async () => (await answer()).includes("Sin un modelo, puedo hacer esto"));
});

// Each sign-in here is a further computer of Ann. Those that set only a theme have chosen no
// language, and are the ones that may receive the account's.
test("a chosen language comes along to computers where nobody has chosen one", async () => {
  const { store } = house.service.core;
  const signIn = async (appearance: object) => {
    const application = await begin("Ann", house.service.entrance.makeLink("ann@x.y"), appearance);
    const { preference } = await application.get("settings.getLanguage");
    return { application, preference };
  };
  const untouched = { theme: "dark" };
  const first = await signIn(untouched);
  const second = await signIn(untouched);
  expect([first.preference, second.preference]).toEqual(["system", "system"]);

  // Takes two values, because the choice and the language spoken can differ: "system" at this
  // computer arrives in the account as "en".
  const choose = async (locale: string, spoken: string) => {
    await first.application.run("settings.setAppearance", { locale });
    await first.application.until(() => store.value("SELECT locale FROM accounts") === spoken);
  };
  await choose("ja", "ja");
  // The second computer connects again without a choice of its own. The third then still receives
  // "ja", so the return of the second has not put its "system" over it.
  await second.application.restart();
  await second.application.until(async () => (await shellOf(second.application)).online);
  const third = await signIn(untouched);
  expect(third.preference).toBe("ja");
  expect(third.application.events).toContainEqual(
    expect.objectContaining({
      kind: "language_changed",
      payload: { preference: "ja", locale: "ja", launch_locale: "en" },
    }),
  );
  // A computer where somebody has chosen keeps that choice, although the account was Japanese
  // until then.
  expect((await signIn({ locale: "es" })).preference).toBe("es");

  // Going back to the system's language is a choice as well, and comes along to the next computer
  // as "system" and not as "en".
  await choose("system", "en");
  expect((await signIn(untouched)).preference).toBe("system");
});

// The choices fall in the order ja, es, ko, and then ja without a connection followed by th. In
// both halves a computer with an earlier choice connects last and must not win.
test("the language chosen last holds, whichever computer connects later", async () => {
  const { store } = house.service.core;
  const first = await begin("Ann", undefined, { locale: "ja" });
  const second = await begin("Ann", house.service.entrance.makeLink("ann@x.y"), { locale: "es" });
  const isSpoken = (locale: string) => () => store.value("SELECT locale FROM accounts") === locale;
  // Waiting here fixes the order: the second computer's "es" is in the account before the first
  // one chooses "ko".
  await second.until(isSpoken("es"));
  await first.run("settings.setAppearance", { locale: "ko" });
  await first.until(isSpoken("ko"));
  await second.restart();
  await second.until(async () => (await shellOf(second)).online);
  // A call there and back over the new connection, so that the check does not run before the
  // returning computer has spoken to the service.
  await second.call("GET", "/api/app/groups");
  expect(isSpoken("ko")()).toBe(true);

  // One that was chosen without a connection arrives late, and is an earlier one.
  await house.service.close();
  await first.run("settings.setAppearance", { locale: "ja" });
  // Closed before the service is back, so "ja" stays behind at this computer until after "th" was
  // chosen elsewhere.
  await first.core.shutdown();
  await house.reopen();
  await second.until(async () => (await shellOf(second)).online);
  await second.run("settings.setAppearance", { locale: "th" });
  // Reads the store through house each time. The one used by isSpoken belongs to the service that
  // was closed above.
  const spoken = () => house.service.core.store.value("SELECT locale FROM accounts");
  await second.until(() => spoken() === "th");
  await first.restart();
  await first.until(async () => (await shellOf(first)).online);
  await first.call("GET", "/api/app/groups");
  expect(spoken()).toBe("th");
});

// The second computer takes over "ko" after the first has chosen "ja" offline. If that counted as
// a choice, it would be the later one and "ja" would be lost on its arrival.
test("a language that came along is no later choice than the one on its way", async () => {
  const first = await begin("Ann", undefined, { locale: "ko" });
  // Made before the service closes and used after it has opened again, so the link has to outlast
  // a restart.
  const link = house.service.entrance.makeLink("ann@x.y");
  const spoken = () => house.service.core.store.value("SELECT locale FROM accounts");
  await first.until(() => spoken() === "ko");
  await house.service.close();
  await first.run("settings.setAppearance", { locale: "ja" });
  await first.core.shutdown();
  await house.reopen();
  const second = await begin("Ann", link, { theme: "dark" });
  expect((await second.get("settings.getLanguage")).preference).toBe("ko");
  await first.restart();
  await first.until(() => spoken() === "ja");
});

// Three computers of one person stand for the three ways to learn of it: the one that deletes, one
// that is connected, and one that is closed meanwhile.
test("whoever deletes their account at a service hears that it is done, and it is gone everywhere", async () => {
  const ann = await begin("Ann");
  const [open, closed] = [
    await begin("Ann", house.service.entrance.makeLink("ann@x.y")),
    await begin("Ann", house.service.entrance.makeLink("ann@x.y")),
  ];
  await closed.core.shutdown();
  // Read beforehand, because the account can no longer be looked up after the deletion. The
  // sign-out below needs the key.
  const { active_account_key: accountKey } = await ann.get("auth.getBootstrap");
  expect(await ann.call("DELETE", "/api/app/me")).toEqual({});
  // Its page signs out then, and may be late.
  await ann.until(async () => (await ann.get("auth.getBootstrap")).shell === null);
  // The account has already gone here, and a sign-out that comes late must still end without an
  // error.
  await ann.run("auth.signOut", { accountKey });
  await closed.restart();
  // Asked of each application's own store, so it shows that the entry is gone from the disk and
  // not just from the window.
  const accounts = "SELECT key FROM service_accounts";
  for (const one of [ann, open, closed])
    await one.until(() => one.core.store.values(accounts).length === 0);
});

// The model runs at the service, while the question appears in Ann's application. The group has to
// stay empty until her approval has gone back the other way.
test("a hosted teammate asks its person, who is far away, before it posts for them", async () => {
  const models = await startTestModelServer();
  writeFileSync(join(house.folder, "models.json"), JSON.stringify({ url: models.url }));
  const { core } = house.service;
  const ann = await begin("Ann");
  // The file with the model's address was written while the service was running, so it is asked to
  // read its models again until one is lent.
  await ann.until(async () => {
    await core.models.refresh();
    return core.models.isLent;
  });
  const { workspaceId, convStreamId: group, code } = await shareGroup(ann);
  await begin("Ben", code);
  const convStreamId = await ann.session(workspaceId, "Orvane");
  const input = { group: "Launch", message: "We are late." };
  // Answers in order: first the wish to post in the group, and the text after the tool has ended.
  models.answers = [{ tools: [{ name: "post_in_group", input }] }, { text: "They know." }];
  await ann.send(workspaceId, convStreamId, "How is it going?");
  // Finds the id of the approval in the conversation as text, and is undefined until the question
  // has arrived there.
  const asked = async () =>
    /"connector_approval","approval":\{"id":"([^"]+)/.exec(
      JSON.stringify(await ann.get("conv.open", { workspaceId, convStreamId })),
    )?.[1];
  await ann.until(async () => (await asked()) !== undefined);
  const path = `/api/app/connector-approvals/${await asked()}`;
  expect(await ann.call("GET", path)).toMatchObject({ input: { message: "We are late." } });
  const place = { workspaceId, convStreamId: group };
  // The counterpart to the check after the approval: the question is already open, and nothing may
  // have been posted yet.
  expect((await contents(ann, place)).said).toEqual([]);
  await ann.call("POST", `${path}/approve`);
  await ann.until(async () => (await contents(ann, place)).said.length === 1);
  await models.close();
});

/**
 * Swaps only the front of the path, so the id and a query such as "&w=480" stay as they are.
 */
const mediaPath = (url: string) => url.replace("/api/app/files/", "/_media/files/");
/**
 * Gives the type and the first piece of the picture as text, which suits the tiny files used here.
 * If nothing came, the text is "null" and the comparison fails with it.
 */
const picture = async ({ core }: TestCore, url = "") => {
  const { contentType, streamId = "" } = await core.fetchMedia(null, mediaPath(url), null);
  const bytes = await core.readMedia(streamId);
  // What comes is kept once it has ended.
  await core.readMedia(streamId);
  return [contentType, String(bytes && Buffer.from(bytes))];
};

// One group goes through two cuts. In the first, everything that waits is valid and has to arrive
// once. In the second, a message names a file that does not exist, and has to come back as unsent.
test("a guest joins by link, reads on without a connection, and what was written then arrives once", async () => {
  const { ann, ben, place } = await meet();
  expect(await shellOf(ben)).toMatchObject({
    identity: { name: "Ben", origin: house.origin },
    active_workspace_id: place.workspaceId,
    online: true,
  });
  // Both open the group while there is a connection, so there is something to show once it has
  // gone.
  for (const application of [ann, ben]) await contents(application, place);
  await ben.get("inbox.open", { workspaceId: place.workspaceId });
  await ann.send(place.workspaceId, place.convStreamId, "Welcome");
  await ben.until(() => ben.events.some(({ topic }) => topic === `conv:${place.convStreamId}`));
  await ben.until(async () => (await contents(ben, place)).said.length === 1);
  expect(await contents(ben, place)).toEqual({ said: ["Welcome"], waiting: [] });
  // Nobody asks for what an event has said.
  await ann.send(place.workspaceId, place.convStreamId, "Come in");
  await ben.until(() => JSON.stringify(ben.events).includes("Come in"));
  // Five bytes under the name of a picture, which the checks below expect back as "Hills". The
  // content is never drawn, so it need not be a real image.
  const file = { name: "view.png", mimeType: "image/png", data: "SGlsbHM=" };
  const attachmentIds = [await ben.attach(place, file)];
  const staged = async () => (await ben.get("conv.getDraft", place)).staged;

  await cutOff(ben);
  // "Come in" was only seen in an event and never asked for. That it stands here without a
  // connection shows that events fill the kept conversation too.
  expect((await contents(ben, place)).said).toEqual(["Welcome", "Come in"]);
  await ben.send(place.workspaceId, place.convStreamId, "From the train", { attachmentIds });
  expect(await contents(ben, place)).toEqual({
    said: ["Welcome", "Come in"],
    waiting: ["From the train sending"],
  });
  // Also in a thread that nobody has opened before.
  const root = (await ben.get<GroupSnapshot>("conv.open", place)).messages.at(-1)?.id;
  // A thread's id is made from its group and the message it hangs on: "group:G" and message M
  // become "thread:G:M".
  const thread = { ...place, convStreamId: place.convStreamId.replace("group:", "thread:") };
  thread.convStreamId += `:${root}`;
  await ben.send(thread.workspaceId, thread.convStreamId, "In a thread");
  expect(await contents(ben, thread)).toEqual({ said: [], waiting: ["In a thread sending"] });
  const { outbox } = await ben.get<GroupSnapshot>("conv.open", place);
  const [view] = outbox[0]?.attachments_preview ?? [];
  expect(view).toMatchObject({ name: "view.png", size_bytes: 5 });
  expect(await picture(ben, view?.url)).toEqual(["image/png", "Hills"]);
  // The file now belongs to the waiting message, so the message box is empty again.
  expect(await staged()).toEqual([]);
  const draft = { ...place, text: "Home by nine", entities: [] };
  // Emptied first, so that the event found below can only come from the draft that is saved next.
  ben.events.splice(0);
  await ben.run("conv.saveDraft", draft);
  // Another window may show the same message box.
  expect(ben.events.map(({ kind }) => kind)).toContain("draft_changed");
  const inbox = () => ben.get("inbox.open", { workspaceId: place.workspaceId });
  // The list is answered without the service, and still has to follow the draft. Saving an empty
  // text takes the entry away instead of leaving an empty one.
  expect((await inbox()).draft_previews).toEqual({ [place.convStreamId]: "Home by nine" });
  await ben.run("conv.saveDraft", { ...draft, text: "" });
  expect((await inbox()).draft_previews).toEqual({});
  // Also over an end of the application.
  await ben.restart();
  expect((await contents(ben, place)).waiting).toEqual(["From the train sending"]);

  await house.reopen();
  // Three and not four, as the words in the thread are not part of the group's own messages.
  await ann.until(async () => (await contents(ann, place)).said.length === 3);
  await ben.until(async () => (await shellOf(ben)).online);
  const { messages } = await ann.get<GroupSnapshot>("conv.open", place);
  const [sent] = messages.at(-1)?.attachments?.images ?? [];
  expect(await picture(ann, sent?.url)).toEqual(["image/png", "Hills"]);
  // From here on any request would be noticed. The width of 2048 has to be served from the full
  // picture that was kept just before.
  const fetched = vi.spyOn(globalThis, "fetch");
  expect(await picture(ann, `${sent?.url}&w=2048`)).toEqual(["image/png", "Hills"]);
  expect(fetched).not.toHaveBeenCalled();
  fetched.mockRestore();
  const small = `${sent?.url}&w=480`;
  expect(await picture(ann, small)).toEqual(["image/png", "Hills"]);
  // The answer names a place for a smaller copy. Once one is put there, the same address gives the
  // copy with its own type, while the full picture stays as it was.
  const { copyPlace } = await ann.core.fetchMedia(null, mediaPath(small), null);
  if (copyPlace) await ann.core.keepCopy(copyPlace, Buffer.from("Hill"));
  expect(await picture(ann, small)).toEqual(["image/webp", "Hill"]);
  await ben.run("conv.stageAttachment", { ...place, files: [file] });
  const mine = (await staged())[0]?.attachment_id;
  await cutOff(ben);
  expect(await picture(ann, sent?.url)).toEqual(["image/png", "Hills"]);
  // The first id belongs to a real file and the second to none. The message therefore waits
  // quietly while offline, and is refused when the service sees it.
  const lost = { attachmentIds: [mine, "lost"] };
  await ben.send(place.workspaceId, place.convStreamId, "With a file", lost);
  await house.reopen();
  const unsent = async () => (await inbox()).unsent_previews;
  await ben.until(async () => Object.keys(await unsent()).length > 0);
  expect(await unsent()).toEqual({ [place.convStreamId]: "With a file" });
  const [failed] = (await ben.get<GroupSnapshot>("conv.open", place)).outbox;
  expect(failed?.attachments_preview).toMatchObject([{ name: "view.png" }]);
  // Deleting the message deletes its file with it. The file does not return to the message box, as
  // the last check shows.
  await ben.run("conv.deleteOutbox", { ...place, localId: failed?.local_id });
  expect(await unsent()).toEqual({});
  expect((await contents(ben, place)).waiting).toEqual([]);
  expect(await staged()).toEqual([]);
  for (const application of [ann, ben])
    expect((await contents(application, place)).said).toEqual([
      "Welcome",
      "Come in",
      "From the train",
    ]);
});

// Ben writes "Nearly there" first, but Ann's words reach the service before it. His own late
// message must not count as a sign that he has read hers.
test("what others wrote before a message from the tunnel arrives stays unread", async () => {
  const { ann, ben, place } = await meet();
  const isUnread = async () => {
    const { rows } = await ben.get("inbox.open", { workspaceId: place.workspaceId });
    return rows.find((row) => row.kind === "group" && row.name === "Launch")?.unread;
  };
  await ben.send(place.workspaceId, place.convStreamId, "On my way");
  await settled(ben, place);
  expect(await isUnread()).toBe(false);
  await cutOff(ben);
  await ben.send(place.workspaceId, place.convStreamId, "Nearly there");
  // He stays closed while the service returns, so that Ann's message is certain to arrive ahead of
  // his.
  await ben.core.shutdown();
  await house.reopen();
  await ann.until(async () => (await shellOf(ann)).online);
  await ann.send(place.workspaceId, place.convStreamId, "Don't come today");
  await ben.restart();
  await ann.until(async () => (await contents(ann, place)).said.length === 3);
  await ben.until(async () => (await isUnread()) === true);
});

// Ann has two computers with the same conversation at hand. Only the one she used last may mark a
// message as read, and the other has to leave it unread.
test("a message is read where its reader is, and at no computer that they left", async () => {
  const office = await begin("Ann");
  const { code, ...place } = await shareGroup(office);
  const ben = await begin("Ben", code);
  const home = await begin("Ann", house.service.entrance.makeLink("ann@x.y"));
  const says = (content: string) => ben.send(place.workspaceId, place.convStreamId, content);
  const isUnread = async () => {
    const { rows } = await office.get("inbox.open", place);
    return rows.find((row) => row.kind === "group" && row.name === "Launch")?.unread;
  };
  // Takes the words first and the application second, so the same question can be put to both
  // computers.
  const isTold = (words: string) => (application: TestCore) =>
    application.events.some(
      ({ kind, payload }) => kind === "notification_due" && payload.preview === words,
    );
  // The focus tells the service that Ann is at the office, and the open conversation makes new
  // words count as read there.
  office.core.windowFocused("main");
  await contents(office, place);
  await says("Hello");
  await office.until(async () => (await contents(office, place)).said.includes("Hello"));
  expect(await isUnread()).toBe(false);

  // The window at the office stays as it is.
  office.events.length = 0;
  home.core.windowFocused("main");
  // Waits on the office's events, although it is home that is polled: the office must have heard
  // that she moved before the next message comes.
  await home.until(() => office.events.some(({ kind }) => kind === "person_moved"));
  await says("URGENT");
  await home.until(() => isTold("URGENT")(home));
  expect(await isUnread()).toBe(true);
  await cutOff(office, ben);
  // Home is closed before the service returns, so the office is the only computer of hers that
  // connects. That alone must not count as her being there.
  await home.core.shutdown();
  await house.reopen();
  for (const application of [office, ben])
    await application.until(async () => (await shellOf(application)).online);
  await contents(office, place);
  await says("Still there?");
  await office.until(() => isTold("Still there?")(office));
  expect(await isUnread()).toBe(true);

  // Somebody scrolls there.
  await office.run("settings.setTimeZone", { timeZone: "UTC" });
  await office.until(async () => (await isUnread()) === false);
  // Home was closed above, and is running again when the clean-up comes to it.
  await home.restart();
});

// Ben never opens the group while connected. A notice alone must have made his application fetch
// the words, in a group, in a thread, and after a time when it was closed.
test("what a notice told of can be read in a train, though nobody had looked", async () => {
  const { ann, ben, place } = await meet();
  // Only the list is opened and not the conversation, so nothing but the notice can bring the
  // messages.
  await ben.get("inbox.open", { workspaceId: place.workspaceId });
  const says = (content: string, there = place) =>
    ann.send(there.workspaceId, there.convStreamId, content);
  const { user_id: benId } = (await shellOf(ben)).identity;
  /** The service has answered, and Ben's application has heard it. */
  const isKept = async ({ convStreamId }: typeof place) => {
    const { callers } = house.service.core;
    // Looks at the service's side: a caller with Ben's account has to hold the conversation as
    // open. It is a set of callers, so it is spread before the search.
    const isHeld = () =>
      [...callers].some(({ accountId, open }) => accountId === benId && open.holds(convStreamId));
    await ben.until(isHeld);
    await ben.get("members.get", { workspaceId: place.workspaceId });
  };
  await says("Track four");
  await isKept(place);
  await says("No, track nine");
  const { messages } = await ann.get<GroupSnapshot>("conv.open", place);
  const convStreamId = `${place.convStreamId.replace("group:", "thread:")}:${messages.at(-1)?.id}`;
  const thread = { ...place, convStreamId };
  await says("At noon", thread);
  await isKept(thread);
  // What came while the application was closed gives a notice, too.
  await ben.core.shutdown();
  // Ann's socket is the one that is left. Without the wait, the next message could still go to
  // Ben's old connection, and would not have come while he was closed.
  await vi.waitFor(() => expect(house.service.sockets.clients.size).toBe(1));
  await says("And bring the tickets");
  await ben.restart();
  await isKept(place);
  await cutOff(ben);
  const { said } = await contents(ben, place);
  expect(said).toEqual(["Track four", "No, track nine", "And bring the tickets"]);
  expect((await contents(ben, thread)).said).toEqual(["At noon"]);
});

// The words go back and forth while both are connected. Then both write without a connection, and
// neither text may replace the other.
test("a draft goes on at another computer, and what is written at both stays apart", async () => {
  const ann = await begin("Ann");
  const { code: _code, ...place } = await shareGroup(ann);
  const away = await begin("Ann", house.service.entrance.makeLink("ann@x.y"));
  const draft = async (application: TestCore) =>
    (await application.get("conv.getDraft", place)).draft;
  const reads = (application: TestCore, text: string | undefined) =>
    application.until(async () => (await draft(application))?.text === text);
  /** As a page does, it names the words that it shows. */
  const write = async (application: TestCore, text: string) => {
    // Names the version that is on the page, which tells the service that these words go on from
    // it. Without a draft there is no version, and the words stand for themselves.
    const { version: replaces } = (await draft(application)) ?? {};
    await application.run("conv.saveDraft", { ...place, text, entities: [], replaces });
  };
  await write(away, "Dear Ben");
  await reads(ann, "Dear Ben");
  await write(ann, "Dear Ben, hello");
  await reads(away, "Dear Ben, hello");
  // The store holds two rows although both computers show one text, so the drafts are kept apart
  // there and brought together when read.
  expect(house.service.core.store.values("SELECT draft ->> '$.text' FROM drafts")).toHaveLength(2);

  await cutOff(ann, away);
  await write(away, "Dear Ben, from the train");
  await write(ann, "From home");
  await away.restart();
  expect((await draft(away))?.text).toBe("Dear Ben, from the train");
  await house.reopen();
  for (const application of [ann, away])
    await application.until(async () => (await shellOf(application)).online);
  await write(ann, "From home, too");
  // Each comes up at the other computer once that one's own words have gone, and goes but once.
  const send = { clearDraft: true };
  // Sending clears the draft of this computer alone. The other one is still there, and now comes
  // up here as the words to go on with.
  await ann.send(place.workspaceId, place.convStreamId, "From home, too", send);
  await reads(ann, "Dear Ben, from the train");
  expect((await draft(away))?.text).toBe("Dear Ben, from the train");
  const { version: replaces } = (await draft(ann)) ?? {};
  // Names the version that came from the other computer, so that sending its words clears it there
  // too.
  const theirs = { ...send, replaces };
  await ann.send(place.workspaceId, place.convStreamId, "Dear Ben, from the train", theirs);
  for (const application of [ann, away]) await reads(application, undefined);
  expect((await contents(ann, place)).said).toEqual(["From home, too", "Dear Ben, from the train"]);
});

// One computer sends in a tunnel what the other one sends as well. Equal words have to arrive
// once, and differing words have to be held back until the person decides.
test("words that were sent in a train, and then from the other computer, arrive once", async () => {
  const train = await begin("Ann");
  const { code: _code, ...place } = await shareGroup(train);
  const home = await begin("Ann", house.service.entrance.makeLink("ann@x.y"));
  const draft = async (application: TestCore) =>
    (await application.get("conv.getDraft", place)).draft;
  const send = async (application: TestCore, content: string) => {
    // Only a draft that came from the other computer is named by its version. Words begun here are
    // sent without one, because spreading undefined or false adds nothing.
    const { version, isElsewhere } = (await draft(application)) ?? {};
    const goesOn = isElsewhere && { replaces: version };
    await application.send(place.workspaceId, place.convStreamId, content, {
      clearDraft: true,
      ...goesOn,
    });
  };
  await contents(train, place);
  await train.run("conv.saveDraft", { ...place, text: "I'm late", entities: [] });
  await home.until(async () => (await draft(home))?.text === "I'm late");
  const { link } = train.core.services?.active ?? {};
  const cut = async () => {
    // Set on the prototype, so a link that is made meanwhile is held back as well. The other
    // application runs in the same process: it keeps its connection, but could not make a new one
    // either.
    const connect = vi.spyOn(Object.getPrototypeOf(link), "connect").mockReturnValue(undefined);
    link?.renew();
    await train.until(() => link?.state !== "connected");
    // The real method has to be restored before connect is called, or the call would go to the
    // mock and the train would stay in its tunnel.
    return () => {
      connect.mockRestore();
      link?.connect();
    };
  };
  const leaveTunnel = await cut();
  await send(train, "I'm late");
  await send(train, "Start without me");
  await send(home, "I'm late");
  await settled(home, place);
  leaveTunnel();
  await settled(train, place);
  expect((await contents(home, place)).said).toEqual(["I'm late", "Start without me"]);
  // The same words may be meant twice.
  await send(train, "I'm late");
  await settled(train, place);
  // This time no draft was shared between the computers, so the equal words count as a new
  // message.
  expect((await contents(home, place)).said).toHaveLength(3);

  // Where others took their place, they don't come behind these unasked.
  await train.run("conv.saveDraft", { ...place, text: "At nine", entities: [] });
  await home.until(async () => (await draft(home))?.text === "At nine");
  const leaveNextTunnel = await cut();
  await send(train, "At nine");
  // At home the same draft was changed to other words before it was sent, so the train's version
  // has been overtaken.
  await send(home, "At ten");
  await settled(home, place);
  leaveNextTunnel();
  const waiting = async () => (await train.get<GroupSnapshot>("conv.open", place)).outbox;
  await train.until(async () => (await waiting())[0]?.status === "failed");
  const [{ local_id: localId, error } = {}] = await waiting();
  // The message is kept with this reason instead of being dropped or sent behind the other one.
  expect(error?.code).toBe("sent_elsewhere");
  expect((await contents(home, place)).said.at(-1)).toBe("At ten");
  // The person asks for it now, so it goes out and stands after "At ten".
  await train.run("conv.retryOutbox", { ...place, localId });
  await settled(train, place);
  expect((await contents(home, place)).said.at(-1)).toBe("At nine");
});

// The two accounts live in one application, each with its own workspaces. Requests have to reach
// the account that they name, and signing out has to leave nothing of that account on the disk.
test("somebody has accounts at this computer and at a service, and goes between them", async () => {
  const ann = await begin("Ann");
  const application = new TestCore();
  applications.push(application);
  // The id of the workspace at this computer, which serves below to tell which account is shown.
  const own = await application.signIn("cat@x.y", "Cat");
  const { code } = await shareGroup(ann);
  await enter(application, "Cat", `${house.origin}/app/join/${code}`);
  const { accounts, active_account_key } = await application.get("auth.getBootstrap");
  expect(accounts.map(({ here = false, origin }) => [here, origin])).toEqual([
    [true, "https://orvane.app"],
    [false, house.origin],
  ]);
  expect(active_account_key).toBe(accounts[1]?.account_key);
  expect((await shellOf(application)).active_workspace_id).not.toBe(own);
  await application.run("auth.useAccount", { accountKey: accounts[0]?.account_key });
  expect((await shellOf(application)).active_workspace_id).toBe(own);
  // A page of the account at the service may be late with what was typed there.
  const rename = { method: "PATCH", path: "/api/app/me", body: { name: "Cathy" } };
  const atService = accounts[1]?.account_key ?? "";
  // The request names the account at the service while the other one is active. It has to be
  // carried out there, and the active account keeps its name.
  expect(await application.askFor(atService, "api.request", rename)).toMatchObject({ ok: true });
  expect(application.core.activeAccount?.name).toBe("Cat");
  // Another invitation of the same service needs no browser, also as a bare code.
  const second = await shareGroup(ann);
  await vi.waitFor(async () =>
    expect(await application.run("auth.checkInviteCode", { code: second.code })).toEqual({
      valid: true,
    }),
  );
  // No page is fetched in between: the application is known at the service, so the command alone
  // brings it into the second group.
  await application.run("auth.startBrowserSignIn", { inviteCode: second.code });
  expect((await contents(application, second)).said).toEqual([]);
  // Searches the raw bytes of all files whose names begin with "core.db", so a leftover in a spare
  // copy or a log would be found as well.
  const knowing = () =>
    readdirSync(application.folder).filter(
      (name) =>
        name.startsWith("core.db") &&
        readFileSync(join(application.folder, name)).includes(atService),
    );
  // First makes sure that the spare copy does hold the account. Otherwise the empty result after
  // the sign-out would prove nothing.
  await vi.waitFor(() => expect(knowing()).toContain("core.db-spare"), 5000);
  await application.run("auth.signOut", {});
  expect((await shellOf(application)).active_workspace_id).toBe(own);
  await vi.waitFor(() => expect(knowing()).toEqual([]), 5000);
});

/** What a browser does that opened the link at its service, and was sent on by the application. */
async function follow(application: TestCore, link: string) {
  const opened = await fetch(link);
  // Keeps name and value of the first cookie and drops its attributes, as a browser does when it
  // sends a cookie back.
  const [cookie = ""] = opened.headers.getSetCookie()[0]?.split(";") ?? [];
  const appLink = /orvane-desktop[^"]+/.exec(await opened.text())?.[0] ?? "";
  // The application's link does not lead to the service by itself, so its path is put behind the
  // service's origin, as the application expects an invitation.
  const inviteCode = house.origin + new URL(appLink).pathname.replace("/join/", "/app/join/");
  let address = await application.addressFor(() =>
    application.run("auth.startBrowserSignIn", { inviteCode }),
  );
  // Redirects are followed by hand, because the cookie may only go to the service and not to the
  // application's own port. The loop ends at the first page that leads nowhere else.
  for (;;) {
    const headers = { cookie: address.startsWith(house.origin) ? cookie : "" };
    const page = await withoutPrograms(() => fetch(address, { headers, redirect: "manual" }));
    const next = page.headers.get("location");
    // Besides the page, it returns what the application was told, so a test can see whether the
    // link's code was part of it.
    if (next === null) return { told: appLink, html: await page.text(), address, cookie };
    address = next;
  }
}

// The code stays with the browser as a cookie, and the application gets something else in its
// place. The test then tries the page's address without the cookie, from another site, and with
// another code.
test("the browser keeps a link to itself, and whoever has an account goes on with that", async () => {
  const ann = await begin("Ann");
  const first = await shareGroup(ann);
  const ben = await begin("Ben", first.code);
  const { code, ...place } = await shareGroup(ann);
  ben.events.length = 0;
  const joined = await follow(ben, `${house.origin}/app/join/${code}`);
  // The application came to the right group without ever seeing the code, as the event below
  // shows.
  expect(joined.told).not.toContain(code);
  expect(joined.html).toContain("Hello, Ben");
  // The application is asked to show the very group that the link was for, and not just the
  // workspace.
  expect(ben.events.find(({ kind }) => kind === "window_wanted")?.payload).toEqual({ place });
  expect((await contents(ben, place)).said).toEqual([]);

  // A colleague sends a link to an account of their own.
  const trap = house.service.entrance.makeLink("ann@x.y");
  const link = `${house.origin}/app/join/${trap}`;
  expect(await ben.run("auth.checkInviteCode", { code: link })).toMatchObject({
    signs_in: "ann@x.y",
  });
  const asked = await follow(ben, link);
  expect(asked.told).not.toContain(trap);
  // Both addresses have to be on the page, so that Ben sees whose account it is and who he is
  // already. The s flag lets the pattern run over line breaks.
  expect(asked.html).toMatch(/Sign in as ann@x\.y\?.*you are ben@x\.y here/s);
  // Pages elsewhere could lead it to a thousand that never were.
  const made = await fetch(`${house.origin}/app/join/made-up`);
  // A link that never existed gets no cookie, so following many of them leaves nothing in the
  // browser.
  expect([made.status, made.headers.getSetCookie()]).toEqual([410, []]);
  // Another browser knows nothing of it.
  expect(await (await fetch(asked.address)).text()).toContain("Which link did you get?");
  // Nor does a page elsewhere get it sent to a port of its own choice, or one that is pasted.
  const headers = { cookie: asked.cookie, "sec-fetch-site": "cross-site" };
  for (const [more, told] of [
    ["", "This page has expired"],
    ["&invite=made-up", "belongs to no invitation"],
  ]) {
    // An empty replacement leaves the address as it was, while the other puts a made-up code in
    // place of its own. Both arrive with a valid cookie, but as requests from elsewhere.
    const address = asked.address.replace(/&invite=[^&]*/, (own) => more || own);
    const led = await (await fetch(address, { headers })).text();
    expect(led).toContain(told);
    // Without a field there is nothing that could be filled in or sent on such a page.
    expect(led).not.toContain("<input");
  }
  const newcomer = new TestCore();
  applications.push(newcomer);
  const met = await follow(newcomer, `${house.origin}/app/join/${first.code}`);
  expect(met.html).toContain('name="email"');
});

// The sign-in ends at the service while the application is open. Its account, its conversation and
// a message written afterwards have to be there when the person comes back.
test("an ended sign-in says so, and a new link brings back the account with what waited", async () => {
  const ann = await begin("Ann");
  const { code: _, ...place } = await shareGroup(ann);
  await contents(ann, place);
  const { store } = house.service.core;
  // Written past the core, straight into the table. The next call then has the core deal with the
  // sign-ins that have ended.
  store.run("DELETE FROM sign_ins");
  house.service.core.leaveEnded();
  await ann.until(async () => (await shellOf(ann)).auth_state === "reauth_required");
  // Written without a valid sign-in, so it can only wait, as it would without a connection.
  await ann.send(place.workspaceId, place.convStreamId, "Still here");
  expect((await contents(ann, place)).waiting).toEqual(["Still here sending"]);

  // Only the service is named and no code, so its page has to ask for a link.
  const address = await ann.addressFor(() =>
    ann.run("auth.startBrowserSignIn", { origin: house.origin }),
  );
  expect(await (await fetch(address)).text()).toContain("Which link did you get?");
  const link = `${house.origin}/app/join/${house.service.entrance.makeLink("ann@x.y")}`;
  // The address already has a query, so the pasted link is added with an ampersand. The whole link
  // is given, as a person would copy it, and not the bare code.
  const pasted = `${address}&${new URLSearchParams({ invite: link })}`;
  expect(await (await fetch(pasted)).text()).toContain("Sign in as ann@x.y?");
  // Sent without a name or an address, since the link already says whose account it is.
  const done = await withoutPrograms(() => fetch(pasted, { method: "POST" }));
  expect(await done.text()).toContain("Hello, Ann");
  await ann.until(async () => (await contents(ann, place)).waiting.length === 0);
  expect((await contents(ann, place)).said).toEqual(["Still here"]);
  // The new sign-in has to join the account that was here. A second entry would leave the waiting
  // message behind in the first.
  expect((await ann.get("auth.getBootstrap")).accounts).toHaveLength(1);
});

// The office is connected when it is signed out, and the laptop is closed and has a message
// waiting. Both must lose what they had fetched, but the unsent words must survive.
test("a computer that was signed out from another one shows nothing more, and keeps what was unsent", async () => {
  const home = await begin("Ann");
  const { code: _, ...place } = await shareGroup(home);
  await home.send(place.workspaceId, place.convStreamId, "Nobody else is to read this");
  const office = await begin("Ann", house.service.entrance.makeLink("ann@x.y"));
  const laptop = await begin("Ann", house.service.entrance.makeLink("ann@x.y"));
  // Opening the conversation brings its text to both computers. Only then does the search in their
  // files mean something.
  for (const application of [office, laptop]) await contents(application, place);
  // The link is closed first, so the message cannot leave before the laptop is shut down.
  await laptop.core.services?.active?.link.close();
  await laptop.send(place.workspaceId, place.convStreamId, "From the train");
  await laptop.core.shutdown();
  await home.call("POST", "/api/auth/revoke-other-sessions");
  // Stricter than a missing shell: the account may not even be listed among those that one can go
  // back to.
  const isShut = async (application: TestCore) => {
    const found = await application.get("auth.getBootstrap");
    return found.shell === null && found.accounts.length + (found.left_accounts?.length ?? 0) === 0;
  };
  await office.until(() => isShut(office));
  // The laptop hears of it only once it is open again, and its service has restarted.
  await house.service.close();
  // A fresh service has nothing in memory about the sign-out, so the laptop can only learn of it
  // from what was stored.
  await house.reopen();
  await laptop.restart();
  await laptop.until(() => isShut(laptop));
  for (const application of [office, laptop]) {
    await application.restart();
    // Checked again after a restart, as an account that was merely hidden in memory would come
    // back here.
    expect(await isShut(application)).toBe(true);
    const { signed_out_of: from } = await application.get("auth.getBootstrap");
    expect(from).toEqual([house.origin]);
    // Read as raw bytes, so words that were deleted but still stood in the file would be found.
    const seen = readFileSync(join(application.folder, "seen.db"));
    expect(seen.includes("Nobody else is to read this")).toBe(false);
  }
  const link = `${house.origin}/app/join/${house.service.entrance.makeLink("ann@x.y")}`;
  await enter(laptop, "Ann", link);
  // The message that had waited through the sign-out goes out with the new sign-in.
  await settled(laptop, place);
  await home.until(async () => (await shellOf(home)).online);
  expect((await contents(home, place)).said).toEqual([
    "Nobody else is to read this",
    "From the train",
  ]);
});

// Covers the ways back one after another: signing out with a way back, a link made for another
// computer, and signing out for good.
test("whoever signed out comes back by themselves, here and at another computer", async () => {
  const ann = await begin("Ann");
  const { code, ...place } = await shareGroup(ann);
  const own = await ann.signIn("ann@home.x", "Ann");
  const accountKey = (await ann.get("auth.getBootstrap")).accounts[1]?.account_key;
  // The account at this computer became the active one when it was signed in, so the one at the
  // service is chosen again.
  await ann.run("auth.useAccount", { accountKey });
  await contents(ann, place);
  await cutOff(ann);
  await ann.send(place.workspaceId, place.convStreamId, "Almost gone");
  // Signed out while a message waits and the service is away. The way back has to keep both the
  // account and the message.
  await ann.run("auth.signOut", { accountKey, keepsWayBack: true });
  expect((await shellOf(ann)).active_workspace_id).toBe(own);
  await house.reopen();
  await ann.restart();
  const { accounts, left_accounts } = await ann.get("auth.getBootstrap");
  // The account has moved from one list to the other: one remains in use, and the one at the
  // service is among those that were left.
  expect([accounts.length, left_accounts]).toMatchObject([
    1,
    [{ name: "Ann", origin: house.origin }],
  ]);
  // Nothing of it runs until then.
  expect(house.service.sockets.clients.size).toBe(0);
  // The key alone is enough here: there is no link and no page of the browser.
  await ann.run("auth.useAccount", { accountKey });
  await settled(ann, place);
  expect((await contents(ann, place)).said).toEqual(["Almost gone"]);

  const makeLink = async () => (await ann.call("POST", "/api/auth/sign-in-link")).code;
  // Made one after the other, because the second puts the first out of use, as the refusal below
  // shows.
  const [first, second] = [await makeLink(), await makeLink()];
  const { entrance } = house.service;
  expect(entrance.look(first).kind).toBe("refused");
  const laptop = await begin("Ann", second);
  expect((await contents(laptop, place)).said).toEqual(["Almost gone"]);
  // The link has been used by the laptop, and does not work a second time.
  expect(entrance.look(second).kind).toBe("refused");
  // One that she made before she left for good is there for her, and for no device that she put out.
  const third = await makeLink();
  await ann.run("auth.signOut", { accountKey });
  // Only the laptop is still connected, so the sign-out has reached the service before the link is
  // looked at.
  await vi.waitFor(() => expect(house.service.sockets.clients.size).toBe(1));
  expect(entrance.look(third)).toMatchObject({ kind: "known", person: { name: "Ann" } });
  // Signing out the other sessions takes the links that were made there along with it.
  await laptop.call("POST", "/api/auth/revoke-other-sessions");
  expect(entrance.look(third).kind).toBe("refused");
  // Her address still has its account at the service, so an invitation cannot open a second one
  // for it.
  expect(entrance.refusalOf(code, { name: "Ann", email: "ann@x.y" })).toBe("has_account");
});

// The service loses everything since the copy, and so no longer knows Ben. His application still
// has his words, and has to bring them into the account that he makes anew.
test("who joined after the copy that a service was set back to goes on with what waited", async () => {
  const ann = await begin("Ann");
  const { code, ...place } = await shareGroup(ann);
  const [path, copy] = [join(house.folder, "core.db"), join(house.folder, "copy.db")];
  // Writes a complete copy of the database into a file of its own while the service is running.
  // The invitation is in it, but Ben is not.
  house.service.core.store.run("VACUUM INTO ?", copy);
  const ben = await begin("Ben", code);
  await contents(ben, place);
  await cutOff(ben);
  await ben.send(place.workspaceId, place.convStreamId, "Still to come");
  await ben.run("conv.saveDraft", { ...place, text: "Half a", entities: [] });
  // The log and its index belong to the database that is replaced. SQLite must not find them
  // beside the copy, where they do not fit.
  for (const ending of ["-wal", "-shm"]) rmSync(path + ending, { force: true });
  renameSync(copy, path);
  await house.reopen();
  // Ben's sign-in is unknown to the restored database, which looks to his application like one
  // that has ended.
  await ben.until(async () => (await shellOf(ben)).auth_state === "reauth_required");
  await enter(ben, "Ben", `${house.origin}/app/join/${code}`);
  // The account that he made anew takes the place of the earlier one instead of standing beside
  // it.
  expect((await ben.get("auth.getBootstrap")).accounts).toHaveLength(1);
  await settled(ben, place);
  expect((await contents(ann, place)).said).toEqual(["Still to come"]);
  expect((await ben.get("conv.getDraft", place)).draft?.text).toBe("Half a");
});

// Ben reaches the service through a line that can be cut, while Ann goes there directly. Sending
// and receiving are each interrupted once, and the bytes have to be the same in the end.
test("a file whose line breaks comes again, and old messages and settings are everybody's", async () => {
  const line = await BadLine.to(house.service.port, { delayMs: 1, lost: 0 });
  const ann = await begin("Ann");
  const { code, ...place } = await shareGroup(ann);
  const ben = new TestCore();
  applications.push(ben);
  await enter(ben, "Ben", `http://127.0.0.1:${line.port}/app/join/${code}`);

  const localPath = join(ben.folder, "film.bin");
  // Random bytes cannot be made smaller on the way, and a piece that is missing or doubled shows
  // up in the comparison.
  writeFileSync(localPath, randomBytes(20_000_000));
  const files = [{ name: "film.bin", mimeType: "application/octet-stream", localPath }];
  await contents(ben, place);
  const staged = await ben.run("conv.stageAttachment", { ...place, files });
  const attachmentIds = staged.map(({ attachment_id }) => attachment_id);
  await ben.send(place.workspaceId, place.convStreamId, "The harvest film", { attachmentIds });
  // Waits for a quarter of the film's size, so the cut falls in the middle of the transfer and not
  // before or after it.
  await line.carried(5_000_000);
  line.cut();
  await settled(ben, place);
  const { messages } = await ann.get<GroupSnapshot>("conv.open", place);
  const [film] = messages.at(-1)?.attachments?.files ?? [];
  const destPath = join(ann.folder, "copy.bin");
  await ann.run("system.downloadAttachment", { url: film?.url, destPath });
  expect(readFileSync(destPath).equals(readFileSync(localPath))).toBe(true);
  // Not awaited yet, since the line has to be cut while the download is under way. It writes over
  // the copy that Ann made.
  const received = ben.run("system.downloadAttachment", { url: film?.url, destPath });
  await line.carried(5_000_000);
  line.cut();
  await received;
  expect(readFileSync(destPath).equals(readFileSync(localPath))).toBe(true);
  const copy = async (more: object) => {
    const wanted = { url: film?.url, name: "film.bin", ...more };
    return (await ann.run("system.quickLookAttachment", wanted)).path;
  };
  // Somebody has only pressed on it.
  await expect(copy({ toDrag: true, isAhead: true })).rejects.toThrow("file_too_large");
  const fetched = vi.spyOn(globalThis, "fetch");
  // Both ask at the same moment, and have to share one transfer instead of fetching the film
  // twice.
  const copies = await Promise.all([copy({}), copy({ toDrag: true })]);
  // Counts only transfers that start at the beginning. A request with a range goes on with one
  // that was begun earlier.
  const begun = fetched.mock.calls.filter(
    ([url, asked]) =>
      String(url).includes("/_media/files/") && !new Headers(asked?.headers).has("range"),
  );
  fetched.mockRestore();
  expect(begun).toHaveLength(1);
  for (const path of copies) expect(readFileSync(path).equals(readFileSync(localPath))).toBe(true);

  const found = { workspaceId: place.workspaceId, query: "harvest", limit: 20 };
  // The message was written before, and Ann's search has to find it.
  expect(await ann.get("search.queryLocal", found)).toHaveLength(1);
  const path = `/api/app/groups/${place.convStreamId.slice("group:".length)}`;
  await ben.until(async () => (await shellOf(ben)).online);
  await ben.get("conv.open", place);
  await ann.call("PATCH", path, { name: "Harvest" });
  const name = async () => (await ben.get<{ meta: GroupMeta }>("conv.open", place)).meta.group.name;
  expect(await name()).toBe("Harvest");
  // The owner's change reaches everybody, but a member who has not the right cannot make one.
  await expect(ben.call("PATCH", path, { name: "Mine" })).rejects.toThrow("forbidden");
  line.close();
});

// The line stays slow throughout, so the test has a limit of 60 seconds. The second request comes
// while the first is stuck, and has to get the whole file too.
test("a file arrives though its slow line falls silent, also for whoever asks second", async () => {
  // At a million bytes a second the film of two million takes at least two seconds, which leaves
  // time to interrupt it.
  const trouble = { delayMs: 1, lost: 0, bytesPerSecond: 1_000_000 };
  const line = await BadLine.to(house.service.port, trouble);
  const ann = await begin("Ann");
  const { code, ...place } = await shareGroup(ann);
  const ben = new TestCore();
  applications.push(ben);
  await enter(ben, "Ben", `http://127.0.0.1:${line.port}/app/join/${code}`);
  const film = randomBytes(2_000_000);
  const files = [{ name: "film.bin", mimeType: "text/x", data: film.toString("base64") }];
  const [staged] = await ann.run("conv.stageAttachment", { ...place, files });
  const attachmentIds = [staged?.attachment_id];
  await ann.send(place.workspaceId, place.convStreamId, "Look", { attachmentIds });
  await settled(ann, place);
  const { messages } = await ann.get<GroupSnapshot>("conv.open", place);
  const [sent] = messages.at(-1)?.attachments?.files ?? [];
  const wanted = { url: sent?.url, name: "film.bin" };
  const open = () => ben.run("system.quickLookAttachment", wanted);
  // The request is left running. After 500,000 bytes a quarter of the film has passed, and the
  // silence falls in the midst of it.
  const first = open();
  await line.carried(500_000);
  line.fallSilent(1000);
  for (const { path } of await Promise.all([first, open()]))
    expect(readFileSync(path).equals(film)).toBe(true);
  line.close();
}, 60_000);

// A message with a file has to wait without holding up the words behind it. Once there is room, it
// goes out with no further step by the person.
test("while the service has no room for files, words pass them, and all goes by itself", async () => {
  const { ann, ben, place } = await meet();
  const { freeBytes } = mostOfAll;
  // The limits are one object for the whole test process. They are put back even if the test
  // fails, or later tests would find no room for files.
  onTestFinished(() => void Object.assign(mostOfAll, { freeBytes }));
  // No disk has an infinite number of bytes free, so the service takes itself for full whatever
  // the real disk has.
  Object.assign(mostOfAll, { freeBytes: Number.POSITIVE_INFINITY });
  const files = [{ name: "plan.txt", mimeType: "text/plain", data: "QQ==" }];
  const staged = await ben.run("conv.stageAttachment", { ...place, files });
  const send = (content: string, more = {}) =>
    ben.send(place.workspaceId, place.convStreamId, content, more);
  await send("The plan", { attachmentIds: [staged[0]?.local_id] });
  await send("Do you have it?");
  await ann.until(async () => (await contents(ann, place)).said.length === 1);
  // The status is "waiting" and not "failed", so the person has nothing to repair. The later
  // message has already passed it.
  expect(await contents(ben, place)).toEqual({
    said: ["Do you have it?"],
    waiting: ["The plan waiting"],
  });
  const { unsent_previews } = await ben.get("inbox.open", place);
  // What merely waits for room is not listed among the messages that could not be sent.
  expect(unsent_previews).toEqual({});
  Object.assign(mostOfAll, { freeBytes });
  await send("Here it is");
  await settled(ben, place);
  // The plan comes before "Here it is": once there is room, the message that waited longer goes
  // first.
  expect((await contents(ann, place)).said).toEqual(["Do you have it?", "The plan", "Here it is"]);
});

// The files are taken in without a connection, so they can only lie at this computer. They have to
// survive the loss of the original, a restart, and a second restart during the transfer.
test("files are this computer's until their message goes, also after a restart half-way", async () => {
  const line = await BadLine.to(house.service.port, { delayMs: 1, lost: 0 });
  const ben = await begin("Ben");
  const { code, ...place } = await shareGroup(ben);
  const ann = new TestCore();
  applications.push(ann);
  await enter(ann, "Ann", `http://127.0.0.1:${line.port}/app/join/${code}`);
  const staged = async () => (await ann.get("conv.getDraft", place)).staged;
  await contents(ann, place);
  await cutOff(ann);
  const localPath = join(ann.folder, "film.bin");
  writeFileSync(localPath, randomBytes(20_000_000));
  const data = Buffer.from("A picture").toString("base64");
  const attached = await ann.run("conv.stageAttachment", {
    ...place,
    files: [
      { name: "film.bin", mimeType: "text/x", localPath },
      { name: "lost.txt", mimeType: "text/x", data },
      { name: "shot.png", mimeType: "text/x", data },
    ],
  });
  // The cancelled file must not come back with the restart, nor go along with the message.
  await ann.run("conv.cancelStagedAttachment", { ...place, localId: attached[1]?.local_id });
  await ann.until(async () => (await staged()).every(({ status }) => status === "ready"));
  // Whatever becomes of it there, the film is here.
  rmSync(localPath);
  await ann.restart();
  expect((await staged()).map(({ name, size_bytes }) => [name, size_bytes])).toEqual([
    ["film.bin", 20_000_000],
    ["shot.png", 9],
  ]);
  const attachmentIds = (await staged()).map(({ attachment_id }) => attachment_id);
  await ann.send(place.workspaceId, place.convStreamId, "Look", { attachmentIds });
  expect(await staged()).toEqual([]);
  await house.reopen();
  await line.carried(5_000_000);
  // The restart is begun but not awaited, so that the cut falls while the application is closing
  // or opening.
  const ended = ann.restart();
  line.cut();
  await ended;
  // Asked after the restart, where the half-sent message has to count as unsent. Once it has
  // arrived, the same question is answered with no.
  expect(await ann.get("auth.hasUnsent")).toBe(true);
  await settled(ann, place);
  const { messages } = await ben.get<GroupSnapshot>("conv.open", place);
  const sent = messages.flatMap(({ attachments }) => attachments?.files ?? []);
  expect(sent.map(({ name, size }) => [name, size])).toEqual([
    ["film.bin", 20_000_000],
    ["shot.png", 9],
  ]);
  expect(await ann.get("auth.hasUnsent")).toBe(false);
  line.close();
});

// The list of workspaces was last fetched before two of them existed. It has to be complete
// without a connection all the same, also after a restart.
test("in a train, workspaces that were made meanwhile stay, with all that was written in them", async () => {
  const ann = await begin("Ann");
  const { active_workspace_id: first } = await shellOf(ann);
  const create = async (name: string) => {
    const request = {
      method: "POST",
      path: "/api/app/workspaces",
      workspaceId: first,
      body: { name },
    };
    return (await ann.run<{ workspace: { id: string } }>("api.request", request)).workspace.id;
  };
  const workspaceId = await create("Second");
  const place = { workspaceId, convStreamId: await ann.session(workspaceId, "Orvane") };
  await contents(ann, place);
  // Neither opened nor asked for afterwards, so the application can know of it only through
  // events.
  const third = await create("Third");
  // Nobody has asked for them since: events told of them.
  await ann.until(() => JSON.stringify(ann.events).includes(third));
  await house.service.close();
  // Watches the events instead of using cutOff, because that asks for the shell, and the question
  // itself could bring the list up to date.
  await ann.until(() => JSON.stringify(ann.events.at(-1)).includes('"online":false'));

  const file = { name: "view.png", mimeType: "image/png", data: "SGlsbHM=" };
  const attachmentIds = [await ann.attach(place, file)];
  await ann.send(workspaceId, place.convStreamId, "From the train", { attachmentIds });
  await ann.run("conv.saveDraft", { ...place, text: "Half a", entities: [] });
  // Sorted, since only the set of workspaces matters and not their order.
  const ids = async () => (await shellOf(ann)).workspaces.map(({ id }) => id).sort();
  expect(await ids()).toEqual([first, workspaceId, third].sort());
  await ann.restart();
  expect(await ids()).toEqual([first, workspaceId, third].sort());
  expect((await ann.get("conv.getDraft", place)).draft?.text).toBe("Half a");
  const opened = async () => (await shellOf(ann)).active_workspace_id;
  // Picks one that is not open now, so that the change can be seen whichever of them the
  // application had chosen.
  const other = (await opened()) === third ? first : third;
  await ann.run("workspace.activate", { workspaceId: other });
  expect(await opened()).toBe(other);
  await house.reopen();
  await settled(ann, place);
  const { messages } = await ann.get<GroupSnapshot>("conv.open", place);
  expect(JSON.stringify(messages)).toContain("view.png");
  // The return of the connection must not lead the person back to the workspace that the service
  // still had as the open one.
  expect(await opened()).toBe(other);
});

// Ben's application may still think of the workspace as closed to him. When he comes back, it has
// to tell its windows to load everything again.
test("whoever was removed and comes back is shown what was closed to them", async () => {
  const ann = await begin("Ann");
  const workspaceId = (await shellOf(ann)).active_workspace_id;
  const path = `/api/app/workspaces/${workspaceId}`;
  const invite = async () => (await ann.invite(workspaceId, { max_uses: 10 })).code;
  const ben = await begin("Ben", await invite());
  const { user_id } = (await shellOf(ben)).identity;
  await ann.call("DELETE", `${path}/members/${user_id}`);
  const inviteCode = `${house.origin}/app/join/${await invite()}`;
  // Emptied before the return, so that a resync from the removal itself cannot be mistaken for the
  // one that is expected.
  ben.events.length = 0;
  await ben.run("auth.startBrowserSignIn", { inviteCode });
  expect(ben.events.map(({ topic }) => topic)).toContain("resync");
});

/**
 * Unsent words that lost their place are kept among the typed texts, under places with a prefix of
 * their own. Each is returned as where and what, such as "Launch: Half a".
 */
async function leftWords(application: TestCore): Promise<string[]> {
  const typed = await application.get("typed.get");
  return typed
    .filter(({ place }) => place.startsWith(LEFT_WORDS))
    .map(({ texts }) => JSON.parse(texts) as LeftWords)
    .map(({ where, words }) => `${where}: ${words}`);
}

// Ben is removed while his application is closed with two messages and a draft in it. On its
// return these have to become texts of his own, and none may reach the group.
test("whoever was removed meanwhile keeps what they wrote there, and nobody else gets it", async () => {
  const { ann, ben, place } = await meet();
  const { user_id } = (await shellOf(ben)).identity;
  await contents(ben, place);
  await cutOff(ben);
  await ben.send(place.workspaceId, place.convStreamId, "From a tunnel");
  await ben.send(place.workspaceId, place.convStreamId, "A long one");
  await ben.run("conv.saveDraft", { ...place, text: "Half a", entities: [] });
  await ben.core.shutdown();
  await house.reopen();
  await ann.until(async () => (await shellOf(ann)).online);
  await ann.call("DELETE", `/api/app/workspaces/${place.workspaceId}/members/${user_id}`);

  // A new application over the same folder, so everything it knows comes from the disk.
  const back = new TestCore(ben.folder);
  // Takes the place of the closed one in the list, so that the clean-up discards this one and does
  // not go to the same folder twice.
  applications.splice(applications.indexOf(ben), 1, back);
  const kept = () => leftWords(back);
  await back.until(async () => (await kept()).length === 3);
  // Sorted, as the three are set aside one by one and their order is not part of what is promised.
  expect((await kept()).sort()).toEqual([
    "Launch: A long one",
    "Launch: From a tunnel",
    "Launch: Half a",
  ]);
  // Each refusal on the way says so again.
  const payload = expect.objectContaining({ workspaceId: place.workspaceId });
  const over = { topic: "notices", kind: "notification_over", payload };
  expect(back.events).toContainEqual(expect.objectContaining(over));
  expect((await contents(ann, place)).said).toEqual([]);
  // The words that were kept count as unsent, so the person can still be asked before a sign-out.
  // The sign-out then drops them.
  expect(await back.get("auth.hasUnsent")).toBe(true);
  await back.run("auth.signOut");
  expect(await kept()).toEqual([]);
});

// Ben loses access while he is connected, with an opened file, a message that is still taking in
// its file, and a draft. Coming back returns only the draft to its place.
test("a place that closes takes its opened files along, and gives back what was begun in it", async () => {
  const { ann, ben, place } = await meet();
  const localPath = join(ann.folder, "plan.txt");
  writeFileSync(localPath, "A");
  const attach = async (application: TestCore) => {
    const files = [{ name: "plan.txt", mimeType: "text/x", localPath }];
    const [file] = await application.run("conv.stageAttachment", { ...place, files });
    return { attachmentIds: [file?.attachment_id] };
  };
  await ann.send(place.workspaceId, place.convStreamId, "Our plan", await attach(ann));
  await settled(ann, place);
  const { messages } = await ben.get<GroupSnapshot>("conv.open", place);
  const plan = messages.flatMap(({ attachments }) => attachments?.files ?? [])[0];
  const opened = await ben.run("system.quickLookAttachment", { ...plan });
  expect(readFileSync(opened.path, "utf8")).toBe("A");

  // A disk that takes its time.
  vi.spyOn(ben.core.files, "copyIn").mockReturnValueOnce(new Promise(() => undefined));
  // The copying of the file never ends, so this message cannot leave before Ben is removed. The
  // mock holds for one call alone.
  await ben.send(place.workspaceId, place.convStreamId, "With a file", await attach(ben));
  await ben.run("conv.saveDraft", { ...place, text: "Half a", entities: [] });
  const { user_id } = (await shellOf(ben)).identity;
  const path = `/api/app/workspaces/${place.workspaceId}`;
  await ann.call("DELETE", `${path}/members/${user_id}`);
  await ben.until(async () => (await leftWords(ben)).length === 2);
  expect((await leftWords(ben)).sort()).toEqual(["Launch: Half a", "Launch: With a file"]);
  // The copy was made for viewing, and goes away with the access to the place it came from.
  expect(existsSync(opened.path)).toBe(false);

  const group_id = place.convStreamId.slice("group:".length);
  // Names the group as well, since an invitation to the workspace alone would not open "Launch"
  // again.
  const invite = await ann.invite(place.workspaceId, { group_id });
  const inviteCode = `${house.origin}/app/join/${invite.code}`;
  expect(await ben.run("auth.startBrowserSignIn", { inviteCode })).toMatchObject({
    joined: place,
  });
  const draft = async () => (await ben.get("conv.getDraft", place)).draft?.text;
  // The draft has its message box again and leaves the list of kept words. The message stays
  // there, and is not sent by itself.
  await ben.until(async () => (await draft()) === "Half a");
  expect(await leftWords(ben)).toEqual(["Launch: With a file"]);
});
