import type { XClient } from "x11";

export async function connectDisplay(): Promise<XClient> {
  const { default: x11 } = await import("x11");
  return new Promise((resolve, reject) => {
    x11.createClient((error, display) => {
      if (error) {
        reject(error);
        return;
      }
      display.client.on("error", (late: Error) => console.warn("[Desktop] X11:", late.message));
      resolve(display.client);
    });
  });
}

export function rootOf({ display }: XClient): number {
  return display.screen[0]?.root ?? 0;
}
