// Only one recording or film is heard at a time.

let playingNow: HTMLMediaElement | null = null;

/** What was heard before this pauses. */
export function hearOnly(media: HTMLMediaElement): void {
  if (playingNow !== media) playingNow?.pause();
  playingNow = media;
}

/** The element goes away, and its sound with it. */
export function silence(media: HTMLMediaElement): void {
  if (playingNow !== media) return;
  media.pause();
  playingNow = null;
}
