// A veil over a unit that is not painted yet, and a line that tells so to those who
// cannot see it.

export class LoadingOverlay {
  readonly message: string;
  readonly layer: HTMLElement;
  readonly status: HTMLElement;
  /** It rests while nothing is loading: the browser draws frames for one that nobody sees, too. */
  motion: Animation | undefined;

  constructor(host: HTMLElement, message: string) {
    this.message = message;
    this.layer = host.ownerDocument.createElement("div");
    this.layer.ariaHidden = "true";
    this.layer.style.cssText =
      "position:absolute;inset:0;z-index:4;display:none;align-items:center;" +
      "justify-content:center;background:rgba(255,255,255,0.72);pointer-events:none";
    this.status = host.ownerDocument.createElement("div");
    this.status.ariaLive = "polite";
    this.status.ariaAtomic = "true";
    this.status.style.cssText =
      "position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);" +
      "white-space:nowrap;user-select:none;pointer-events:none";
    host.append(this.layer, this.status);
  }

  setLoading(on: boolean): void {
    this.layer.style.display = on ? "flex" : "none";
    if (on) this.motion?.play();
    else this.motion?.pause();
    const text = on ? this.message : "";
    // If the same text were written again, it would be read out again.
    if (this.status.textContent !== text) this.status.textContent = text;
  }
}
