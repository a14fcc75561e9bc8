/*
 * Drives voice input through the whole application in a browser, with a double standing in for the
 * core. Each test calls open, which shows a workspace with a saved draft and gathers the audio
 * frames that the page pushes. It then presses the buttons a person would and checks which speech
 * calls reached the double. Holding the answer to speech.start keeps a recording unfinished, so
 * that a test can act in between and release the answer later. The draft runs through it all:
 * spoken words extend it, and a cancelled or refused recording leaves it alone.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { SpeechCapabilities } from "@orvane/protocol/records/speech";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { workspaceAnswers } from "../../dev/workspace-answers.ts";

const realtime: SpeechCapabilities = {
  enabled: true,
  realtime: { enabled: true },
  accepted_mime_types: ["audio/webm"],
  max_file_bytes: 1_000_000,
};
/**
 * Speech without a stream: the page has to keep the recording and send it as one file.
 */
const whole: SpeechCapabilities = { ...realtime, realtime: { enabled: false } };
const draft = { draft: { text: "Plant a tree", entities: [], quote: null, reply_to: null } };
/**
 * The core answers with the whole merged draft, not just the words that were added.
 */
const spoken = { draft: { text: "Plant a tree by the river" } };

/**
 * Set by open, so that a test can take the application away in the middle of a recording.
 */
let remove = () => undefined as unknown;
// One test picks Spanish and a later one expects "en": nothing stored may pass from one to the
// other.
beforeEach(() => localStorage.clear());
afterEach(() => void vi.restoreAllMocks());

const composer = () => page.getByPlaceholder(/^Reply, or hand a new task/);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function open(capabilities: SpeechCapabilities) {
  const frames: (readonly [streamId: string, bytes: ArrayBuffer])[] = [];
  const core = new CoreDouble({
    ...workspaceAnswers(),
    "speech.getCapabilities": capabilities,
    "speech.start": spoken,
    "speech.transcribeFile": spoken,
    "speech.finish": null,
    "speech.cancel": null,
    "speech.report": null,
    "system.openMicrophoneSettings": null,
  });
  core.tellDraft("session:s1", draft);
  // Audio takes its own way over the bridge and not through the named calls, so it is gathered
  // here, in order of arrival. This has to be in place before the application is shown.
  core.bridge.pushAudio = (...frame) => void frames.push(frame);
  remove = showApplication(core);
  // The draft on screen tells that the conversation is ready for clicks.
  await expect.element(composer()).toHaveValue("Plant a tree");
  return { core, frames };
}

test("Speech goes to the core as it is spoken, and comes back as text that can be sent", async () => {
  const { core, frames } = await open(realtime);
  const answer = core.hold("speech.start");
  await button("Recognition language: English").click();
  await page.getByRole("menuitemradio", { name: "Español" }).click();
  await button("Voice input").click();
  // Samples are 16-bit, up to 32767, so 1000 is about 3 percent of full scale. Frames of mere
  // silence don't end the wait below.
  const isBeep = (sample: number) => sample > 1000;
  const isHeard = () => frames.some(([, bytes]) => new Int16Array(bytes).some(isBeep));
  await vi.waitFor(() => expect(isHeard()).toBe(true), 3000);
  const [start] = core.called("speech.start");
  expect(start).toMatchObject({ workspaceId: "w1", convStreamId: "session:s1", language: "es" });
  // As sets, the two are equal only if there are frames and all of them carry the id that
  // speech.start named.
  expect(new Set(frames.map(([streamId]) => streamId))).toEqual(new Set([start?.streamId]));
  // 3200 bytes are 1600 samples of two bytes each.
  expect(frames[0]?.[1].byteLength).toBe(3200);

  // While recording, Enter ends the recording and doesn't send the draft.
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Stop and transcribe")).toBeDisabled();
  await vi.waitFor(() => expect(core.called("speech.finish")).toHaveLength(1));
  // A second speech.finish, or a message sent by the same key press, gets time to show up before
  // the checks below.
  await pause(350);
  expect(core.called("speech.finish")).toMatchObject([{ streamId: start?.streamId }]);
  expect(core.called("conv.sendMessage")).toEqual([]);

  answer();
  await expect.element(composer()).toHaveValue("Plant a tree by the river");
  await expect.element(composer()).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  expect(core.called("conv.sendMessage")[0]).toMatchObject({
    content: "Plant a tree by the river",
    hasVoiceInput: true,
  });
});

test("A recording goes to the core whole where it takes no stream", async () => {
  const { core, frames } = await open(whole);
  await button("Voice input").click();
  // Waiting for the clock to reach one second is what lets the duration below be more than 1000
  // ms.
  await expect.element(page.getByText("0:01", { exact: true })).toBeVisible();
  await button("Stop and transcribe").click();
  await expect.element(composer()).toHaveValue("Plant a tree by the river");
  const [sent] = core.called("speech.transcribeFile");
  expect(sent).toMatchObject({ mimeType: "audio/webm", language: "en" });
  expect(sent?.durationMs).toBeGreaterThan(1000);
  // The file travels as base64 text. Decoding it as audio shows that it can be played, which its
  // size alone would not.
  const bytes = Uint8Array.from(atob(String(sent?.data)), (letter) => letter.charCodeAt(0));
  const audio = new AudioContext();
  const { duration } = await audio.decodeAudioData(bytes.buffer);
  await audio.close();
  // A busy machine records with gaps.
  expect(duration).toBeGreaterThan(0.5);
  expect(frames).toEqual([]);
});

test("Escape gives up what was said; a lost microphone says so, and the draft stays", async () => {
  const { core, frames } = await open(realtime);
  // The release function is dropped: this start stays unanswered, so the recording can't end by
  // its text arriving.
  core.hold("speech.start");
  const asked = vi.spyOn(navigator.mediaDevices, "getUserMedia");
  await button("Voice input").click();
  // With a tooltip open, Escape has something else to close. The one press must still reach the
  // recording.
  await button("Stop and transcribe").hover();
  await vi.waitFor(() =>
    expect(document.querySelector("[data-slot=tooltip-content]")).toBeTruthy(),
  );
  await userEvent.keyboard("{Escape}");
  await expect.element(composer()).toHaveFocus();
  const [start] = core.called("speech.start");
  expect(core.called("speech.cancel")).toMatchObject([{ streamId: start?.streamId, why: "user" }]);
  // The spy keeps the promise that getUserMedia returned. Its track must have ended, or the
  // microphone would stay on after the cancel.
  const microphone = await asked.mock.results[0]?.value;
  expect(microphone.getTracks()[0].readyState).toBe("ended");
  // Frames of the first recording stay in the list, so the second one is heard only once the count
  // passes this.
  const heard = frames.length;

  await button("Voice input").click();
  await vi.waitFor(() => expect(frames.length).toBeGreaterThan(heard));
  const second: MediaStream = await asked.mock.results[1]?.value;
  // Calling stop() on a track fires no "ended" event, so the loss of the device is played by
  // sending the event by hand.
  second.getTracks()[0]?.dispatchEvent(new Event("ended"));
  await expect.element(page.getByText(/^Voice input was cancelled when/)).toBeVisible();
  expect(core.called("speech.cancel")[1]).toMatchObject({ why: "interrupted" });
  await expect.element(composer()).toHaveValue("Plant a tree");

  await button("Voice input").click();
  await expect.element(button("Stop and transcribe")).toBeVisible();
  // Taking the application away while it records must cancel too. This is the third recording,
  // hence index 2 in both lists.
  remove();
  await vi.waitFor(() => expect(core.called("speech.cancel")).toHaveLength(3));
  expect(core.called("speech.cancel")[2]).toMatchObject({
    streamId: core.called("speech.start")[2]?.streamId,
  });
});

/** The window may not be closed to come back in front. */
const isObjectedTo = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));

// Two ways of leaving: after the recording was stopped, and while it still runs. Neither may lose
// the words.
test.each([
  [
    "What was said before somebody looks elsewhere",
    async () => {
      await button("Stop and transcribe").click();
      await page.getByRole("button", { name: "Members" }).click();
    },
  ],
  [
    "What somebody is saying as they follow a notice",
    async (core: CoreDouble) => {
      await expect.element(button("Stop and transcribe")).toBeVisible();
      // dispatchEvent returns false once a listener has prevented the event, so a running
      // recording holds up the closing of the window.
      expect(isObjectedTo()).toBe(true);
      core.emit("navigation", "navigate_to", { workspaceId: "w1", convStreamId: "direct:u-bo" });
    },
  ],
])("%s becomes text in the draft", async (_words, leave) => {
  const { core } = await open(realtime);
  core.answers["conv.saveDraft"] = null;
  const answer = core.hold("speech.start");
  expect(isObjectedTo()).toBe(false);
  await button("Voice input").click();
  await leave(core);
  // The composer has to be gone before the answer is released. Only then must the text reach the
  // draft through conv.saveDraft and not through the field.
  await expect.element(composer()).not.toBeInTheDocument();
  answer();
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft")).toMatchObject([
      { convStreamId: "session:s1", text: "Plant a tree by the river" },
    ]),
  );
  expect(core.called("speech.cancel")).toEqual([]);
});

test("A recording that failed goes out once more, also after a look elsewhere", async () => {
  const { core, frames } = await open(realtime);
  // The failure is set first and then held, so that it arrives while another page is in view.
  core.answers["speech.start"] = coreFailure("internal", "speech_failed", "No luck");
  const answer = core.hold("speech.start");
  await button("Voice input").click();
  await vi.waitFor(() => expect(frames.length).toBeGreaterThan(3));
  await button("Stop and transcribe").click();
  await page.getByRole("button", { name: "Members" }).click();
  await expect.element(composer()).not.toBeInTheDocument();
  answer();
  await page.getByText("Hello").first().click();
  await expect.element(page.getByText(/^Voice input failed/)).toBeVisible();
  await button("Try again").click();
  await expect.element(composer()).toHaveValue("Plant a tree by the river");
  const [sent] = core.called("speech.transcribeFile");
  // A count of bytes, which hides the answer of the same name above. Four frames of 3200 bytes
  // would make 12800, and the retry must carry exactly as many: nothing that was streamed is
  // missing.
  const spoken = frames.reduce((size, [, { byteLength }]) => size + byteLength, 0);
  expect([sent?.mimeType, atob(String(sent?.data)).length]).toEqual(["audio/pcm", spoken]);
  await expect.element(button("Try again")).not.toBeInTheDocument();
});

test("A refused microphone, and a core that fails, say how to go on", async () => {
  const { core } = await open(realtime);
  const refused = vi
    .spyOn(navigator.mediaDevices, "getUserMedia")
    .mockRejectedValue(new DOMException("Permission denied", "NotAllowedError"));
  await button("Voice input").click();
  await expect.element(page.getByText(/^Microphone access was denied/)).toBeVisible();
  expect(core.called("speech.report")).toEqual([
    expect.objectContaining({ stage: "record", reason: "permission_denied" }),
  ]);
  await button("Open System Settings").click();
  expect(core.called("system.openMicrophoneSettings")).toHaveLength(1);

  refused.mockRejectedValue(new DOMException("Requested device not found", "NotFoundError"));
  await button("Voice input").click();
  await expect.element(page.getByText(/^No microphone was found/)).toBeVisible();

  // The real microphone is needed again, since now the core is what fails.
  refused.mockRestore();
  core.answers["speech.start"] = coreFailure("internal", "speech_no_speech", "Nothing was said");
  await button("Voice input").click();
  await expect.element(page.getByText(/^No speech was recognized/)).toBeVisible();
  await button("Cancel voice input").click();
  // Read at once, without waiting: the notice must be gone as soon as the click is done.
  expect(page.getByText(/^No speech was recognized/).elements()).toEqual([]);
  await expect.element(composer()).toHaveValue("Plant a tree");
});
