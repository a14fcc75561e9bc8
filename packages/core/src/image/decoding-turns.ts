// All of a picture is in the memory while it is decoded, however small it is shown, and a few
// kilobytes can unfold to half a gigabyte: large pictures take turns.

/** Pictures that are decoded at once have no more pixels together, unless one is alone. */
const MOST_AT_ONCE = 2 ** 26;

interface Turn {
  readonly pixels: number;
  start(): void;
}

const waiting: Turn[] = [];
let pixelsAtOnce = 0;

export async function inTurn<Result>(
  pixels: number,
  decode: () => Promise<Result>,
): Promise<Result> {
  await new Promise<void>((start) => {
    waiting.push({ pixels, start });
    startTurns();
  });
  try {
    return await decode();
  } finally {
    pixelsAtOnce -= pixels;
    startTurns();
  }
}

function startTurns(): void {
  for (let next = waiting[0]; next && hasRoomFor(next); next = waiting[0]) {
    waiting.shift();
    pixelsAtOnce += next.pixels;
    next.start();
  }
}

function hasRoomFor({ pixels }: Turn): boolean {
  return pixelsAtOnce === 0 || pixelsAtOnce + pixels <= MOST_AT_ONCE;
}
