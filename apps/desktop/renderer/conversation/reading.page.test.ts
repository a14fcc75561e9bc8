/*
 * Measures what a growing answer costs under 300 messages and prints the figures; its one
 * expectation is that the conversation appears. Through the browser's debugging protocol it reads
 * counters around 200 steps, then records traces of a start, a rest and ten steps, and finally
 * samples the script during 100 steps more. The order matters, since the later parts work on the
 * answer that the earlier ones left on the page.
 */
import { afterEach, expect, test, vi } from "vitest";
import { cdp, page } from "vitest/browser";
import { CoreDouble } from "../dev/core-double.ts";
import { takeDrawn } from "../dev/drawn.ts";
import { showApplication } from "../dev/show.tsx";
import { message, snapshot, workspaceAnswers } from "../dev/workspace-answers.ts";

let remove = () => undefined as unknown;
afterEach(() => void remove());

// The fixed waits alone add up to about 24 seconds, which is why the test has a time limit of its
// own.
test("x", async () => {
  const messages = Array.from({ length: 300 }, (_, index) =>
    message(`m${index}`, index % 3 ? "agent" : "human", `Message **${index}**`),
  );
  const core = new CoreDouble(workspaceAnswers(messages));
  remove = showApplication(core);
  await expect.element(page.getByText("Message 299")).toBeVisible();
  await new Promise((r) => setTimeout(r, 500));
  takeDrawn();
  const c = cdp() as any;
  // Thread ticks count the time the thread was running, so the waits of 60 ms don't themselves
  // show up as work.
  await c.send("Performance.enable", { timeDomain: "threadTicks" });
  // Returns running totals in seconds, so a cost is the difference of two calls. The summary at
  // the end picks the six values by position, so their order must match it.
  const m = async () => {
    const r = await c.send("Performance.getMetrics");
    const o = Object.fromEntries(r.metrics.map((x: any) => [x.name, x.value]));
    return [o.TaskDuration, o.ScriptDuration, o.LayoutDuration + o.RecalcStyleDuration, o.TaskOtherDuration, o.DevToolsCommandDuration, o.V8CompileDuration];
  };
  const para =
    "The launch needs a **plan**, a page and `some code` to run. Here's a [link](https://a.b) and more words to fill the line.\n\n";
  const code =
    "```ts\nconst tree = plant({ kind: 'apple', height: 3 });\nfor (const leaf of tree.leaves) console.log(leaf.colour);\nexport function water(tree: Tree): void {}\n```\n\n";
  // One block is about 530 characters, so forty exceed 20,000 and the cut always has enough to
  // take. It may fall inside a code block.
  const whole = (para.repeat(3) + code).repeat(40).slice(0, 20000);
  // Measures the same wait with nothing sent, as a baseline. The last four of thirty rounds are
  // printed, after things have settled.
  const times: number[][] = []; for (let i = 0; i < 30; i++) { const a = await m(); await new Promise((r) => setTimeout(r, 60)); const b = await m(); if (i > 25) console.log("idle", b.map((x, k) => (x! - a[k]!) * 1000)); }
  // Step 1 sends 100 characters and step 200 all 20,000. The wait lies between the two readings so
  // that drawing falls within them.
  for (let i = 1; i <= 200; i++) {
    const a = await m();
    core.emit("conv:session:s1", "preview_snapshot", {
      convStreamId: "session:s1",
      preview: { message_id: "n1", content: whole.slice(0, i * 100) },
    });
    await new Promise((r) => setTimeout(r, 60));
    const b = await m();
    times.push(b.map((x, k) => (x! - a[k]!) * 1000));
  }
  // The baseline once more, now with the full answer on the page, to tell the cost of its presence
  // from that of a step.
  for (let i = 0; i < 30; i++) { const a = await m(); await new Promise((r) => setTimeout(r, 60)); const b = await m(); if (i > 25) console.log("busy idle", b.map((x, k) => (x! - a[k]!) * 1000).join()); }
  const events: any[] = [];
  c.on("Tracing.dataCollected", ({ value }: any) => events.push(...value));
  const trace = async (label: string, during: () => Promise<void>) => {
    // Emptied in place, because the listener above keeps adding to this same array.
    events.length = 0;
    await c.send("Tracing.start", { categories: "devtools.timeline,disabled-by-default-devtools.timeline,blink,cc", transferMode: "ReportEvents" });
    await during();
    // Listens before the end is requested, so the completion can't be missed; the events have been
    // delivered by then.
    const done = new Promise((r) => c.on("Tracing.tracingComplete", r));
    await c.send("Tracing.end"); await done;
    const sums = new Map<string, number>();
    // Complete events carry their duration in microseconds, summed here as milliseconds. Nested
    // events count in full under each name, so the sums overlap and don't add up to the elapsed
    // time.
    for (const e of events) if (e.ph === "X") sums.set(e.name, (sums.get(e.name) ?? 0) + e.dur / 1000);
    console.log("trace", label, JSON.stringify([...sums].sort((a, b) => b[1] - a[1]).slice(0, 40).map(([n, t]) => `${n} ${t.toFixed(1)}`)));
    const cnt = new Map<string, number>(); for (const e of events) cnt.set(e.name, (cnt.get(e.name) ?? 0) + 1);
    console.log("trace count", label, JSON.stringify(["ProxyMain::BeginMainFrame", "MainFrameAborted", "Paint", "PrePaint", "Layout", "UpdateLayoutTree", "FireAnimationFrame", "ScrollLayer", "EventDispatch","FunctionCall"].map((n) => [n, cnt.get(n)])), JSON.stringify(events.filter((e) => e.name === "Paint").slice(-12).map((e) => [e.dur, JSON.stringify(e.args.data?.clip)])), JSON.stringify(events.filter((e) => e.name === "Layout").slice(-12).map((e) => [e.dur, e.args.beginData?.dirtyObjects, e.args.beginData?.totalObjects])), JSON.stringify(events.filter((e) => e.name === "UpdateLayoutTree").slice(-12).map((e) => [e.dur, e.args.elementCount])));
    const anims = events.filter((e) => e.name === "Animation" && e.args?.data?.compositeFailed !== undefined);
    console.log("trace anim", JSON.stringify(anims.map((e) => [e.args.data.displayName, e.args.data.compositeFailed, e.args.data.unsupportedProperties])), JSON.stringify(events.filter((e) => e.name === "Animation").map((e) => [e.ph, e.args]).slice(0, 12)), JSON.stringify(document.getAnimations().map((a: any) => [a.animationName, a.effect.target.className.slice(0, 40)])));
  };
  const say = (preview: unknown) => core.emit("conv:session:s1", "preview_snapshot", { convStreamId: "session:s1", preview });
  // Clearing the preview first makes the trace include the appearance of a new answer, not just a
  // change of the old one.
  await trace("start", async () => { say(null); await new Promise((r) => setTimeout(r, 300)); say({ message_id: "n1", content: "abc" }); await new Promise((r) => setTimeout(r, 600)); });
  await trace("idle", () => new Promise((r) => setTimeout(r, 600)));
  await trace("steps", async () => { for (let i = 1; i <= 10; i++) { core.emit("conv:session:s1", "preview_snapshot", { convStreamId: "session:s1", preview: { message_id: "n1", content: whole.slice(0, 15000 + i * 100) } }); await new Promise((r) => setTimeout(r, 60)); } });
  // After the index is put in front, position 1 is the task time, so these are the eight dearest
  // steps. Index 0 is the step of 100 characters.
  console.log("trace top", JSON.stringify(times.map((t, i) => [i, ...t.map((x) => Math.round(x))]).sort((a, b) => b[1]! - a[1]!).slice(0, 8)));
  // The interval is in microseconds and has to be set before the profiler starts.
  await c.send("Profiler.enable"); await c.send("Profiler.setSamplingInterval", { interval: 200 }); await c.send("Profiler.start");
  for (let i = 1; i <= 100; i++) { say({ message_id: "n1", content: whole.slice(0, 9000 + i * 100) }); await new Promise((r) => setTimeout(r, 60)); }
  const { profile } = await c.send("Profiler.stop");
  // The profile's nodes name their children only, so the links are turned round to walk from a
  // sample up to the root.
  const byId = new Map(profile.nodes.map((n: any) => [n.id, n])); const self = new Map<string, number>(); const tot = new Map<string, number>(); const parent = new Map(); for (const n of profile.nodes) for (const ch of n.children ?? []) parent.set(ch, n.id);
  // A sample's time goes to the innermost function as its own and once to each function on the
  // stack as total. The set guards against recursion: if A calls B and B calls A, 0.2 ms adds 0.2
  // to A's total, not 0.4.
  profile.samples.forEach((id: number, i: number) => { let n: any = byId.get(id); const d = profile.timeDeltas[i] / 1000; const nm = (n: any) => `${n.callFrame.functionName}@${n.callFrame.url.split("/").pop().split("?")[0]}:${n.callFrame.lineNumber}`; self.set(nm(n), (self.get(nm(n)) ?? 0) + d); const seen = new Set(); while (n) { const k = nm(n); if (!seen.has(k)) { seen.add(k); tot.set(k, (tot.get(k) ?? 0) + d); } n = byId.get(parent.get(n.id)); } });
  // Divided by the 100 steps sent while sampling, so the figures are milliseconds per step.
  const top = (m: Map<string, number>) => [...m].sort((a, b) => b[1] - a[1]).slice(0, 45).map(([n, t]) => `${(t / 100).toFixed(2)} ${n}`).join("\n");
  console.log("SELF\n" + top(self)); console.log("TOTAL\n" + top(tot));
  const s = (k: number) => {
    // Of 200 sorted values these are about the median, the 90th percentile and the maximum.
    const v = times.map((t) => t[k]!).sort((a, b) => a - b);
    return [v[100], v[180], v[199]].map((x) => x!.toFixed(1)).join();
  };
  console.log("task", s(0), "script", s(1), "layout", s(2), "other", s(3), "dev", s(4), "v8", s(5));
  console.log(JSON.stringify([...takeDrawn()].filter(([, n]) => n > 150)));
}, 60000);
