// A still picture and the length of a film, taken once for each address. Two films
// are read at a time, so that a conversation full of them stays quick.

import { putLast } from "@orvane/protocol/put-last";

export interface VideoPoster {
  readonly posterUrl: string | null;
  readonly durationSec: number | null;
}

const WIDTH = 520;
const HEIGHT = 292;
const MOST_RUNNING = 2;
const MOST_KEPT = 120;
const TIME_LIMIT_MS = 4500;

const posters = new Map<string, VideoPoster>();
const waiting: (() => Promise<void>)[] = [];
let running = 0;

export function knownVideoPoster(url: string): VideoPoster | undefined {
  return posters.get(url);
}

/** What could not be read without a connection is tried again by the next who wants it. */
export function forgetMissingPoster(url: string): void {
  if (posters.get(url)?.posterUrl === null) posters.delete(url);
}

export async function captureVideoPoster(url: string): Promise<VideoPoster> {
  const known = posters.get(url);
  if (known) return known;
  return new Promise((resolve) => {
    waiting.push(async () => {
      const poster = posters.get(url) ?? (await readPoster(url));
      putLast(posters, url, poster, MOST_KEPT);
      resolve(poster);
    });
    startNext();
  });
}

function startNext(): void {
  const job = running < MOST_RUNNING ? waiting.shift() : undefined;
  if (!job) return;
  running += 1;
  void job().finally(() => {
    running -= 1;
    startNext();
  });
}

function readPoster(url: string): Promise<VideoPoster> {
  const video = document.createElement("video");
  video.preload = "metadata";
  video.muted = true;
  video.playsInline = true;
  const ended = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  return new Promise<VideoPoster>((resolve) => {
    const giveUp = () => resolve({ posterUrl: null, durationSec: null });
    // Browsers load no film in a page that nobody sees.
    const countTime = () => {
      clearTimeout(timer);
      if (!document.hidden) timer = setTimeout(giveUp, TIME_LIMIT_MS);
    };
    document.addEventListener("visibilitychange", countTime, { signal: ended.signal });
    // A slow line takes its time.
    video.onprogress = countTime;
    countTime();
    let durationSec: number | null = null;
    video.onloadedmetadata = () => {
      const { duration } = video;
      durationSec = Number.isFinite(duration) && duration > 0 ? duration : null;
      video.currentTime = durationSec === null ? 0.1 : Math.min(0.5, durationSec * 0.2);
    };
    video.onseeked = () => {
      resolve({ posterUrl: drawPoster(video), durationSec });
    };
    video.onerror = giveUp;
    video.src = url;
  }).finally(() => {
    clearTimeout(timer);
    ended.abort();
    video.onerror = null;
    video.removeAttribute("src");
    video.load();
  });
}

/** Null for films whose pictures the page may show but not read. */
function drawPoster(video: HTMLVideoElement): string | null {
  const canvas = document.createElement("canvas");
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  const context = canvas.getContext("2d");
  if (!context) return null;
  const videoWidth = video.videoWidth || WIDTH;
  const videoHeight = video.videoHeight || HEIGHT;
  const scale = Math.min(WIDTH / videoWidth, HEIGHT / videoHeight);
  const width = videoWidth * scale;
  const height = videoHeight * scale;
  try {
    context.drawImage(video, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height);
    return canvas.toDataURL("image/jpeg", 0.82);
  } catch {
    return null;
  }
}
